import { useNearViewport } from "@ui/controls/near-view";
import { createEffect, createSignal, onCleanup } from "solid-js";

/** What fills a window at first, and what comes at a time after it. */
export const TILES_AT_ONCE = 24;
/** So many come by themselves, so that people can scroll at will; any others once somebody comes near the end. */
const AHEAD = 1000;

/** How many of all tiles stand in a list yet: they come in parts, between which the page answers. */
export function createGrowingLimit(count: () => number) {
  const [limit, setLimit] = createSignal(TILES_AT_ONCE);
  const { ref: endRef, isNear } = useNearViewport("1000px");
  createEffect(() => {
    if (limit() >= count() || (limit() >= AHEAD && !isNear())) return;
    const turn = requestIdleCallback(() => setLimit((before) => before + TILES_AT_ONCE), { timeout: 250 });
    onCleanup(() => cancelIdleCallback(turn));
  });
  /** `endRef` is for an element behind the last tile. */
  return { limit, setLimit, endRef };
}
