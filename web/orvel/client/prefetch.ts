/*
 * Sends a few requests ahead of need and keeps each pending answer under its key until someone
 * asks for the same thing. Starting a key replaces what it held, and taking it removes it. An
 * answer is handed over only if the address, the person and the viewer header of the response
 * agree; otherwise the taker gets null and has to ask for itself. What nobody takes is aborted
 * after twenty seconds.
 */
import { ORVEL_VIEWER_HEADER } from "@contracts/orvel";
import { readFeed, readOnboarding, readWall } from "@contracts/orvel-feed";
import { addressOf } from "@service/session/request";
import { NO_STORE_JSON, ORVEL_PAGE_SIZES } from "./requests";
import { abortError, type Fetch } from "./session-fetch";

const ORVEL_PREFETCH_TTL_MS = 20_000;
/** How the wall is always asked for. */
export const ORVEL_WALL = { series: "0", fmt: "c1" } as const;
/** Compared as texts with what the client asks for. */
const ORVEL_PREFETCH_URLS = {
  grid: addressOf(readWall, { query: { limit: ORVEL_PAGE_SIZES.feed, ...ORVEL_WALL } }),
  social: addressOf(readFeed, {}),
  onboarding: addressOf(readOnboarding, {}),
} as const;
export type PrefetchKey = keyof typeof ORVEL_PREFETCH_URLS;

interface Entry {
  owner: string;
  abort: AbortController;
  timer: ReturnType<typeof setTimeout>;
  response: Promise<Response | null>;
}
const entries = new Map<PrefetchKey, Entry>();

function drop(key: PrefetchKey): void {
  const entry = entries.get(key);
  if (!entry) return;
  entries.delete(key);
  clearTimeout(entry.timer);
  entry.abort.abort();
  // The answer may have arrived already, and then its unread body is cancelled as well. The catch
  // keeps a failed cancel from becoming an unhandled rejection.
  entry.response.then((response) => response?.body?.cancel()).catch(() => {});
}

function start(key: PrefetchKey, owner: string, fetch: Fetch): void {
  drop(key);
  const abort = new AbortController();
  const init = { ...NO_STORE_JSON, credentials: "same-origin", signal: abort.signal } as const;
  // A failed request becomes null, so it raises no unhandled rejection when nobody takes it.
  const entry: Entry = {
    owner,
    abort,
    timer: setTimeout(() => entries.get(key) === entry && drop(key), ORVEL_PREFETCH_TTL_MS),
    response: fetch(ORVEL_PREFETCH_URLS[key], init).catch(() => null),
  };
  entries.set(key, entry);
}

/**
 * Looks up the global fetch at each call, so one that is replaced later is used.
 */
const ownFetch: Fetch = (address, init) => globalThis.fetch(address, init);

/** Asks for the wall's first page while the application is still loading. */
export const prefetchOrvelGrid = (owner: string, fetch = ownFetch): void => start("grid", owner, fetch);

export function prefetchOrvelFeeds(owner: string, fetch = ownFetch): void {
  start("social", owner, fetch);
  start("onboarding", owner, fetch);
}

export function clearOrvelPrefetch(): void {
  for (const key of [...entries.keys()]) drop(key);
}

/** The answer that was asked for early, if it is for this very request and person. It is given once. */
export async function takePrefetchedResponse(
  key: PrefetchKey,
  address: string,
  owner: string,
  signal?: AbortSignal,
): Promise<Response | null> {
  const entry = entries.get(key);
  if (!entry) return null;
  if (address !== ORVEL_PREFETCH_URLS[key] || !owner || entry.owner !== owner || signal?.aborted) {
    drop(key);
    return null;
  }
  // Taken out before the wait, so a second caller finds nothing meanwhile, and the timer can't
  // abort an answer that somebody now waits for.
  entries.delete(key);
  clearTimeout(entry.timer);
  const abort = () => entry.abort.abort();
  signal?.addEventListener("abort", abort, { once: true });
  const response = await entry.response;
  signal?.removeEventListener("abort", abort);
  if (!signal?.aborted && response?.status === 200 && response.headers.get(ORVEL_VIEWER_HEADER) === owner) {
    return response;
  }
  // This body won't be read. An aborted caller gets its abort as an error, while null means that
  // there was no fitting answer.
  response?.body?.cancel().catch(() => {});
  if (signal?.aborted) throw abortError(signal);
  return null;
}
