import { mayReachService } from "@service/session";

const RETRIES_MS = [2000, 5000, 15_000, 30_000, 60_000];
const STALE_MS = 60_000;
/** Several signs of a return come at once. */
const LEAST_APART_MS = 1000;

export interface RefetchState {
  loading: boolean;
  offline: boolean;
}

/**
 * Keeps a list from the account fresh: it is fetched again when the person comes back to the page after a while, and
 * over and over while the account can't be reached. The state is null while nobody is signed in.
 */
export function useRefetchOnReturn(refetch: () => void, state: () => RefetchState | null) {
  const ending = new AbortController();
  let retries = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let fetchedAt = Date.now();
  let askedAt = Date.now();

  const isReachable = () => document.visibilityState === "visible" && mayReachService();
  const stopRetrying = () => {
    clearTimeout(timer);
    timer = undefined;
    retries = 0;
  };
  function fetchAgain() {
    if (ending.signal.aborted || state()?.loading) return;
    askedAt = Date.now();
    refetch();
  }
  function retryLater() {
    timer ??= setTimeout(
      () => {
        timer = undefined;
        if (!state()?.offline) return;
        if (isReachable()) fetchAgain();
        else retryLater();
      },
      RETRIES_MS[Math.min(retries++, RETRIES_MS.length - 1)],
    );
  }

  /** Call it when somebody looks at the list. */
  function freshen() {
    const now = state();
    if (ending.signal.aborted || !isReachable() || !now || now.loading) return;
    if (Date.now() - askedAt < LEAST_APART_MS) return;
    if (now.offline) stopRetrying();
    else if (Date.now() - fetchedAt < STALE_MS) return;
    fetchAgain();
  }
  addEventListener("focus", freshen, ending);
  addEventListener("online", freshen, ending);
  document.addEventListener("visibilitychange", freshen, ending);

  return {
    freshen,
    /** Call it after each fetch. */
    settled(offline: boolean) {
      if (ending.signal.aborted) return;
      if (offline) return retryLater();
      fetchedAt = Date.now();
      stopRetrying();
    },
    dispose() {
      ending.abort();
      clearTimeout(timer);
    },
  };
}
