import { batch, createSignal, onCleanup } from "solid-js";
import { createScrollMotion } from "../pictures/prewarm";
import { watchSize } from "../pictures/size";
import { useOrvel } from "./context";

/** Where a list stands. By its pictures that is found again also where those above them have changed. */
export interface ListPlace {
  top: number;
  /** The first ones in the window, and how far below its upper edge they begin. */
  tiles?: readonly (readonly [id: string, below: number])[] | undefined;
}
export const START: ListPlace = { top: 0 };

/** Whoever lays out the pictures of a list. */
export interface TileFinder {
  /** The first ones that begin below an offset. */
  below(offset: number): ListPlace["tiles"];
  /** Where a picture begins. */
  find(id: string): number | undefined;
  /** Whether the rest of the list can't be had just now. */
  isStuck(): boolean;
}

/** The one element in which a list of Orvel scrolls. */
export function createListScroll(isHidden: () => boolean, onScroll: () => void) {
  const [top, setTop] = createSignal(0);
  const [size, setSize] = createSignal({ width: 0, height: 0 });
  const [above, setAbove] = createSignal(0);
  /** Where the list is to be once it is long enough. */
  const [target, setTarget] = createSignal<ListPlace | null>(null);
  const { motion, sample, stop } = createScrollMotion();
  /** Where the person has left it. */
  let left = START;
  let finder: TileFinder | null = null;
  let element!: HTMLElement;
  let frame = 0;

  const note = (offset: number) => {
    setTop(offset);
    left = offset > 0 ? { top: offset, tiles: finder?.below(offset) } : START;
  };
  const read = () => {
    frame = 0;
    // One that has just been taken from the page still hears that it was.
    if (isHidden() || !element.isConnected) return;
    // Read once: after the first change it would have the whole wall laid out anew.
    const offset = element.scrollTop;
    batch(() => {
      // Whoever scrolls on among what is there has given up to come back.
      if (offset > 0 && finder?.isStuck()) setTarget(null);
      sample(offset, size().height);
      note(offset);
    });
    onScroll();
  };
  onCleanup(() => {
    cancelAnimationFrame(frame);
    stop();
  });
  const offsetOf = ({ top, tiles = [] }: ListPlace): number => {
    for (const [id, below] of tiles) {
      const now = finder?.find(id);
      if (now !== undefined) return Math.max(0, now - below);
    }
    return top;
  };
  const go = (offset: number) => {
    element.scrollTop = offset;
    return element.scrollTop;
  };

  return {
    top,
    size,
    target,
    motion,
    ref(list: HTMLElement): void {
      element = list;
      watchSize(list, () => {
        const { clientWidth: width, clientHeight: height } = list;
        // A hidden list keeps its layout.
        if (width > 0)
          setSize((now) => (now.width === width && now.height === height ? now : { width, height }));
      });
      list.addEventListener("scroll", () => (frame ||= requestAnimationFrame(read)), { passive: true });
    },
    /** The height of what stands above the pictures. */
    above,
    head: (element: HTMLElement) => watchSize(element, () => setAbove(element.offsetHeight)),
    /** Takes the offset as it is now, before something covers the list. */
    settle(): void {
      cancelAnimationFrame(frame);
      frame = 0;
      if (!isHidden() && !target()) note(element.scrollTop);
    },
    /** Where the list stands, or will stand as soon as it can. */
    place: (): ListPlace => target() ?? left,
    restore: (place: ListPlace) => void setTarget(place),
    /** Goes to the target. */
    arrive(): void {
      const place = target();
      if (!place) return;
      note(go(offsetOf(place)));
      setTarget(null);
      onScroll();
    },
    /** Keeps the pictures in the window where they are, after the layout has changed. */
    hold(): void {
      if (isHidden() || target() || left.top === 0) return;
      const offset = offsetOf(left);
      // Places are known in whole pixels: less than one is no way to go.
      if (Math.abs(offset - element.scrollTop) >= 1) setTop(go(offset));
    },
    /** For whoever lays out the pictures, as long as they are shown. */
    follow(next: TileFinder): void {
      finder = next;
      onCleanup(() => {
        if (finder === next) finder = null;
      });
    },
    /** Gives the keyboard back to a picture that was left. */
    focusTile(id: string | null): void {
      if (!id) return;
      const name = CSS.escape(id);
      const tile = `:is([data-media-id="${name}"], [data-feed-target="${name}"]) [data-media-link]`;
      requestAnimationFrame(() => element.querySelector<HTMLElement>(tile)?.focus({ preventScroll: true }));
    },
  };
}
export type ListScroll = ReturnType<typeof createListScroll>;

/** The same for a view that scrolls by itself. It stands where the person had left this entry of the history. */
export function createViewScroll(): ListScroll {
  const root = useOrvel();
  const list: ListScroll = createListScroll(
    () => false,
    () => tell(),
  );
  const tell = root.scrollIn(list);
  list.restore(root.place.kept("page"));
  return list;
}
