/*
 * Turns pointer events on a tab strip into a new order of its tabs. A press measures the tabs and
 * starts listening on the window; enough movement makes it a drag, and the release reports the tab
 * and its new index. Meanwhile nothing in the document is reordered: offset() tells how far to
 * shift each tab, worked out from the places measured at the press. The strip's scrolling is
 * counted in, so a drag can reach tabs that were out of sight.
 */
import { desktopTabDropIndex } from "@contracts/tabs";
import { createSignal, onCleanup } from "solid-js";

/**
 * A press that strays 4 px is still a click; at 5 px it becomes a drag.
 */
const BEGIN_PX = 5;
const EDGE_PX = 32;
/**
 * Added once per animation frame, so about 480 px a second at 60 frames.
 */
const EDGE_STEP_PX = 8;

/**
 * Measured at the press and kept as it was, except pointerX, which follows the pointer.
 */
interface PressedTab {
  id: number;
  pointerId: number;
  pressX: number;
  pointerX: number;
  scrollLeft: number;
  from: number;
  /** The left edges of all tabs when the press began. */
  lefts: number[];
  width: number;
  /** From one tab to the next. */
  slot: number;
  element: HTMLElement;
}

export interface TabStripDragOptions {
  list: () => HTMLElement | undefined;
  /** The strip's order as it is shown. */
  ids: () => number[];
  onDrop: (id: number, index: number) => void;
  onPicked: (id: number) => void;
}

/** Lets the tabs of the strip be put into another order by hand. */
export function createTabStripDrag({ list, ids, onDrop, onPicked }: TabStripDragOptions) {
  const [dragging, setDragging] = createSignal<number | null>(null);
  const [animating, setAnimating] = createSignal(false);
  const [position, setPosition] = createSignal({ offset: 0, from: 0, to: 0, slot: 0 });
  let pressed: PressedTab | null = null;
  let listeners: AbortController | null = null;
  let scrolling = 0;
  let swallowsClick = false;

  function place(pointerX: number) {
    if (!pressed) return;
    const { lefts, from, width, slot, pressX, scrollLeft } = pressed;
    pressed.pointerX = pointerX;
    const own = lefts[from]!;
    // Travel of the pointer plus what the strip has scrolled since the press: 30 px by hand and 16
    // px of scrolling make 46.
    const wanted = pointerX - pressX + (list()?.scrollLeft ?? 0) - scrollLeft;
    // Keeps the tab between the first and last places. With lefts of 0, 180 and 360, the middle
    // tab moves from -180 to 180 at most.
    const offset = Math.max(lefts[0]! - own, Math.min(lefts.at(-1)! - own, wanted));
    setPosition({ offset, from, slot, to: desktopTabDropIndex(lefts, width, from, offset) });
  }

  /** Brings hidden tabs under a pointer that waits at either end. */
  function scrollAtEdges() {
    const strip = list();
    if (!pressed || !strip) return;
    const { left, right } = strip.getBoundingClientRect();
    const before = strip.scrollLeft;
    if (pressed.pointerX < left + EDGE_PX) strip.scrollLeft -= EDGE_STEP_PX;
    else if (pressed.pointerX > right - EDGE_PX) strip.scrollLeft += EDGE_STEP_PX;
    // At either end of the strip scrollLeft stays as it was, and then there is nothing to place
    // anew.
    if (strip.scrollLeft !== before) place(pressed.pointerX);
    scrolling = requestAnimationFrame(scrollAtEdges);
  }

  function begin({ id, pointerId, element, from, slot }: PressedTab) {
    try {
      element.setPointerCapture(pointerId);
    } catch {
      // The pointer is gone already; its release is heard on the window all the same.
    }
    setPosition({ offset: 0, from, to: from, slot });
    setDragging(id);
    setAnimating(true);
    scrolling = requestAnimationFrame(scrollAtEdges);
  }

  // Takes back listeners, frame loop and signals together; without a press it changes nothing, so
  // it also serves as the cleanup.
  function end() {
    listeners?.abort();
    cancelAnimationFrame(scrolling);
    pressed = null;
    setDragging(null);
    setAnimating(false);
  }
  onCleanup(end);

  function move(event: PointerEvent) {
    // Without a press the right side is undefined, which no pointer's id equals; other fingers are
    // ignored the same way.
    if (event.pointerId !== pressed?.pointerId) return;
    if (dragging() === null) {
      if (Math.abs(event.clientX - pressed.pressX) < BEGIN_PX) return;
      begin(pressed);
    }
    event.preventDefault();
    event.stopPropagation();
    place(event.clientX);
  }

  function release(event: PointerEvent) {
    if (event.pointerId !== pressed?.pointerId) return;
    const { id } = pressed;
    // A pointercancel ends the drag without a drop.
    const wasDragged = dragging() !== null && event.type === "pointerup";
    const { to } = position();
    end();
    if (!wasDragged) return;
    swallowsClick = true;
    // The browser sends the click right after pointerup, before this timer runs, so later clicks
    // count again.
    setTimeout(() => {
      swallowsClick = false;
    });
    // The drop is reported first, so the move is requested before the tab is activated.
    onDrop(id, to);
    onPicked(id);
  }

  return {
    dragging,
    /** The other tabs slide to their new places. */
    animating,
    /** The click that ends a drag isn't one. */
    swallowClick: () => swallowsClick,
    start(event: PointerEvent, id: number) {
      const strip = list();
      const onCloseButton = event.target instanceof Element && event.target.closest("[data-tab-close]");
      if (pressed || event.button !== 0 || event.ctrlKey || onCloseButton || !strip) return;
      const order = ids();
      const from = order.indexOf(id);
      const elements = order.map((one) => strip.querySelector<HTMLElement>(`[data-tab-id="${one}"]`));
      // Places are looked up by index, so one tab missing from the document would shift the
      // others; then no drag starts.
      if (from < 0 || elements.includes(null)) return;
      const boxes = (elements as HTMLElement[]).map((element) => element.getBoundingClientRect());
      const lefts = boxes.map(({ left }) => left);
      const { width } = boxes[from]!;
      pressed = {
        id,
        pointerId: event.pointerId,
        pressX: event.clientX,
        pointerX: event.clientX,
        scrollLeft: strip.scrollLeft,
        from,
        lefts,
        width,
        slot: lefts.length > 1 ? lefts[1]! - lefts[0]! : width,
        element: elements[from]!,
      };
      listeners = new AbortController();
      const { signal } = listeners;
      window.addEventListener("pointermove", move, { signal });
      window.addEventListener("pointerup", release, { signal });
      window.addEventListener("pointercancel", release, { signal });
    },
    /** How far a tab stands from its place now. */
    offset(id: number): number {
      const moved = dragging();
      if (moved === null) return 0;
      const { offset, from, to, slot } = position();
      if (id === moved) return offset;
      const at = ids().indexOf(id);
      // Dragging from 0 to 2 moves tabs 1 and 2 one slot left; dragging from 2 to 0 moves tabs 0
      // and 1 one slot right.
      if (at > from && at <= to) return -slot;
      return at < from && at >= to ? slot : 0;
    },
  };
}
