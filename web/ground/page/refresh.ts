const PAUSE_MS = 60_000;
const SHORTEST_PAUSE_MS = 1000;

/**
 * Runs `refresh` when the person comes back to the page or is online again, and each minute meanwhile, as long as
 * `isWanted` holds. Returns what ends it.
 */
export function watchForRefresh(
  refresh: () => void,
  isWanted: () => boolean,
  { page = window as Window, isOnline = () => navigator.onLine, now = Date.now } = {},
): () => void {
  const { document } = page;
  let last = now();
  const check = () => {
    if (document.visibilityState !== "visible" || !isOnline() || !isWanted()) return;
    if (now() - last < SHORTEST_PAUSE_MS) return;
    last = now();
    refresh();
  };
  const timer = page.setInterval(check, PAUSE_MS);
  for (const moment of ["focus", "online"]) page.addEventListener(moment, check);
  document.addEventListener("visibilitychange", check);
  return () => {
    page.clearInterval(timer);
    for (const moment of ["focus", "online"]) page.removeEventListener(moment, check);
    document.removeEventListener("visibilitychange", check);
  };
}
