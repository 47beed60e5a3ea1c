import { createSignal } from "solid-js";
import type { MediaItem, OrvelClient } from "../client";

const FULL_PAGE = 24;
const MOST = 240;
const KEPT_LISTS = 20;

/** The long lists of pictures that somebody has looked at, for when they come back. */
export function createRelatedCache() {
  const lists = new Map<string, MediaItem[]>();
  return {
    key: (viewerId: string | undefined, mediaId: string) => `${viewerId || "anonymous"}:${mediaId}`,
    get: (key: string) => lists.get(key),
    set(key: string, list: MediaItem[]): void {
      lists.delete(key);
      lists.set(key, list);
      if (lists.size > KEPT_LISTS) lists.delete(lists.keys().next().value!);
    },
  };
}
export type RelatedCache = ReturnType<typeof createRelatedCache>;

/**
 * What is like a picture: a page of it, and once more when the person wants to see further. Until it comes, the pictures
 * among which this one was opened stand there.
 */
export function createRelatedMedia(
  client: Pick<OrvelClient, "related">,
  item: MediaItem,
  among: readonly MediaItem[],
  viewerId: string | undefined,
  cache: RelatedCache,
) {
  const key = cache.key(viewerId, item.id);
  const cached = cache.get(key);
  const others = (list: readonly MediaItem[]) => list.filter(({ id }) => id !== item.id);
  const [items, setItems] = createSignal(cached ?? others(among).slice(0, FULL_PAGE));
  const [pending, setPending] = createSignal(!cached);
  const [error, setError] = createSignal(false);
  const [extending, setExtending] = createSignal(false);
  const abort = new AbortController();
  let isExtended = !!cached;

  return {
    items,
    pending,
    error,
    extending,
    async load(): Promise<void> {
      if (cached) return;
      try {
        const list = await client.related(item.id, abort.signal);
        if (!abort.signal.aborted) setItems(list);
      } catch {
        if (abort.signal.aborted) return;
        setItems([]);
        setError(true);
      }
      setPending(false);
    },
    /** Whether the list has grown. */
    async extend(): Promise<boolean> {
      const { length } = items();
      if (isExtended || pending() || error() || length < FULL_PAGE || length >= MOST) return false;
      isExtended = true;
      setExtending(true);
      try {
        const more = others(await client.related(item.id, abort.signal, MOST));
        if (abort.signal.aborted) return false;
        const all = new Map([...more, ...items()].map((one) => [one.id, one]));
        const ids = new Set([...items(), ...more].map(({ id }) => id));
        const list = [...ids].map((id) => all.get(id)!);
        cache.set(key, list);
        setItems(list);
        return true;
      } catch {
        return false;
      } finally {
        if (!abort.signal.aborted) setExtending(false);
      }
    },
    dispose: () => abort.abort(),
  };
}
