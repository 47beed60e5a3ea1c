import { timelineScrollY } from "@document/clips";
import type { EditorWorld } from "@document/world/core";
import { clamp } from "@ground/basics";
import { createSignal } from "solid-js";

export interface LayerListElements {
  /** Holds all rows and is moved up by the scroll. */
  list: HTMLElement;
  viewport: HTMLElement;
}

/** The layer list beside the tracks: it scrolls with them, and sideways its names move. */
export function createLayerListView(world: EditorWorld) {
  const [rowsInView, setRowsInView] = createSignal(
    { top: 0, bottom: 0 },
    { equals: (a, b) => a.top === b.top && a.bottom === b.bottom },
  );
  let elements: LayerListElements | null = null;
  /** Of what is in view. Read once for each size: asking the page makes it lay itself out. */
  let height = 0;
  let labelOffset = 0;

  /** By how much the longest name in view is cut off. */
  function longestOverflow(list: HTMLElement): number {
    // Names that were moved already reach less far.
    list.style.setProperty("--layer-x", "0px");
    const labels = [...list.querySelectorAll<HTMLElement>("[data-layer-label]")];
    return Math.max(0, ...labels.map((label) => label.scrollWidth - label.clientWidth));
  }

  /** Moves the rows to where the tracks are. */
  function place(): void {
    if (!elements) return;
    const { list } = elements;
    const top = timelineScrollY(world);
    if (labelOffset) labelOffset = clamp(labelOffset, 0, longestOverflow(list));
    list.style.transform = `translateY(${-top}px)`;
    list.style.setProperty("--layer-x", `${-labelOffset}px`);
    setRowsInView({ top, bottom: top + height });
  }

  return {
    place,
    get height() {
      return height;
    },
    get isThere() {
      return elements !== null;
    },
    /** The stretch that is in view, in pixels. Reactive. */
    rowsInView,
    /** By its next placing, at most as far as the longest name reaches. */
    moveLabels(by: number): void {
      labelOffset += by;
    },
    /** The height in the list at a place in the window. */
    clientToRow: (clientY: number): number =>
      clientY - (elements?.viewport.getBoundingClientRect().top ?? 0) + timelineScrollY(world),
    /** Tells of another size, and by how much the browser has scrolled the list by itself. */
    attach(found: LayerListElements, onResize: () => void, onScroll: (by: number) => void): () => void {
      elements = found;
      const { list, viewport } = found;
      height = viewport.clientHeight;
      const sizes = new ResizeObserver(() => {
        height = viewport.clientHeight;
        onResize();
        place();
      });
      sizes.observe(viewport);
      sizes.observe(list);
      const scrolled = () => {
        const { scrollTop } = viewport;
        viewport.scrollTo(0, 0);
        if (scrollTop) onScroll(scrollTop);
      };
      viewport.addEventListener("scroll", scrolled);
      return () => {
        sizes.disconnect();
        viewport.removeEventListener("scroll", scrolled);
        elements = null;
        height = 0;
      };
    },
  };
}
