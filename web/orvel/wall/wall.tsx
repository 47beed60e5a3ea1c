/*
 * Shows a list of pictures as a wall in which only the tiles near the window exist. Scroll
 * position and speed become a top and a reach, the geometry turns these and the slots into
 * positions, and followTiles keeps one object for each picture so that its element lives on. The
 * positions also go back to the loader, which is told the ids to have in memory. Until a picture
 * is there, a plain shape holds its place. Errors, the skeleton and the empty state are chosen
 * from the loader's state.
 */
import { RetryButton } from "@ui/controls";
import { Icon } from "@ui/icons";
import { createEffect, createMemo, For, type JSX, on, Show } from "solid-js";
import type { MediaItem } from "../client";
import type { MediaSlot } from "../lists/page-cache";
import type { MediaGeometry } from "../pictures/geometry";
import type { ScrollLead } from "../pictures/loading";
import type { TilePosition } from "../pictures/masonry";
import { forwardReachOf, leadOf } from "../pictures/prewarm";
import type { ListScroll } from "../root/list-scroll";
import { followList } from "./follow";
import { SearchResultsSkeleton } from "./skeleton";
import { followTiles } from "./tiles";

/**
 * While the list moves, 1370 counts as 1200, so the layout is cut anew only once in 200 pixels.
 */
const MOVING_STEP = 200;
/**
 * The reach is rounded up to whole thousands: 1200 becomes 2000. Small changes of speed then leave
 * the layout alone.
 */
const REACH_STEP = 1000;

/**
 * What a tile needs to decide when to load its picture. The wall passes it with getters, so the
 * values are live and not a snapshot.
 */
export interface WallTile {
  top: number;
  height: number;
  motion: ScrollLead;
  priority: boolean;
  preload: boolean;
}

/** A list that grows as somebody looks through it. */
export interface PictureList {
  /**
   * Ready tells an empty list from one that hasn't come yet; an empty error means that there is
   * none.
   */
  state(): { pending: boolean; error: string; nextCursor: string | null; ready: boolean };
  /**
   * The order of the wall. A slot has an id even while its picture isn't in memory.
   */
  slots(): readonly MediaSlot[];
  /** Undefined while the picture isn't in memory. */
  item(id: string): MediaItem | undefined;
  /** Told what is on screen. */
  ensure(ids: readonly string[]): void;
  load(isMore: true): unknown;
  retry(): void;
}

/** What has failed, and the way to try it again. That also happens by itself, once there is a connection. */
export function ListError(props: { list: Pick<PictureList, "state" | "retry">; retryLabel: string }) {
  return (
    <Show when={props.list.state().error}>
      {(error) => (
        <div
          role="alert"
          class="sticky top-0 z-10 flex items-center justify-center gap-2 border-seam border-b bg-background p-2"
        >
          <Icon name="alert-warning" class="text-warning" />
          {error()}
          <RetryButton
            label={props.retryLabel}
            busy={props.list.state().pending}
            onRetry={() => props.list.retry()}
          />
        </div>
      )}
    </Show>
  );
}

/** Pictures without end. */
export function PictureWall(props: {
  /**
   * Pictures are looked up through the item prop instead, so the loader needn't offer that.
   */
  loader: Omit<PictureList, "item">;
  /** Undefined while the picture isn't in memory. */
  item(id: string): MediaItem | undefined;
  /** Whether it was deleted since the list has come. */
  isGone(id: string): boolean;
  geometry: MediaGeometry;
  list: ListScroll;
  /** While the first pictures are on their way. */
  loadingLabel?: string | undefined;
  retryLabel?: string | undefined;
  /** In the place of pictures where there are none. */
  empty?: JSX.Element;
  /** While something else covers the wall, it rests. */
  isHidden: boolean;
  /** It stands again where the person had left it. */
  onArrive(): void;
  renderTile(item: () => MediaItem, position: TilePosition, state: WallTile): JSX.Element;
}) {
  // Taken once, so another loader or list needs a new wall. The other props are read where they
  // are used and may change.
  const { loader, list } = props;
  const state = loader.state;
  const height = () => list.size().height;
  const { above } = list;
  // Gives back the loader's own array when nothing is gone. The geometry remembers layouts by
  // array, so a needless copy would lay out the whole list again.
  const slots = createMemo(() => {
    const all = loader.slots();
    return all.some(({ id }) => props.isGone(id)) ? all.filter(({ id }) => !props.isGone(id)) : all;
  });
  /** Moving tiles needn't know where they are to the pixel. */
  const top = createMemo(() =>
    Math.max(
      0,
      (list.motion().speed > 0 ? Math.floor(list.top() / MOVING_STEP) * MOVING_STEP : list.top()) - above(),
    ),
  );
  const reach = createMemo(
    () => Math.ceil(forwardReachOf(list.motion(), height()) / REACH_STEP) * REACH_STEP,
  );
  // Not rounded, unlike the reach: it goes to the tiles and doesn't touch the layout.
  const lead = createMemo(() => leadOf(list.motion(), height()));
  // Runs again only when a stepped value, the size or the slots change. Even then the geometry
  // cuts from a remembered layout if slots and width are the same.
  const layout = createMemo(() =>
    props.geometry.feed(slots(), list.size().width, top(), height(), { lead: reach() }),
  );
  const tiles = followTiles(() => layout().positions);
  // Counted from the actual positions around the window, and given as sets of keys.
  const priorities = createMemo(() => props.geometry.priorities(layout().positions, top(), height()));
  followList(
    list,
    loader,
    {
      slots,
      above,
      height: () => layout().height,
      // These are the layout's own positions and not the copies that followTiles changes in place.
      tiles: () => layout().positions,
      find: (id) => props.geometry.find(slots(), list.size().width, id)?.y,
    },
    { isHidden: () => props.isHidden, onArrive: () => props.onArrive() },
  );

  // The list tells anew after each answer: there may be more to bring back.
  createEffect(
    on([layout, state], ([{ positions }]) => {
      // A position's key is the picture's id. A covered wall asks for nothing.
      if (!props.isHidden) loader.ensure(positions.map(({ key }) => key));
    }),
  );
  // Without slots there are three cases: the skeleton before the list is ready, the empty content
  // after it, and neither when there is an error. The skeleton also waits for a known width. With
  // slots, the wall stays invisible while a place further down is still to be reached, unless an
  // error has to be seen.
  return (
    <>
      <ListError list={loader} retryLabel={props.retryLabel ?? "Try again"} />
      <Show
        when={slots().length > 0}
        fallback={
          <Show when={!state().ready} fallback={<Show when={!state().error}>{props.empty}</Show>}>
            <Show when={!state().error && list.size().width > 0}>
              <div class="pt-4 max-[821px]:pt-2">
                <SearchResultsSkeleton
                  geometry={props.geometry}
                  width={list.size().width}
                  height={height()}
                  label={props.loadingLabel ?? "Loading inspiration"}
                />
              </div>
            </Show>
          </Show>
        }
      >
        <div
          class="py-4 [overflow-anchor:none] max-[821px]:py-2"
          classList={{ invisible: !!list.target()?.top && !state().error }}
        >
          <div
            class="virtual-canvas relative mx-auto"
            style={{ width: `${layout().width}px`, height: `${layout().height}px` }}
          >
            <For each={tiles()}>
              {(position) => (
                <Show
                  when={props.item(position.key)}
                  fallback={
                    <div
                      class="route-loading-board-tile absolute top-0 left-0 rounded-lg bg-input"
                      style={{
                        width: `${position.width}px`,
                        height: `${position.height}px`,
                        transform: `translate3d(${position.x}px, ${position.y}px, 0)`,
                      }}
                    />
                  }
                >
                  {(item) =>
                    props.renderTile(item, position, {
                      // Getters let each tile follow just the values it reads. Plain values would
                      // be read while the tile is made, and a scroll would make it again.
                      get top() {
                        return top();
                      },
                      get height() {
                        return height();
                      },
                      get motion() {
                        return lead();
                      },
                      get priority() {
                        // Looked up by key, since the tile's object is a copy. A covered wall
                        // gives up its priority, which leaves the loading to what covers it.
                        return !props.isHidden && priorities().high.has(position.key);
                      },
                      get preload() {
                        return !props.isHidden && priorities().preload.has(position.key);
                      },
                    })
                  }
                </Show>
              )}
            </For>
          </div>
        </div>
      </Show>
    </>
  );
}
