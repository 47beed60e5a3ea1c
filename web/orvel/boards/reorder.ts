/*
 * Lets somebody reorder a list of boards with a mouse or the keyboard, and reports the result
 * through move without changing the order itself. A press goes through down, move and up: down
 * measures the rows, move starts the drag once the pointer has gone far enough, draw shifts the
 * rows once per frame, and up lets the row slide into its slot before the new position is
 * reported. All steps share the one drag variable, and end is the place where it is cleared and
 * the rows get their styles back.
 */
import { createEffect, createMemo, createUniqueId, on, onCleanup } from "solid-js";
import { moveWithin } from "./order";

const DRAG_START_PX = 6;
const EDGE_PX = 32;
const MOST_SCROLL_PX = 10;
const SETTLE_MS = 150;
const CLICK_SWALLOW_MS = 250;
const MOUSE_ON_WIDE_WINDOW = "(min-width: 821px) and (hover: hover) and (pointer: fine)";

interface Slot {
  id: string;
  row: HTMLElement;
  top: number;
  height: number;
}
interface Drag {
  id: string;
  pointer: number;
  anchor: HTMLElement;
  startX: number;
  startY: number;
  y: number;
  ids: readonly string[];
  /**
   * Only rows that were in the document at the press, so an index here can differ from one in ids.
   * Positions are those of the press and aren't measured again, since transforms and scrolling
   * would shift them.
   */
  slots: readonly Slot[];
  active: boolean;
  settling: boolean;
  /** Where the board would land in `ids`. */
  target: number;
  frame: number;
  scrollTop: number;
}

/** Moves the list on while the pointer is at one of its ends. */
function scrollAtEdge(scroller: HTMLElement, y: number): void {
  const { top, bottom } = scroller.getBoundingClientRect();
  // Positive near the bottom, negative near the top. With the bottom at 600 and the pointer at
  // 584, depth is 584 - 568 = 16 and the step 10 * 16 / 32 = 5 pixels a frame; from 32 on it stays
  // at 10.
  const depth = Math.max(0, y - (bottom - EDGE_PX)) - Math.max(0, top + EDGE_PX - y);
  const step = Math.min(MOST_SCROLL_PX, (MOST_SCROLL_PX * Math.abs(depth)) / EDGE_PX);
  if (depth !== 0) scroller.scrollTop += Math.sign(depth) * step;
}

/** Moves the dragged row with the pointer, and the others out of its way. */
function placeRows(drag: Drag, scrollTop: number): void {
  // Scrolling since the press counts as travel: 60 pixels of pointer and 30 of scroll move the row
  // by 90, which keeps it under the pointer.
  const offset = drag.y - drag.startY + scrollTop - drag.scrollTop;
  const { id, slots, ids } = drag;
  const own = slots.find((slot) => slot.id === id)!;
  const centre = own.top + own.height / 2 + offset;
  // Counts the other rows whose middle lies above that of the dragged one. With rows 40 high at 0,
  // 40, 80 and 120, dragging the first by 50 puts its middle at 70; only the middle at 60 is
  // above, so it lands at 1. Its own row is left out, so the count is a valid index of slots.
  const landing = slots.filter((slot) => slot !== own && slot.top + slot.height / 2 < centre).length;
  drag.target = ids.indexOf(slots[landing]!.id);
  own.row.setAttribute("data-dragging", "");
  own.row.style.transform = `translate3d(0, ${offset}px, 0) scale(1.01)`;
  const moved = moveWithin(
    slots.map((slot) => slot.id),
    id,
    landing,
  );
  for (const slot of slots) {
    if (slot === own) continue;
    slot.row.setAttribute("data-displaced", "");
    // Each other row goes to the top of the slot that it would then hold. One that moves from 40
    // to the slot at 0 is shifted by -40.
    slot.row.style.transform = `translateY(${slots[moved.indexOf(slot.id)]!.top - slot.top}px)`;
  }
}

/** Puts the rows of a list in another order, by drag or with Alt and the arrow keys. */
export function createBoardReorderGestures(
  movableIds: () => readonly string[],
  isEnabled: () => boolean,
  move: (id: string, to: number) => void,
  list: () => HTMLElement | undefined,
  rows: {
    row(id: string): HTMLElement | undefined;
    name(id: string): string | undefined;
    announce(message: string): void;
  },
) {
  let drag: Drag | null = null;
  let settleTimer: ReturnType<typeof setTimeout> | undefined;
  // The browser may send a click after the release that ends a drag. It is ignored once, for the
  // same board and for a short time only, so a later real click still selects.
  let swallowed: { id: string; until: number } | null = null;
  const nameOf = (id: string) => rows.name(id) ?? "Board";
  const focusRow = (id: string) =>
    requestAnimationFrame(() =>
      rows.row(id)?.querySelector<HTMLElement>(".board-folder-main")?.focus({ preventScroll: true }),
    );
  const tellMove = (id: string, to: number) =>
    rows.announce(`Moved ${nameOf(id)} to position ${to + 1} of ${movableIds().length}.`);
  const scrollerOf = () => list()?.closest<HTMLElement>(".feed-scroll") ?? null;
  const swallowClick = (id: string) => {
    swallowed = { id, until: performance.now() + CLICK_SWALLOW_MS };
  };

  // Clears up without reporting a move, so an end before the drop leaves the order as it was.
  // Calling it with no drag does nothing. A press that never became a drag swallows no click.
  function end(): void {
    const ended = drag;
    if (!ended) return;
    drag = null;
    cancelAnimationFrame(ended.frame);
    clearTimeout(settleTimer);
    list()?.removeAttribute("data-reordering");
    for (const { row } of ended.slots) {
      row.style.transform = "";
      for (const mark of ["data-dragging", "data-displaced", "data-settling"]) row.removeAttribute(mark);
    }
    if (ended.anchor.hasPointerCapture(ended.pointer)) ended.anchor.releasePointerCapture(ended.pointer);
    if (ended.active && !ended.settling) swallowClick(ended.id);
  }

  function draw(): void {
    if (!drag) return;
    drag.frame = 0;
    const scroller = scrollerOf();
    if (!scroller) return void end();
    const before = scroller.scrollTop;
    scrollAtEdge(scroller, drag.y);
    placeRows(drag, scroller.scrollTop);
    // Asks for another frame only while the list really scrolled. A pointer resting at the edge
    // thus keeps it going, and it stops by itself at the end of the list.
    if (scroller.scrollTop !== before) drag.frame = requestAnimationFrame(draw);
  }

  const cancel = () => {
    // After the release the drop stands: Escape, blur or a resize no longer takes it back.
    if (!drag?.settling) end();
  };
  const onEscape = (event: KeyboardEvent) => {
    if (event.key !== "Escape" || !drag) return;
    event.preventDefault();
    event.stopPropagation();
    cancel();
  };
  const listeners = new AbortController();
  const { signal } = listeners;
  for (const name of ["blur", "resize"]) addEventListener(name, cancel, { signal });
  addEventListener("keydown", onEscape, { signal, capture: true });
  document.addEventListener("visibilitychange", () => document.hidden && cancel(), { signal });
  // The measured slots and the target index hold for one order only. A changed list, or reordering
  // being switched off, ends the drag, even while the row is settling.
  createEffect(
    on(
      createMemo(() => `${movableIds().join()} ${isEnabled()}`),
      end,
      { defer: true },
    ),
  );
  onCleanup(() => {
    listeners.abort();
    end();
  });

  const isPlain = (event: KeyboardEvent | PointerEvent) =>
    !event.ctrlKey && !event.metaKey && !event.shiftKey;
  const isOwn = (event: PointerEvent) => drag?.pointer === event.pointerId && !drag.settling;

  return {
    instructionId: createUniqueId(),
    /** Whether a click selects the board; the one that ends a drag doesn't. */
    click(id: string): boolean {
      const isSwallowed = swallowed?.id === id && performance.now() < swallowed.until;
      swallowed = null;
      return !isSwallowed;
    },
    // Alt with an arrow is kept from the browser even while reordering is off or a drag is under
    // way. In a list of three, ArrowDown on the last gives 3, which is out of range, so it is
    // announced as already last.
    key(event: KeyboardEvent, id: string): void {
      const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
      const ids = movableIds();
      if (!step || !event.altKey || !isPlain(event) || !ids.includes(id)) return;
      event.preventDefault();
      event.stopPropagation();
      if (!isEnabled() || drag) return;
      const to = ids.indexOf(id) + step;
      if (to < 0 || to >= ids.length) {
        return void rows.announce(`${nameOf(id)} is already ${step < 0 ? "first" : "last"}.`);
      }
      tellMove(id, to);
      move(id, to);
      focusRow(id);
    },
    down(event: PointerEvent & { currentTarget: HTMLElement }, id: string): void {
      const isPress = event.isPrimary && event.button === 0 && event.pointerType !== "touch";
      if (!isEnabled() || drag || !isPress || event.altKey || !isPlain(event)) return;
      const ids = movableIds();
      if (!ids.includes(id) || !matchMedia(MOUSE_ON_WIDE_WINDOW).matches) return;
      const slots = ids.flatMap((one) => {
        const row = rows.row(one);
        if (!row?.isConnected) return [];
        const { top, height } = row.getBoundingClientRect();
        return { id: one, row, top, height };
      });
      // With fewer than two rows there is nowhere to go.
      if (slots.length < 2) return;
      const anchor = event.currentTarget;
      // Capture keeps the pointer's events coming once it leaves the row. It throws when the
      // pointer is no longer active, and then no drag begins.
      try {
        anchor.setPointerCapture(event.pointerId);
      } catch {
        return;
      }
      drag = {
        ...{ id, pointer: event.pointerId, anchor, ids, slots, active: false, settling: false, frame: 0 },
        ...{ startX: event.clientX, startY: event.clientY, y: event.clientY },
        target: ids.indexOf(id),
        scrollTop: scrollerOf()?.scrollTop ?? 0,
      };
    },
    move(event: PointerEvent): void {
      if (!drag || !isOwn(event)) return;
      drag.y = event.clientY;
      if (!drag.active) {
        // The way must be at least 6 pixels and more down or up than sideways: 7 down and 3 across
        // starts a drag, 7 and 7 doesn't.
        const [across, down] = [Math.abs(event.clientX - drag.startX), Math.abs(drag.y - drag.startY)];
        if (down < DRAG_START_PX || down <= across) return;
        drag.active = true;
        list()?.setAttribute("data-reordering", "");
        drag.anchor.focus({ preventScroll: true });
      }
      event.preventDefault();
      drag.frame ||= requestAnimationFrame(draw);
    },
    up(event: PointerEvent): void {
      if (!drag || !isOwn(event)) return;
      if (!drag.active) return void end();
      // The waiting frame is replaced by drawing at once, so that the target fits the last pointer
      // position. That draw may end the drag, or ask for a new frame at an edge, which is
      // cancelled below.
      cancelAnimationFrame(drag.frame);
      draw();
      const ended: Drag | null = drag;
      if (!ended) return;
      cancelAnimationFrame(ended.frame);
      swallowClick(ended.id);
      ended.settling = true;
      ended.anchor.releasePointerCapture(ended.pointer);
      const own = ended.slots.find(({ id }) => id === ended.id)!;
      const slot = ended.slots.find(({ id }) => id === ended.ids[ended.target])!;
      own.row.setAttribute("data-settling", "");
      own.row.style.transform = `translate3d(0, ${slot.top - own.top}px, 0)`;
      const isStill = matchMedia("(prefers-reduced-motion: reduce)").matches;
      settleTimer = setTimeout(
        () => {
          // The rows are restored before move is called, and only if the list is still the one
          // that was dragged. A drop on the starting place isn't announced, but move is still
          // called with the unchanged index.
          if (drag !== ended) return;
          end();
          if (!isEnabled() || movableIds().join() !== ended.ids.join()) return;
          if (ended.target !== ended.ids.indexOf(ended.id)) tellMove(ended.id, ended.target);
          move(ended.id, ended.target);
          focusRow(ended.id);
        },
        isStill ? 0 : SETTLE_MS,
      );
    },
    cancel,
  };
}
export type BoardReorderGestures = ReturnType<typeof createBoardReorderGestures>;
