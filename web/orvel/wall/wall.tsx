import { Icon } from "@ui/icons";
import { Button } from "@ui/kit";
import { createEffect, createMemo, For, type JSX, on, Show } from "solid-js";
import type { MediaItem } from "../client";
import type { MediaSlot } from "../lists/page-cache";
import type { ScrollLead } from "../media/loading";
import { forwardReachOf, leadOf } from "../media/prewarm";
import type { MediaGeometry } from "./geometry";
import type { TilePosition } from "./masonry";
import { SearchResultsSkeleton } from "./skeleton";

/** Further pictures are asked for when so many windows of the wall are left below. */
const AHEAD_WINDOWS = 2.5;
const MOVING_STEP = 200;
const REACH_STEP = 1000;

export interface WallTile {
  top: number;
  height: number;
  motion: ScrollLead;
  priority: boolean;
  preload: boolean;
}

/** A list that grows as somebody looks through it. */
export interface EndlessList {
  state(): { pending: boolean; error: string; nextCursor: string | null; ready: boolean };
  slots(): readonly MediaSlot[];
  /** Told what is on screen. */
  ensure(ids: readonly string[]): void;
  load(isMore: true): unknown;
  retry(): void;
}
/** Where it is looked through. */
export interface WallScroll {
  top(): number;
  size(): { width: number; height: number };
  target(): number | null;
  motion(): { direction: 1 | -1; speed: number };
  arrive(): void;
}

/** Pictures without end. */
export function PictureWall(props: {
  loader: EndlessList;
  /** Undefined while the picture isn't in memory. */
  item(id: string): MediaItem | undefined;
  isGone?(id: string): boolean;
  geometry: MediaGeometry;
  list: WallScroll;
  /** The height of what stands above it in the same list. */
  above?: number;
  /** While the first pictures are on their way. */
  loadingLabel?: string;
  retryLabel?: string;
  /** In the place of pictures where there are none. */
  empty?: JSX.Element;
  /** While something else covers the wall, it rests. */
  isHidden: boolean;
  /** It stands again where the person had left it. */
  onArrive(): void;
  renderTile(item: () => MediaItem, position: TilePosition, state: WallTile): JSX.Element;
}) {
  const { loader, list } = props;
  const state = loader.state;
  const height = () => list.size().height;
  const above = () => props.above ?? 0;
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
  const lead = createMemo(() => leadOf(list.motion(), height()));
  const layout = createMemo(() =>
    props.geometry.feed(loader.slots(), list.size().width, top(), height(), { lead: reach() }),
  );
  const priorities = createMemo(() => props.geometry.priorities(layout().positions, top(), height()));
  const isShort = (bottom: number) =>
    !state().error && !!state().nextCursor && bottom - above() > layout().height;

  // The list tells anew after each answer: there may be more to bring back.
  createEffect(
    on([layout, state], ([{ positions }]) => {
      if (!props.isHidden) loader.ensure(positions.map(({ key }) => key));
    }),
  );
  createEffect(() => {
    const target = list.target();
    if (state().pending || props.isHidden || list.size().width === 0) return;
    if (target !== null) {
      if (target > 0 && (!state().ready || isShort(target + height()))) {
        if (state().ready) void loader.load(true);
        return;
      }
      list.arrive();
      props.onArrive();
    } else if (isShort(list.top() + height() * (1 + AHEAD_WINDOWS))) void loader.load(true);
  });

  return (
    <>
      <Show when={state().error}>
        <div
          role="alert"
          class="sticky top-0 z-10 flex items-center justify-center gap-2 border-seam border-b bg-background p-2"
        >
          <Icon name="alert-warning" class="text-warning" />
          {state().error}
          <Button variant="secondary" onClick={loader.retry}>
            {props.retryLabel ?? "Retry feed"}
          </Button>
        </div>
      </Show>
      <Show
        when={loader.slots().length > 0}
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
        <div class="py-4 max-[821px]:py-2" classList={{ invisible: !!list.target() }}>
          <div
            class="virtual-canvas relative mx-auto"
            style={{ width: `${layout().width}px`, height: `${layout().height}px` }}
          >
            <For each={layout().positions}>
              {(position) => (
                <Show
                  when={props.item(position.key)}
                  fallback={
                    <div
                      hidden={props.isGone?.(position.key)}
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
