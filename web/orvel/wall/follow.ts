import { type Accessor, createEffect, on } from "solid-js";
import type { MediaSlot } from "../lists/page-cache";
import type { TilePosition } from "../pictures/masonry";
import type { ListScroll } from "../root/list-scroll";
import type { PictureList } from "./wall";

/** Further pictures are asked for when so many windows of the list are left below. */
const AHEAD_WINDOWS = 2.5;
/** By so many pictures a place is known: some of them may be gone when the person comes back. */
const HELD_TILES = 6;
/** The first ones stand so far below the beginning of the list. */
const PADDING = 16;
/** A picture that begins so little above the window is still the first one in it. */
export const EDGE = 16;

/** How a list is laid out. */
export interface ListLayout {
  slots: Accessor<readonly MediaSlot[]>;
  /** The height of what stands above it. */
  above: Accessor<number>;
  height: Accessor<number>;
  /** Around the window, from above to below. */
  tiles(): readonly Pick<TilePosition, "key" | "y">[];
  /** Where a picture begins, also far from the window. */
  find(id: string): number | undefined;
}

/**
 * Loads a list as far as somebody looks through it, leads them to where they had left it, and keeps the pictures in the
 * window where they are when others come or go above them.
 */
export function followList(
  list: ListScroll,
  { state, load }: Pick<PictureList, "state" | "load">,
  { slots, above, height, tiles, find }: ListLayout,
  { isHidden, onArrive }: { isHidden: Accessor<boolean>; onArrive(): void },
): void {
  list.follow({
    below(offset) {
      const from = offset - above();
      return tiles()
        .filter(({ y }) => y >= from - PADDING - EDGE)
        .slice(0, HELD_TILES)
        .map(({ key, y }) => [key, Math.round(y - from)]);
    },
    find(id) {
      const y = find(id);
      return y === undefined ? undefined : y + above();
    },
    isStuck: () => !!state().error,
  });
  createEffect(on([slots, () => list.size().width, above], list.hold, { defer: true }));

  const isShort = (bottom: number) => !!state().nextCursor && bottom - above() > height();
  createEffect(() => {
    const target = list.target();
    const { pending, error, ready } = state();
    const size = list.size();
    // What has failed stops the way back, which goes on when it is tried again.
    if (pending || error || isHidden() || size.width === 0) return;
    if (!target) {
      if (isShort(list.top() + size.height * (1 + AHEAD_WINDOWS))) void load(true);
    } else if (target.top > 0 && (!ready || isShort(target.top + size.height))) {
      if (ready) void load(true);
    } else {
      list.arrive();
      onArrive();
    }
  });
}
