import {
  type Accessor,
  batch,
  createEffect,
  createMemo,
  createSignal,
  on,
  onCleanup,
  untrack,
} from "solid-js";
import { FeedUnavailableError, type OrvelClient } from "../client";
import type { MediaItem } from "../client/record";
import type { MediaCollection } from "./collection";
import { createPageCache, type MediaSlot, PageChangedError, slotOf } from "./page-cache";
import { validateSearchItems } from "./validate";

const PAGE = 80;
const KEPT_ITEMS = 640;
const TIMEOUT_MS = 12_000;
const LONGEST_CURSOR = 2048;

export interface GridFeedState {
  pending: boolean;
  error: string;
  nextCursor: string | null;
  seed: number | null;
  loaded: number;
  ready: boolean;
}
export interface GridFeedStart {
  items: readonly MediaItem[];
  /** Without it the list stays as it is. */
  start?: { nextCursor: string | null; seed: number | null };
}

export const FEED_ERRORS: Record<number, string> = {
  401: "Your session has expired. Sign in again to keep browsing.",
  403: "The feed is unavailable right now.",
  404: "The feed is unavailable right now.",
  429: "Too many requests. Wait a little and try again.",
};
const textOf = (error: unknown) =>
  (error instanceof FeedUnavailableError && FEED_ERRORS[error.status]) ||
  "Could not load more images. Try again.";

const isSeed = (value: unknown): value is number =>
  typeof value === "number" && value >= 0 && value < 1 && Number.isFinite(value);

/** The wall's endless list: always the same order for a seed, and few pages in memory. */
export function createGridFeedLoader(
  client: Pick<OrvelClient, "feed">,
  viewerId: Accessor<string | null | undefined>,
  collection: MediaCollection,
  { items, start }: GridFeedStart,
  onAdded?: (items: MediaItem[]) => void,
) {
  const cache = createPageCache(KEPT_ITEMS / PAGE);
  const isEnabled = start !== undefined;
  const initial = (): GridFeedState => ({
    pending: false,
    error: "",
    nextCursor: start?.nextCursor ?? null,
    seed: start?.seed ?? null,
    loaded: items.length,
    ready: items.length > 0 || !isEnabled,
  });
  const empty: GridFeedState = {
    pending: false,
    error: "",
    nextCursor: null,
    seed: null,
    loaded: 0,
    ready: false,
  };
  const [state, setState] = createSignal(initial());
  const patch = (fields: Partial<GridFeedState>) => setState((before) => ({ ...before, ...fields }));

  const places = new Map<string, number>();
  const seen = new Set<string>();
  let wanted: readonly string[] = [];
  let refetching: number | null = null;
  let abort = new AbortController();
  /** Changes whenever late answers must no longer count. */
  let generation = 0;

  /** What the person has added stands first, until the list tells of it by itself. */
  const slots = createMemo((): readonly MediaSlot[] => {
    const added = collection.localItems();
    if (added.length === 0) return cache.slots();
    const ids = new Set(added.map(({ id }) => id));
    return [...added.map(slotOf), ...cache.slots().filter(({ id }) => !ids.has(id))];
  });

  function forget(): void {
    cache.clear();
    places.clear();
    seen.clear();
    wanted = [];
    refetching = null;
  }
  const note = (list: readonly MediaItem[]) => {
    for (const { id } of list) if (!places.has(id)) places.set(id, places.size);
  };
  function synchronise(): void {
    const known = new Map(cache.items().map((item) => [item.id, item]));
    for (const id of wanted) {
      const item = cache.get(id);
      if (item) known.set(id, item);
    }
    const inOrder = [...known.values()].sort((a, b) => places.get(a.id)! - places.get(b.id)!);
    collection.retain(inOrder);
  }

  function take(answer: Awaited<ReturnType<typeof client.feed>>, cursor: string | null, page: number | null) {
    const { seed, hasMore, nextCursor } = answer;
    const next = nextCursor ?? null;
    const known = state().seed;
    const isRight =
      isSeed(seed) &&
      (known === null || known === seed) &&
      typeof hasMore === "boolean" &&
      (next === null || (typeof next === "string" && next !== "" && next.length <= LONGEST_CURSOR)) &&
      hasMore === (next !== null) &&
      (page !== null || next === null || !seen.has(next as string));
    if (!isRight) throw new Error("Invalid feed page");
    const list = validateSearchItems(answer.items, PAGE);
    const isNew = ({ id }: MediaItem) => !cache.has(id) && !collection.isDeleted(id);
    const added = page === null ? list.filter(isNew) : [];
    batch(() => {
      cache.put(list, cursor, next as string | null, page ?? undefined);
      note(list);
      synchronise();
      if (page === null && next) seen.add(next as string);
      refetching = null;
      const before = state();
      setState({
        pending: false,
        error: "",
        nextCursor: page === null ? (next as string | null) : before.nextCursor,
        seed,
        loaded: before.loaded + added.length,
        ready: true,
      });
      if (added.length > 0) onAdded?.(added.map((item) => collection.get(item.id) ?? item));
    });
  }

  async function load(further: boolean, page: number | null = further ? refetching : null): Promise<void> {
    const { pending, nextCursor, seed } = untrack(state);
    if (!isEnabled || pending || (further && page === null && !nextCursor)) return;
    if (!untrack(viewerId)) return void patch({ error: "Sign in to Velk to browse the feed." });
    abort.abort();
    abort = new AbortController();
    const { signal } = abort;
    const own = ++generation;
    const isCurrent = () => own === generation;
    refetching = page;
    patch({ pending: true, error: "" });
    const timer = setTimeout(() => {
      if (!isCurrent()) return;
      generation++;
      abort.abort();
      patch({ pending: false, error: "The feed took too long to load. Try again." });
    }, TIMEOUT_MS);
    const cursor = page !== null ? cache.cursor(page) : further ? nextCursor : null;
    try {
      const answer = await client.feed({ seed, cursor, limit: PAGE }, signal);
      if (isCurrent()) untrack(() => take(answer, cursor, page));
    } catch (error) {
      if (!isCurrent()) return;
      if (error instanceof PageChangedError) {
        batch(() => {
          forget();
          collection.retain([]);
          setState({ ...empty, error: "The feed changed. Reload it to continue." });
        });
      } else patch({ pending: false, error: textOf(error) });
    } finally {
      clearTimeout(timer);
    }
  }

  if (isEnabled && items.length > 0) {
    if (start.nextCursor) seen.add(start.nextCursor);
    cache.put(items, null, start.nextCursor);
    note(items);
    untrack(synchronise);
  } else if (isEnabled) void load(false);
  createEffect(
    on(
      viewerId,
      () => {
        if (!isEnabled) return;
        generation++;
        abort.abort();
        batch(() => {
          forget();
          collection.reset([]);
          setState(empty);
        });
        void load(false);
      },
      { defer: true },
    ),
  );
  onCleanup(() => {
    generation++;
    abort.abort();
  });

  return {
    enabled: () => isEnabled,
    state,
    slots,
    /** Told what the wall shows, so that it stays or comes back. */
    ensure(ids: readonly string[]): void {
      if (!isEnabled) return;
      untrack(() => {
        const missing = cache.missing(ids);
        wanted = ids;
        // Whatever else is kept costs nothing until the next page.
        if (ids.some((id) => !collection.get(id) && cache.get(id))) synchronise();
        const { pending, error } = state();
        if (missing !== null && !pending && !error) void load(true, missing);
      });
    },
    load,
    retry(): void {
      untrack(() => {
        const page = cache.missing(wanted) ?? refetching;
        if (page !== null) void load(true, page);
        else void load(cache.slots().length > 0);
      });
    },
  };
}
export type GridFeedLoader = ReturnType<typeof createGridFeedLoader>;
