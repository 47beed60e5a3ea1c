import { allowsPrefetch, connectionOf } from "@ground/page/connection";
import { createEffect, onCleanup } from "solid-js";
import type { MediaItem, OrvelClient } from "../client";
import type { MediaGeometry } from "../pictures/geometry";
import { createImagePrewarmer, createPrefetchQueue } from "../pictures/prewarm";

/** Whoever scrolls on needs the line for what they see then. */
const QUIET_MS = 500;
const LOOK_AGAIN_MS = 250;
const LONGEST_WAIT_MS = 4000;
const LISTS = 16;
const LISTS_ON_SLOW_LINE = 3;
/** Of the pictures around an open one, so many also with what is like them. */
const LISTS_AROUND = 6;
/** Whoever looks through the wall passes over many pictures. */
const POINTED_MS = 120;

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
function loadAhead({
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
    if (connectionOf()?.saveData || document.hidden) return;
    const { ids, isAllSeen } = tilesNow();
    if (!isAllSeen && waitedMs < LONGEST_WAIT_MS) {
      timer = setTimeout(look, LOOK_AGAIN_MS, waitedMs + LOOK_AGAIN_MS);
      return;
    }
    isLoading = true;
    const isSlow = !allowsPrefetch();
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

/** Gets pictures ready before somebody opens them, with what is like them. */
export function createMediaAhead(
  client: Pick<OrvelClient, "related">,
  geometry: MediaGeometry,
  itemOf: (id: string) => MediaItem | undefined,
  /** Changes whenever there is something new to see. */
  items: () => unknown,
) {
  const prewarmer = createImagePrewarmer();
  const related = createPrefetchQueue((id, signal) => client.related(id, signal));
  let pointing: ReturnType<typeof setTimeout> | undefined;
  onCleanup(() => {
    clearTimeout(pointing);
    prewarmer.clear();
    related.clear();
  });
  const warm = (item: MediaItem) => prewarmer.now(geometry.detailSource(item));
  const pictures = (items: readonly MediaItem[]) =>
    prewarmer.ahead(items.map((item) => geometry.detailSource(item)));
  loadAhead({ items, itemOf, pictures, related: related.ahead });
  return {
    warm,
    /** Once somebody points at a picture for a moment. */
    warmSoon(item: MediaItem): void {
      clearTimeout(pointing);
      pointing = setTimeout(warm, POINTED_MS, item);
    },
    /** What is around an open picture, the next ones first. */
    warmAll(items: readonly MediaItem[]): void {
      pictures(items);
      related.ahead(items.slice(0, LISTS_AROUND).map(({ id }) => id));
    },
  };
}
