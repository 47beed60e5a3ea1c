/** How long an idle moment may keep unsaved work waiting. */
const LONGEST_WAIT_MS = 1000;

/**
 * Runs `work` at the page's next idle moment, at the earliest after `delayMs`. Hidden pages hardly have idle
 * moments, so the time is limited.
 */
export function whenIdle(work: () => void, delayMs = 0, longestWaitMs = LONGEST_WAIT_MS): void {
  const ask = () =>
    typeof requestIdleCallback === "function"
      ? requestIdleCallback(work, { timeout: longestWaitMs })
      : setTimeout(work, 0);
  if (delayMs > 0) setTimeout(ask, delayMs);
  else ask();
}
