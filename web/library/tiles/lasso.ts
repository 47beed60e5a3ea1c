/*
 * Turns a mouse press in a scrolled element into a rectangle and selects the tiles that it
 * touches. The press stores its starting point and the selection of that moment; listeners on the
 * window then follow the mouse until release. Each move works out the selection anew, so tiles
 * that the rectangle leaves again are let go. `stop` ends the running gesture and is shared by
 * release, the next press and cleanup.
 */
import { type Accessor, createSignal, onCleanup } from "solid-js";
import { isToggleClick, NO_TILES, type TileSelection } from "./tile-selection";

/** Pixels of the scrolled content. */
export interface LassoBox {
  x: number;
  y: number;
  w: number;
  h: number;
}

const SMALLEST_LASSO = 4;

/** Selects tiles by drawing a rectangle over them. */
export function useLassoSelection(options: {
  scrollEl: () => HTMLElement | undefined;
  tileSelector: string;
  idOf: (tile: HTMLElement) => string | undefined;
  /** Presses in these elements begin no lasso. */
  armExclude: string;
  visibleOrder: () => readonly string[];
  selection: () => TileSelection;
  setSelection: (selection: TileSelection) => void;
  clearSelection?: () => void;
  darwin: boolean;
  onDone?: () => void;
}): { lasso: Accessor<LassoBox | null>; handleLassoDown: (press: MouseEvent) => void } {
  const [lasso, setLasso] = createSignal<LassoBox | null>(null);
  let stop: (() => void) | undefined;
  onCleanup(() => stop?.());

  const handleLassoDown = (press: MouseEvent) => {
    const scroll = options.scrollEl();
    const target = press.target as Element;
    if (press.button !== 0 || !scroll?.contains(target) || target.closest(options.armExclude)) return;
    const additive = press.shiftKey || isToggleClick(press, options.darwin);
    const { left, top } = scroll.getBoundingClientRect();
    // The client size leaves out scrollbars and borders: with a 1px border and a clientWidth of
    // 300, a press 301px from the left edge gives 300 and counts as on the scrollbar.
    const isOnScrollbar =
      press.clientX - left - scroll.clientLeft >= scroll.clientWidth ||
      press.clientY - top - scroll.clientTop >= scroll.clientHeight;
    if (target === scroll && isOnScrollbar) return;
    const before = options.selection();
    // Adding the scroll offset ties a point to the content: 50px below the top edge with scrollTop
    // 200 is y 250, and the start stays there while the content scrolls.
    const pointOf = ({ clientX, clientY }: MouseEvent) => {
      const box = scroll.getBoundingClientRect();
      return { x: clientX - box.left + scroll.scrollLeft, y: clientY - box.top + scroll.scrollTop };
    };
    const start = pointOf(press);
    const listeners = new AbortController();
    stop?.();
    stop = () => {
      stop = undefined;
      listeners.abort();
      setLasso(null);
    };

    const onMove = (event: MouseEvent) => {
      const end = pointOf(event);
      const box = {
        x: Math.min(start.x, end.x),
        y: Math.min(start.y, end.y),
        w: Math.abs(end.x - start.x),
        h: Math.abs(end.y - start.y),
      };
      // Applies only until the rectangle exists, so drawing it small again doesn't turn the
      // gesture back into a click.
      if (!lasso() && Math.max(box.w, box.h) < SMALLEST_LASSO) return;
      setLasso(box);
      const hits = new Set<string>();
      const origin = scroll.getBoundingClientRect();
      for (const tile of scroll.querySelectorAll<HTMLElement>(options.tileSelector)) {
        const id = options.idOf(tile);
        const { left, top, right, bottom } = tile.getBoundingClientRect();
        const x = scroll.scrollLeft - origin.left;
        const y = scroll.scrollTop - origin.top;
        const touches =
          left + x < box.x + box.w && right + x > box.x && top + y < box.y + box.h && bottom + y > box.y;
        if (id && touches) hits.add(id);
      }
      const inOrder = options.visibleOrder().filter((id) => hits.has(id));
      // A Set keeps first places: with c selected before and a and c touched, the result is c, a,
      // and the anchor is a.
      const ids = new Set(additive ? [...before.ids, ...inOrder] : inOrder);
      const last = [...ids].at(-1) ?? null;
      options.setSelection({ ids, anchor: last, focus: last });
    };
    const onUp = () => {
      // Read before `stop`, which empties the lasso and would make every release look like a
      // click.
      const wasClick = !lasso();
      stop?.();
      if (wasClick && !additive) (options.clearSelection ?? (() => options.setSelection(NO_TILES)))();
      options.onDone?.();
    };
    window.addEventListener("mousemove", onMove, { signal: listeners.signal });
    window.addEventListener("mouseup", onUp, { signal: listeners.signal });
  };
  return { lasso, handleLassoDown };
}
