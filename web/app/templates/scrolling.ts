/*
 * Measures and moves the scrolling area around the template gallery. One part finds the collection
 * that stands under the sticky toolbar, a second scrolls to a chosen one, and a third tells when
 * the movement has ended; the first two share one reckoning of toolbar height plus gap, so they
 * agree on where a shelf stands. The last part resizes tiles and animates them from their old
 * places. Everything is measured from the page at the time of the call, and no state is kept
 * between calls.
 */
import { findScrollParent } from "@ui/controls/near-view";

/** Between the toolbar, which stays at the top, and the shelf that was gone to. */
const GAP = 16;
/**
 * So long without a scroll event counts as rest.
 */
const SETTLED_MS = 150;
const LONGEST_SCROLL_MS = 1500;
const GLIDE_MS = 250;

/**
 * Asked anew at each call, so a change of the system setting counts at once.
 */
export const prefersStillness = (): boolean => matchMedia("(prefers-reduced-motion: reduce)").matches;

const namedShelvesIn = (section: Element) => [...section.querySelectorAll<HTMLElement>("[data-collection]")];

/** The collection that the person looks at: the last whose shelf has come up to the toolbar. */
export function activeCollectionAt(section: Element, toolbar: Element): string | null {
  const scroller = findScrollParent(section);
  const shelves = namedShelvesIn(section);
  if (!scroller || !shelves.length) return null;
  // With the scroller at 0 and a toolbar of 60 the line is at 77. scrollToCollection brings a
  // shelf to 76, and the pixel more lets it count as reached despite fractions.
  const line = scroller.getBoundingClientRect().top + toolbar.clientHeight + GAP + 1;
  const below = shelves.findIndex((shelf) => shelf.getBoundingClientRect().top > line);
  // None below the line means the last one is active. If even the first is below it, the index is
  // -1, which gives undefined and in the end null.
  const active = below < 0 ? shelves.at(-1) : shelves[below - 1];
  // A short last shelf can't get up to the line, so the end of the page counts for it, with 2
  // pixels for rounding.
  const isAtEnd = scroller.scrollTop + scroller.clientHeight >= scroller.scrollHeight - 2;
  return (active && isAtEnd ? shelves.at(-1) : active)?.dataset.collection ?? null;
}

export function scrollToCollection(section: Element, toolbar: Element, collection: string): void {
  const scroller = findScrollParent(section);
  const shelf = namedShelvesIn(section).find(({ dataset }) => dataset.collection === collection);
  if (!scroller || !shelf) return;
  const offset = shelf.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
  // Scrolled to 300, with the shelf 500 below the scroller's top and a toolbar of 60, it goes to
  // 300 + 500 - 60 - 16 = 724.
  const top = Math.max(0, scroller.scrollTop + offset - toolbar.clientHeight - GAP);
  scroller.scrollTo({ top, behavior: prefersStillness() ? "instant" : "smooth" });
}

/** Calls once the page around a section rests. Returns what ends the waiting at once, with the call. */
export function whenScrollSettles(section: Element, settled: () => void): () => void {
  const scroller = findScrollParent(section);
  // It is both the mark that the waiting is over and, given as the listeners' options for its
  // signal, what removes them.
  const listening = new AbortController();
  let quiet: ReturnType<typeof setTimeout>;
  const finish = () => {
    if (listening.signal.aborted) return;
    listening.abort();
    clearTimeout(quiet);
    clearTimeout(longest);
    settled();
  };
  const wait = () => {
    clearTimeout(quiet);
    quiet = setTimeout(finish, SETTLED_MS);
  };
  // This has to stand before the first call of finish, which clears it. It also ends a scroll that
  // never comes to rest.
  const longest = setTimeout(finish, LONGEST_SCROLL_MS);
  if (!scroller) finish();
  else {
    scroller.addEventListener("scroll", wait, listening);
    scroller.addEventListener("scrollend", finish, listening);
    // Starts the quiet time at once, since a scroll to where the page already is sends no event.
    wait();
  }
  return finish;
}

/** Changes the size of tiles: they glide to their new places, and what the person looks at stays where it is. */
export function glideTemplateTiles(section: HTMLElement, change: () => void): void {
  const scroller = findScrollParent(section);
  if (!scroller || prefersStillness()) {
    change();
    return;
  }
  const view = scroller.getBoundingClientRect();
  const tiles = [...section.querySelectorAll<HTMLElement>("[data-template]")];
  const isSeen = ({ top, bottom }: DOMRect) => bottom > view.top && top < view.bottom;
  const before = new Map(
    tiles.map((tile) => [tile, tile.getBoundingClientRect()] as const).filter(([, place]) => isSeen(place)),
  );
  // The topmost visible tile is what is held in place.
  const [anchor] = [...before].sort(([, a], [, b]) => a.top - b.top);
  change();
  // If the anchor went from 200 to 320, the page scrolls 120 further. For this, change must have
  // updated the page by the time it returns.
  if (anchor) scroller.scrollTop += anchor[0].getBoundingClientRect().top - anchor[1].top;
  const moved = [...before].flatMap(([tile, old]) => {
    const now = tile.getBoundingClientRect();
    if (!isSeen(now) || !now.width) return [];
    // A tile that was 300 wide and is now 240 starts at scale 1.25, moved back to its old corner;
    // hence the origin "0 0" below.
    const [x, y, scale] = [old.left - now.left, old.top - now.top, old.width / now.width];
    if (Math.abs(x) < 0.5 && Math.abs(y) < 0.5 && Math.abs(scale - 1) < 0.005) return [];
    return [{ tile, transform: `translate(${x}px, ${y}px) scale(${scale})` }];
  });
  for (const { tile, transform } of moved) {
    tile.animate(
      [
        { transform, transformOrigin: "0 0" },
        { transform: "none", transformOrigin: "0 0" },
      ],
      {
        duration: GLIDE_MS,
        easing: "cubic-bezier(0.2, 0.8, 0.2, 1)",
      },
    );
  }
}
