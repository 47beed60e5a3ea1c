/*
 * Works out which rows of a long list to render and how tall the spacers around them must be.
 * Scrolling, new elements and a changed count all go through update, which folds them into one
 * measurement per animation frame. That measurement sets the view and the row height, from which
 * the range and both spacers are derived.
 */
import { createEffect, createMemo, createSignal, on, onCleanup } from "solid-js";

const START_HEIGHT = 28;
const START_VIEW = { offset: 0, height: 700 };
const OVERSCAN = 20;
const SMALLEST_HEIGHT = 4;

/** Which rows of a long list are in view, and how much room the others take. */
export function createRowWindow(count: () => number) {
  const [rowHeight, setRowHeight] = createSignal(START_HEIGHT);
  const [view, setView] = createSignal(START_VIEW);
  let list: HTMLElement | undefined;
  let lead: HTMLElement | undefined;
  let request = 0;

  const measure = () => {
    if (!list?.isConnected || !lead?.isConnected) return;
    const top = lead.getBoundingClientRect().top;
    setView({ offset: top - list.getBoundingClientRect().top, height: list.clientHeight });
    const first = lead.nextElementSibling;
    const second = first?.nextElementSibling;
    // With a single row rendered, its neighbour is the spacer below, which has no role; their
    // distance must not be taken for a row height.
    if (!first || !second || first.getAttribute("role") !== second.getAttribute("role")) return;
    const distance = second.getBoundingClientRect().top - first.getBoundingClientRect().top;
    if (distance > SMALLEST_HEIGHT && Math.abs(distance - rowHeight()) > 0.5) setRowHeight(distance);
  };
  const update = () => {
    cancelAnimationFrame(request);
    request = requestAnimationFrame(measure);
  };
  onCleanup(() => cancelAnimationFrame(request));
  createEffect(on(count, update));

  const range = createMemo(
    () => {
      const { offset, height } = view();
      const rows = count();
      // The offset turns negative as the list scrolls. At -2800, with rows of 28 and a view of
      // 700, first is 100 - 20 = 80 and last is 125 + 20 = 145.
      const first = Math.min(rows, Math.max(0, Math.floor(-offset / rowHeight()) - OVERSCAN));
      const last = Math.min(rows, Math.max(first, Math.ceil((height - offset) / rowHeight()) + OVERSCAN));
      return { first, last };
    },
    { first: 0, last: 0 },
    { equals: (a, b) => a.first === b.first && a.last === b.last },
  );
  return {
    range,
    /** Pixels above and below the rows that exist. */
    before: () => range().first * rowHeight(),
    after: () => (count() - range().last) * rowHeight(),
    update,
    listRef: (element: HTMLElement) => {
      list = element;
      update();
    },
    /** The element before the first row, as tall as the rows that are missing there. */
    leadRef: (element: HTMLElement) => {
      lead = element;
      update();
    },
  };
}
