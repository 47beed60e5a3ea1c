import { type Accessor, createSignal, untrack } from "solid-js";
import { TimeoutError } from "../changes/latest";
import { type OrvelClient, statusOf } from "../client";
import type { MediaItem } from "../client/record";
import type { MediaCollection } from "./collection";
import { createEndlessList } from "./endless-list";
import { slotOf } from "./page-cache";

const KEPT_PAGES = 8;

export const FEED_ERRORS: Record<number, string> = {
  401: "Your session has expired. Sign in again to keep browsing.",
  403: "The feed is unavailable right now.",
  404: "The feed is unavailable right now.",
  429: "Too many requests. Wait a little and try again.",
};
function explain(error: unknown): string {
  if (error instanceof TimeoutError) return "The feed took too long to load. Try again.";
  return FEED_ERRORS[statusOf(error)] ?? "Could not load more images. Try again.";
}

/** The wall's endless list: always the same order for a seed. */
export function createGridFeedLoader(
  client: Pick<OrvelClient, "feed">,
  viewerId: Accessor<string | null | undefined>,
  collection: MediaCollection,
  start: { seed: number | null },
) {
  const [seed, setSeed] = createSignal(start.seed);
  const list = createEndlessList({
    viewer: viewerId,
    signedOut: "Sign in to Velk to browse the feed.",
    keptPages: KEPT_PAGES,
    async ask(cursor, signal) {
      const known = untrack(seed);
      const page = await client.feed({ seed: known, cursor }, signal);
      if ((known ?? page.seed) !== page.seed) throw new Error("A page of another order");
      return page;
    },
    take(page) {
      setSeed(page.seed);
      synchronise();
    },
    explain,
    keepsRefused: true,
    onViewer() {
      setSeed(null);
      collection.reset([]);
    },
  });
  /** Whoever asks the collection for a picture gets those that are in memory here. */
  const synchronise = () =>
    collection.retain(untrack(list.slots).flatMap(({ id }): MediaItem | [] => list.item(id) ?? []));

  void list.load();
  return {
    ...list,
    seed,
    /** What the person has added stands first, until the list tells of it by itself. */
    slots: () => {
      const added = collection.localItems();
      if (added.length === 0) return list.slots();
      const ids = new Set(added.map(({ id }) => id));
      return [...added.map(slotOf), ...list.slots().filter(({ id }) => !ids.has(id))];
    },
    item: collection.get,
    ensure(ids: readonly string[]): void {
      list.ensure(ids);
      // Whatever else is kept costs nothing until the next page.
      if (untrack(() => ids.some((id) => !collection.get(id) && list.item(id)))) synchronise();
    },
    /** The wall in another order, as somebody has seen it before. */
    reorder(next: number): void {
      if (next === untrack(seed)) return;
      setSeed(next);
      void list.load();
    },
  };
}
export type GridFeedLoader = ReturnType<typeof createGridFeedLoader>;
