/**
 * Wraps a fetch so that a request whose sign-in seems to have lapsed is repeated after a renewal.
 * Parallel requests share one renewal, and a counter tells each whether one has succeeded while it
 * was out. A request is sent twice at most, and the first answer is returned when renewing fails
 * or the body can't be sent again.
 */
export type Fetch = (address: string, init?: RequestInit) => Promise<Response>;

const ORVEL_SESSION_STALE_MS = 60_000;

export interface OrvelFetchOptions {
  fetch: Fetch;
  /** Renews the page's sign-in; false when that can't be done. */
  resynchronize(): Promise<boolean>;
  now?: () => number;
  staleAfter?: number;
}

/**
 * A stream can be read only once, so it isn't listed here and such a request is not repeated.
 */
function isReplayableBody(body: unknown): boolean {
  return (
    body === undefined ||
    body === null ||
    typeof body === "string" ||
    body instanceof FormData ||
    body instanceof Blob ||
    body instanceof URLSearchParams ||
    body instanceof ArrayBuffer ||
    ArrayBuffer.isView(body)
  );
}

export const abortError = (signal?: AbortSignal | null, text = "Aborted") =>
  signal?.reason ?? new DOMException(text, "AbortError");

/** Sends requests, and renews the sign-in once when an answer shows that it has lapsed. */
export function createOrvelFetch({
  fetch,
  resynchronize,
  now = Date.now,
  staleAfter = ORVEL_SESSION_STALE_MS,
}: OrvelFetchOptions): Fetch {
  let running: Promise<boolean> | null = null;
  let endedAt = now();
  let renewals = 0;

  const renew = () =>
    (running ??= Promise.resolve()
      .then(resynchronize)
      .catch(() => false)
      .then((succeeded) => {
        running = null;
        endedAt = now();
        if (succeeded) renewals++;
        return succeeded;
      }));

  return async (address, init = {}) => {
    const send = () => fetch(address, { ...init, credentials: "same-origin" });
    const before = renewals;
    const first = await send();
    // Only reads are doubted on 403 or 404, and only if the sign-in may be old. With the default
    // limit, a 404 that comes 61 seconds after the last renewal ended leads to a new one; after 10
    // seconds, with none running or just finished, it is returned as it is.
    const isSafe = /^(get|head)$/i.test(init.method ?? "GET");
    const hasRenewed = renewals !== before;
    // Somebody who is no longer known may be told that a thing isn't there.
    const isSuspicious =
      isSafe &&
      (first.status === 403 || first.status === 404) &&
      (running !== null || hasRenewed || now() - endedAt >= staleAfter);
    if ((first.status !== 401 && !isSuspicious) || !isReplayableBody(init.body)) return first;
    if (!hasRenewed || running) {
      const succeeded = await renew();
      if (init.signal?.aborted) throw new DOMException("The operation was aborted.", "AbortError");
      return succeeded ? send() : first;
    }
    // Another request has renewed the sign-in while this one was out, so it is enough to ask
    // again.
    init.signal?.throwIfAborted();
    return send();
  };
}
