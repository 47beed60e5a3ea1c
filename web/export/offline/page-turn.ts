/** Short enough for a click to be felt, long enough to cost nothing. */
const INTERVAL_MS = 50;

/**
 * Work that never waits for anything outside would freeze the page: no click, no picture of its progress. The
 * function returned here lets the page have a turn when it is due. Messages do it, as hidden tabs delay timers.
 */
export function createPageTurns(): () => Promise<void> {
  let last = performance.now();
  return async () => {
    if (performance.now() - last < INTERVAL_MS) return;
    const { port1, port2 } = new MessageChannel();
    await new Promise<void>((turn) => {
      port1.onmessage = () => turn();
      port2.postMessage(null);
    });
    port1.close();
    last = performance.now();
  };
}
