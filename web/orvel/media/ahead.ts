import { createEffect, onCleanup } from "solid-js";
import type { MediaItem } from "../client/record";
import { connectionOf } from "./sources";

/** Whoever scrolls on needs the line for what they see then. */
const QUIET_MS = 500;
const LOOK_AGAIN_MS = 250;
const LONGEST_WAIT_MS = 4000;
const LISTS = 16;
const LISTS_ON_SLOW_LINE = 3;

/** The tiles of this screen and of the next one, from the top on, and whether all on this one show their pictures. */
function tilesNow(): { ids: string[]; isAllSeen: boolean } {
  let isAllSeen = true;
  const tiles = [...document.querySelectorAll<HTMLElement>(".media-tile")].flatMap((tile) => {
    const { top, bottom, width } = tile.getBoundingClientRect();
    if (width === 0 || bottom < 0 || top > 2 * innerHeight) return [];
    if (top < innerHeight && tile.querySelector("[data-loaded=false][data-failed=false]")) isAllSeen = false;
    return { id: tile.dataset.mediaId!, top };
  });
  return { ids: tiles.sort((a, b) => a.top - b.top).map(({ id }) => id), isAllSeen };
}

/** Loads what the person may open next, once they rest and see all pictures. */
export function loadAhead({
  items,
  itemOf,
  pictures,
  related,
}: {
  /** Changes whenever there is something new to see. */
  items(): unknown;
  itemOf(id: string): MediaItem | undefined;
  pictures(items: readonly MediaItem[]): void;
  related(ids: readonly string[]): void;
}): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isLoading = false;
  function look(waitedMs: number): void {
    const { saveData, effectiveType = "" } = connectionOf() ?? {};
    if (saveData || document.hidden) return;
    const { ids, isAllSeen } = tilesNow();
    if (!isAllSeen && waitedMs < LONGEST_WAIT_MS) {
      timer = setTimeout(look, LOOK_AGAIN_MS, waitedMs + LOOK_AGAIN_MS);
      return;
    }
    isLoading = true;
    const isSlow = /^(slow-2g|2g|3g)$/.test(effectiveType);
    if (!isSlow) pictures(ids.flatMap((id) => itemOf(id) ?? []));
    related(ids.slice(0, isSlow ? LISTS_ON_SLOW_LINE : LISTS));
  }
  const restart = () => {
    clearTimeout(timer);
    if (isLoading) {
      isLoading = false;
      pictures([]);
      related([]);
    }
    timer = setTimeout(look, QUIET_MS, 0);
  };
  createEffect(() => {
    items();
    restart();
  });
  document.addEventListener("scroll", restart, { capture: true, passive: true });
  onCleanup(() => {
    clearTimeout(timer);
    document.removeEventListener("scroll", restart, { capture: true });
  });
}
