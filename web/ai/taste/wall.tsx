/*
 * Lays references out as buttons in CSS columns and turns clicks and keys into a selection. The
 * selection is kept in the items module: each event hands over a new one or a function from the
 * old to the new, and the tiles read it back for their pressed state. Keys are heard on the whole
 * window, so they work while nothing has the focus, and those the wall has no use for go to
 * `onKey`. The arrow steps are reckoned from the same shape that styles the columns, so the two
 * must not part.
 */
import type { TasteItem, TasteStatus } from "@contracts/taste";
import { isMac, keyOf } from "@document/commands/keys";
import { isTypingTarget } from "@ground/page/typing-target";
import {
  clickSelect,
  isToggleClick,
  NO_TILES,
  pruneSelection,
  stepSelection,
} from "@library/tiles/tile-selection";
import { useNearViewport } from "@ui/controls";
import { cn } from "@ui/kit";
import { createEffect, For, onCleanup, onMount, Show } from "solid-js";
import { referenceFileName } from "./files";
import { selectReferences, tasteSelection } from "./items";

/** What both walls of references share: their columns, and the keys that move through them. */
export interface WallShape {
  /**
   * In pixels, and a minimum: the browser widens the columns to fill the wall.
   */
  columnWidth: number;
  /**
   * In pixels, used between the columns and also beneath each tile.
   */
  gap: number;
}

/**
 * The wall's own padding, left and right together; `clientWidth` includes it, but the columns
 * don't get it.
 */
const PADDING = 32;
const COLUMNS_BEFORE_MEASURING = 4;

/** By how many places each arrow key moves: references follow one another down the columns. */
export function arrowSteps(
  count: number,
  width: number,
  { columnWidth, gap }: WallShape,
): Record<string, number> {
  // One gap is added because n columns have only n − 1 gaps. With a width of 1032, columns of 240
  // and gaps of 10, (1032 − 32 + 10) / 250 is 4.04, so four fit. A wall narrower than one column
  // still counts as one.
  const fitting = Math.max(1, Math.floor((width - PADDING + gap) / (columnWidth + gap)));
  // Ten references in four columns give ceil(10 / 4) = 3, so left and right move by three places.
  // The browser balances columns by height, so this is an estimate where heights differ. An empty
  // wall gives 1, not 0.
  const column = Math.max(1, Math.ceil(count / (width ? fitting : COLUMNS_BEFORE_MEASURING)));
  return { ArrowUp: -1, ArrowDown: 1, ArrowLeft: -column, ArrowRight: column };
}

const STATUS_COLORS: Record<TasteStatus, string> = {
  pending: "bg-warning",
  approved: "bg-success",
  rejected: "bg-destructive",
};

/** References in columns, with the selection that mouse and keyboard change. */
export function ReferenceWall(props: {
  items: readonly TasteItem[];
  shape: WallShape;
  showsStatus?: boolean;
  /** Whether something lies over the wall that has the keys. */
  covered?: boolean;
  /** Other keys; answers whether it took one. */
  onKey: (key: string) => boolean;
  /**
   * Called on a double click. Enter does not come here but goes to `onKey` like other keys.
   */
  onOpen?: () => void;
}) {
  let wall!: HTMLDivElement;
  const order = () => props.items.map(({ id }) => id);
  // Whatever leaves the list, such as a reference that no longer fits the filter, also leaves the
  // selection, so no key acts on something out of sight.
  createEffect(() => {
    const shown = new Set(order());
    selectReferences((before) => pruneSelection(before, (id) => shown.has(id)));
  });

  function press(event: KeyboardEvent): void {
    const target = event.target as HTMLElement;
    // The body is the target when nothing has the focus, and such keys count as the wall's.
    const isElsewhere = target !== document.body && !wall.contains(target);
    if (event.defaultPrevented || props.covered || isTypingTarget(event)) return;
    // These press what has the focus.
    if (isElsewhere && (event.key === " " || target.closest("[role=dialog], [role=menu]"))) return;
    const isWithCommand = event.metaKey || event.ctrlKey;
    // Reckoned at each press, since width and count change. It is undefined for keys other than
    // the arrows.
    const step = arrowSteps(props.items.length, wall.clientWidth, props.shape)[event.key];
    if (isWithCommand && keyOf(event) === "a") {
      selectReferences({ ids: new Set(order()), anchor: order()[0] ?? null, focus: order()[0] ?? null });
    } else if (step !== undefined && !isWithCommand) {
      // Arrows pressed in another control, such as the tabs, keep their meaning there. Select all
      // and Escape do work from outside the wall.
      if (isElsewhere) return;
      selectReferences((before) => stepSelection(before, order(), step, event.shiftKey));
      // Read after the step, so it is the new place. Moving the browser's focus there scrolls the
      // tile into view.
      const { focus } = tasteSelection();
      wall.querySelector<HTMLElement>(`[data-reference="${focus}"]`)?.focus();
    } else if (event.key === "Escape") selectReferences(NO_TILES);
    else if (!props.onKey(isWithCommand ? `Mod+${keyOf(event)}` : event.key)) return;
    // Reached only when a key was put to use; the returns above leave it to the browser.
    event.preventDefault();
  }
  onMount(() => addEventListener("keydown", press));
  // The listener sits on the window, so without this a wall that is gone would go on changing the
  // shared selection.
  onCleanup(() => removeEventListener("keydown", press));

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press beside all references selects none; Escape does the same
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above
    <div
      ref={wall}
      class="min-h-0 flex-1 overflow-y-auto p-4"
      onClick={(event) => {
        // Clicks on tiles bubble up to here as well and must not undo the selection they have just
        // made.
        if (!(event.target as HTMLElement).closest("[data-reference]")) selectReferences(NO_TILES);
      }}
    >
      <div style={{ columns: `${props.shape.columnWidth}px`, "column-gap": `${props.shape.gap}px` }}>
        <For each={props.items}>
          {(item) => (
            <button
              type="button"
              data-reference={item.id}
              aria-label={referenceFileName(item)}
              aria-pressed={tasteSelection().ids.has(item.id)}
              class="relative block w-full break-inside-avoid overflow-hidden rounded-lg bg-muted -outline-offset-2 aria-pressed:outline-2 aria-pressed:outline-ring"
              style={{
                "margin-bottom": `${props.shape.gap}px`,
                "aspect-ratio": `${item.width} / ${item.height}`,
                "background-color": item.measures.palette?.[0],
              }}
              onClick={(event) => {
                const how = { range: event.shiftKey, toggle: isToggleClick(event, isMac()) };
                // The order goes along because a range with Shift runs over the tiles as they are
                // shown.
                selectReferences((before) => clickSelect(before, order(), item.id, how));
              }}
              onDblClick={() => props.onOpen?.()}
            >
              <ReferencePicture item={item} />
              <Show when={props.showsStatus}>
                <i
                  class={cn(
                    "absolute top-2 left-2 size-2 rounded-full outline outline-black/40",
                    STATUS_COLORS[item.status],
                  )}
                />
              </Show>
            </button>
          )}
        </For>
      </div>
    </div>
  );
}

/** A picture, or a film that plays while it is near. */
function ReferencePicture(props: { item: TasteItem }) {
  return (
    <Show
      when={props.item.kind === "video"}
      fallback={
        <img
          src={props.item.thumb_url || props.item.url}
          alt=""
          loading="lazy"
          decoding="async"
          draggable={false}
          class="size-full object-cover"
        />
      }
    >
      <NearFilm item={props.item} />
    </Show>
  );
}

/**
 * A film gets its address only when it first comes near, so those far down the wall show just
 * their poster. Going away pauses it but keeps the address, so it can go on where it stopped.
 */
function NearFilm(props: { item: TasteItem }) {
  const { ref, isNear } = useNearViewport();
  let film!: HTMLVideoElement;
  createEffect(() => {
    if (!isNear()) return film.pause();
    if (!film.src) film.src = props.item.url;
    // The promise is rejected when a pause interrupts the start or the browser refuses to play;
    // the poster or the last frame is then enough.
    film.play().catch(() => {});
  });
  return (
    <video
      ref={(element) => {
        // Two need the element: the effect above, and the hook that watches whether it is near.
        film = element;
        ref(element);
      }}
      muted
      loop
      playsinline
      poster={props.item.thumb_url}
      class="size-full object-cover"
    />
  );
}
