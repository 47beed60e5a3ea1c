/*
 * Turns presses on a gradient's strip, and on the handles below it, into calls of `StopEditing`.
 * It holds no stops of its own: each edit goes out through `editing`, and the result comes back in
 * `props.stops`. A press on the strip inserts a stop and goes on dragging it, while a press on a
 * handle selects that stop and drags it once it has moved far enough. Both run through `grab`, and
 * the end of the drag closes the undo step.
 */
import { colorIntToHex } from "@document/world/colour";
import { toHundredths } from "@ground/basics";
import { checkerboardStyle, type DragPoint, useDeletionKeys, usePointerDrag } from "@ui/controls";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
} from "@ui/kit";
import { For, Show } from "solid-js";
import { gradientBarCss } from "./css";
import { stopName } from "./stop-row";

/** A press that hardly moves only selects the stop. */
const DRAG_PX = 2;

export interface BarStop {
  id: number;
  /**
   * A fraction of the bar's length. It can be above 1, and then needs `placeOf` or `placeAnew` to
   * find its place on the bar.
   */
  offset: number;
  color: number;
  opacity: number;
}

/** What a person does to the stops of a gradient on its bar. Those that add one answer its id. */
export interface StopEditing {
  insert(offset: number): number;
  move(stop: number, offset: number): void;
  /**
   * Null when nothing was copied. The answer goes straight to `onSelect`, so null also clears the
   * selection.
   */
  duplicate(stop: number): number | null;
  remove(stop: number): void;
  spread(): void;
  /**
   * Left out where a gradient can't be emptied; the menus then don't offer it.
   */
  removeAll?(): void;
  /** All that follows is one undo step. Only the first label of several counts. */
  begin(label: string): void;
  /**
   * Also comes after a press that only selected a stop, with no `begin` before it, and has to bear
   * that.
   */
  end(): void;
}

/** Layers draw offsets above 1 as if they began anew. */
const placeAnew = (offset: number) => (offset <= 1 ? Math.max(0, offset) : offset % 1);

/** A gradient from left to right, with a handle below it for each stop. */
export function GradientBar(props: {
  /** From the lowest offset to the highest. */
  stops: readonly BarStop[];
  selected: number | null;
  onSelect: (stop: number | null) => void;
  editing: StopEditing;
  /** Where a stop of an offset shows, from 0 to 1, where that isn't as layers draw it. */
  placeOf?(offset: number): number;
}) {
  let bar!: HTMLElement;
  let dragged: number | null = null;
  // Where the press began, in client pixels, or negative infinity once the press counts as a drag.
  let pressedAt = 0;

  // On a bar 200 px wide, 50 px from its left edge gives 0.25; a pointer past either end gives 0
  // or 1. A bar without width gives null, as there is nothing to divide by.
  const offsetAt = (clientX: number) => {
    const { left, width } = bar.getBoundingClientRect();
    return width ? toHundredths(Math.min(1, Math.max(0, (clientX - left) / width))) : null;
  };
  const follow = ({ x }: DragPoint) => {
    const offset = offsetAt(x);
    if (dragged === null || offset === null || !hasMoved(x)) return;
    // Called at each move. After a press on the strip the step is open already, so it keeps the
    // label of the insertion.
    props.editing.begin("Move gradient stop");
    props.editing.move(dragged, offset);
  };
  // Once true it stays true until the next press. Pressed at 100, a move to 101 doesn't count and
  // one to 102 does; going back to 100 then counts too, so a stop can be dragged back to where it
  // was.
  const hasMoved = (x: number) => {
    if (Math.abs(x - pressedAt) >= DRAG_PX) pressedAt = Number.NEGATIVE_INFINITY;
    return pressedAt === Number.NEGATIVE_INFINITY;
  };
  const drag = usePointerDrag({
    onDragStart: ({ x }) => {
      pressedAt = x;
    },
    onDragMove: follow,
    onDragEnd: (point, event) => {
      // The release may stand further on than the last move did. A cancelled pointer has no place
      // worth following, so the stop stays where the last move put it.
      if (event.type === "pointerup") follow(point);
      dragged = null;
      props.editing.end();
    },
  });
  const grab = (stop: number, event: PointerEvent) => {
    dragged = stop;
    props.onSelect(stop);
    drag.onPointerDown(event);
  };
  const remove = (stop: number) => {
    props.editing.remove(stop);
    keepKeys();
  };
  // The keys don't count the stops as the menu does, so `editing.remove` itself has to refuse when
  // too few would be left.
  const keepKeys = useDeletionKeys(
    () => props.selected !== null,
    () => remove(props.selected!),
  );
  // On a Mac, a press with Ctrl opens the context menu, so it must neither insert nor drag.
  const isPlainPress = (event: PointerEvent) => event.button === 0 && !event.ctrlKey;

  const commonItems = () => (
    <ContextMenuItem disabled={props.stops.length < 2} onSelect={() => props.editing.spread()}>
      Redistribute stops evenly
    </ContextMenuItem>
  );
  const deleteAll = () => (
    <Show when={props.editing.removeAll}>
      <ContextMenuSeparator />
      <ContextMenuItem disabled={!props.stops.length} onSelect={() => props.editing.removeAll?.()}>
        Delete all stops
      </ContextMenuItem>
    </Show>
  );

  return (
    <div data-keeps-stop="">
      <ContextMenu>
        <ContextMenuTrigger
          as="div"
          ref={(element: HTMLElement) => {
            bar = element;
          }}
          data-slot="gradient-bar"
          class="relative h-7 touch-none overflow-hidden rounded-md"
          style={checkerboardStyle(8, gradientBarCss(props.stops))}
          onPointerDown={(event: PointerEvent & { currentTarget: HTMLElement }) => {
            const offset = offsetAt(event.clientX);
            if (!isPlainPress(event) || offset === null) return;
            // Opened before the insertion, so that adding the stop and dragging it are undone
            // together.
            props.editing.begin("Insert gradient stop");
            grab(props.editing.insert(offset), event);
          }}
        >
          <span class="absolute inset-0 rounded-[inherit] inset-ring inset-ring-white/16" />
        </ContextMenuTrigger>
        <ContextMenuContent>
          {commonItems()}
          {deleteAll()}
        </ContextMenuContent>
      </ContextMenu>
      <div class="relative mt-0.5 h-4">
        <For each={props.stops.map(({ id }) => id).toSorted((a, b) => a - b)}>
          {(id) => {
            // Handles are listed by id and not by offset, so the one being dragged keeps its place
            // among the elements when it passes another. `last` holds the stop as it was last
            // found, for a read that comes after the stop has gone but before its handle has.
            let last: BarStop | undefined;
            const stop = () => (last = props.stops.find((one) => one.id === id) ?? last)!;
            const isSelected = () => props.selected === id;
            return (
              <ContextMenu>
                <ContextMenuTrigger
                  as="button"
                  type="button"
                  data-gradient-handle={id}
                  aria-label={stopName(stop().color, stop().offset)}
                  aria-pressed={isSelected()}
                  class="absolute top-0 -ml-1.5 h-4 w-3 touch-none outline-none"
                  style={{
                    left: `${(props.placeOf ?? placeAnew)(stop().offset) * 100}%`,
                    "z-index": isSelected() ? 1 : undefined,
                    opacity: isSelected() ? 1 : 0.8,
                  }}
                  onPointerDown={(event: PointerEvent) => isPlainPress(event) && grab(id, event)}
                  onFocus={() => props.onSelect(id)}
                >
                  <svg viewBox="0 0 12 16" class="size-full overflow-visible" aria-hidden="true">
                    <path
                      d="M6 1.5 11 6v8a1 1 0 0 1-1 1H2a1 1 0 0 1-1-1V6z"
                      fill={colorIntToHex(stop().color)}
                      stroke={isSelected() ? "var(--color-ring)" : "var(--color-border-input)"}
                      stroke-width={isSelected() ? 2 : 1}
                      stroke-linejoin="round"
                    />
                  </svg>
                </ContextMenuTrigger>
                <ContextMenuContent>
                  {commonItems()}
                  <ContextMenuSeparator />
                  <ContextMenuItem onSelect={() => props.onSelect(props.editing.duplicate(id))}>
                    Duplicate stop
                  </ContextMenuItem>
                  <ContextMenuItem disabled={props.stops.length <= 2} onSelect={() => remove(id)}>
                    Delete stop
                  </ContextMenuItem>
                  {deleteAll()}
                </ContextMenuContent>
              </ContextMenu>
            );
          }}
        </For>
      </div>
    </div>
  );
}
