/*
 * Fetches pages of pictures and lays them out in a growing grid, while signals tell readers how
 * far it has come. ensure starts a load when few unseen columns are left; the end of a load calls
 * onChange, from which the owner can call ensure again. Everything that belongs to one run sits in
 * one object, and reset swaps it, so late answers to the old run are recognised and dropped.
 */
import { limitSignal } from "@ground/basics";
import { batch, createSignal } from "solid-js";
import type { OrvelClient } from "../client";
import { REQUEST_LIMIT_MS } from "./similar";
import {
  appendWrappedGridSegments,
  countUnseenSlices,
  createWrappedGridLayout,
  WRAPPED_GRID_METRICS,
} from "./wrapped-grid";

/** Enough for a screen without any copy. */
const PAGE = 2 * WRAPPED_GRID_METRICS.initialAssetTarget;
/** Further pictures are asked for when fewer columns than one page has are left to be seen. */
const LOW_WATER_SLICES = 2 * WRAPPED_GRID_METRICS.columns;
const [FIRST_RETRY_MS, LAST_RETRY_MS] = [1000, 30_000];

/** The plane's own pictures, which come while somebody looks around. */
export function createSpaceFeed(
  client: Pick<OrvelClient, "feed">,
  identity: () => string | undefined,
  onChange: () => void,
) {
  const [count, setCount] = createSignal(0);
  const [loading, setLoading] = createSignal(false);
  const [failed, setFailed] = createSignal(false);
  const [hasMore, setHasMore] = createSignal(true);
  const fresh = () => ({
    layout: createWrappedGridLayout([], "feed", 0),
    seed: null as number | null,
    cursor: null as string | null,
    seen: new Set<string>(),
    failures: 0,
    abort: new AbortController(),
  });
  let feed = fresh();
  let retryTimer: ReturnType<typeof setTimeout> | undefined;

  function take(answer: Awaited<ReturnType<typeof client.feed>>): void {
    // Set.add returns the set, which is truthy, so the filter also notes each new id and drops one
    // that comes twice in the same answer.
    const added = answer.items.filter(({ id }) => !feed.seen.has(id) && feed.seen.add(id));
    feed.seed ??= answer.seed;
    if (feed.layout.segments.length > 0) appendWrappedGridSegments(feed.layout, added);
    else feed.layout = createWrappedGridLayout(added, "feed", feed.seed ?? 0);
    feed.cursor = answer.nextCursor;
    feed.failures = 0;
    batch(() => {
      setCount(feed.seen.size);
      // A service that repeats itself would be asked for ever.
      setHasMore(answer.nextCursor !== null && added.length > 0);
      setFailed(false);
    });
  }

  async function load(): Promise<void> {
    const own = feed;
    const { seed, cursor } = own;
    clearTimeout(retryTimer);
    retryTimer = undefined;
    setLoading(true);
    try {
      const signal = limitSignal(own.abort.signal, REQUEST_LIMIT_MS);
      const answer = await client.feed({ seed, cursor, limit: PAGE }, signal);
      if (own === feed) take(answer);
    } catch {
      if (own !== feed) return;
      // Waits 1, 2, 4, 8 and 16 seconds, then 30 from the sixth failure on, since 32 is over the
      // limit.
      const delayMs = Math.min(LAST_RETRY_MS, FIRST_RETRY_MS * 2 ** own.failures++);
      retryTimer = setTimeout(() => {
        // ensure does nothing while a timer is noted, so it has to be forgotten before onChange.
        retryTimer = undefined;
        onChange();
      }, delayMs);
      setFailed(true);
    } finally {
      // After a reset the loading signal belongs to the new run. It must be false before onChange,
      // or ensure would refuse.
      if (own === feed) {
        setLoading(false);
        onChange();
      }
    }
  }

  return {
    count,
    loading,
    failed,
    hasMore,
    seed: () => feed.seed ?? 0,
    layout: () => feed.layout,
    /** To be told whenever the plane is looked at: asks for more in time. */
    ensure(): void {
      if (loading() || retryTimer !== undefined || !hasMore() || !identity()) return;
      if (countUnseenSlices(feed.layout) < LOW_WATER_SLICES) void load();
    },
    retry(): void {
      setFailed(false);
      if (!loading()) void load();
    },
    /** While nobody looks, nothing is tried again. */
    rest(): void {
      clearTimeout(retryTimer);
      retryTimer = undefined;
    },
    reset(): void {
      // The old load may fail through this, but its run is no longer the current one by then, so
      // it neither sets a timer nor touches the signals.
      feed.abort.abort();
      clearTimeout(retryTimer);
      retryTimer = undefined;
      feed = fresh();
      batch(() => {
        setCount(0);
        setLoading(false);
        setFailed(false);
        setHasMore(true);
      });
    },
  };
}
