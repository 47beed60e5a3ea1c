/*
 * Fetches related items and shares the work between callers. A call without a limit looks first
 * among finished lists, then among running requests, and only then begins one; waiting callers are
 * counted, and the request is aborted when the last one leaves. Calls with a limit go straight to
 * the service. Lists belong to the viewer of the moment, and a call that finds another viewer
 * empties both maps.
 */
import { listRelated } from "@contracts/orvel-media";
import type { MediaItem } from "./record";
import { ORVEL_PAGE_SIZES, type OrvelClientOptions, type Requests } from "./requests";
import { abortError } from "./session-fetch";

const ORVEL_RELATED_CACHE_SIZE = 60;

interface Shared {
  list: Promise<MediaItem[]>;
  abort: AbortController;
  waiting: number;
}

/** Lists of what is like a picture. The first page is kept, and asked for once however many want it. */
export function createRelated({ requestTyped: send }: Requests, { identity }: OrvelClientOptions) {
  const kept = new Map<string, MediaItem[]>();
  const running = new Map<string, Shared>();
  let viewer = identity?.();

  const ask = async (id: string, limit: number, signal: AbortSignal): Promise<MediaItem[]> =>
    (await send(listRelated, { path: { id }, query: { limit }, signal })).items;

  function begin(id: string): Shared {
    const abort = new AbortController();
    const owner = viewer;
    const work = async () => {
      const list = await ask(id, ORVEL_PAGE_SIZES.related, abort.signal);
      // The viewer may have changed while the answer was on its way; the list still goes to those
      // who wait, but isn't kept.
      if (identity?.() === owner) {
        kept.set(id, list);
        // A Map keeps insertion order, so the sixty-first list pushes out the one stored first,
        // however often that was read.
        if (kept.size > ORVEL_RELATED_CACHE_SIZE) kept.delete(kept.keys().next().value!);
      }
      return list;
    };
    const shared: Shared = { list: work(), abort, waiting: 0 };
    // Compares before deleting, since a newer request may already stand under the same id.
    const forget = () => running.get(id) === shared && running.delete(id);
    shared.list.then(forget, forget);
    running.set(id, shared);
    return shared;
  }

  return async (id: string, signal: AbortSignal, limit?: number): Promise<MediaItem[]> => {
    if (limit !== undefined) return ask(id, limit, signal);
    const now = identity?.();
    if (now !== viewer) {
      viewer = now;
      kept.clear();
      running.clear();
    }
    const known = kept.get(id);
    if (known) return known;
    if (signal.aborted) throw abortError(signal);
    const present = running.get(id);
    // An aborted request stays in the map until its promise settles, and joining it would only
    // bring a failure.
    const shared = present && !present.abort.signal.aborted ? present : begin(id);
    shared.waiting++;
    return new Promise((done, failed) => {
      const leave = () => {
        failed(abortError(signal));
        if (--shared.waiting === 0) shared.abort.abort();
      };
      signal.addEventListener("abort", leave, { once: true });
      shared.list.then(done, failed).finally(() => signal.removeEventListener("abort", leave));
    });
  };
}
