import { createMemo, createSignal, For, type JSX, onCleanup } from "solid-js";

/** So far beyond what is seen things are on the page already. */
const MARGIN = 900;
/** Smaller moves change nothing. */
const STEP = 150;

/** What is seen of a place that scrolls. */
export function createView() {
  const [top, setTop] = createSignal(0);
  const [size, setSize] = createSignal({ width: 0, height: 0 });
  let scroller: HTMLElement | undefined;
  const update = () => setTop(Math.round(scroller!.scrollTop / STEP) * STEP);
  const observer = new ResizeObserver(() =>
    setSize({ width: scroller!.clientWidth, height: scroller!.clientHeight }),
  );
  onCleanup(() => observer.disconnect());
  return {
    ref(element: HTMLElement) {
      scroller = element;
      element.addEventListener("scroll", update, { passive: true });
      observer.observe(element);
    },
    width: () => size().width,
    height: () => size().height,
    scroller: () => scroller,
    from: () => top() - MARGIN,
    to: () => top() + size().height + MARGIN,
  };
}

export type View = ReturnType<typeof createView>;

/** The first index whose end lies behind a place. */
function findEnd(ends: readonly number[], place: number): number {
  let [low, high] = [0, ends.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (ends[middle]! > place) high = middle;
    else low = middle + 1;
  }
  return low;
}

/** Things of known heights, one below the other. Only those that are near what is seen are on the page. */
export function WindowedStack<T extends object>(props: {
  items: readonly T[];
  heightOf: (item: T) => number;
  gap: number;
  view: View;
  children: (item: T) => JSX.Element;
}) {
  const ends = createMemo(() => {
    let end = 0;
    return props.items.map((item) => (end += props.heightOf(item) + props.gap));
  });
  const first = createMemo(() => findEnd(ends(), props.view.from()));
  const last = createMemo(() => findEnd(ends(), props.view.to()) + 1);
  const shown = createMemo(() => props.items.slice(first(), last()));
  return (
    <div class="shrink-0" style={{ height: `${ends().at(-1) ?? 0}px` }}>
      <div
        class="flex flex-col"
        style={{ gap: `${props.gap}px`, "padding-top": `${first() > 0 ? ends()[first() - 1] : 0}px` }}
      >
        <For each={shown()}>{props.children}</For>
      </div>
    </div>
  );
}
