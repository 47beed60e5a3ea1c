import { pause } from "@ground/basics";

/** Short enough for a click to be felt, long enough to cost nothing. */
const INTERVAL_MS = 50;
/** Steps as long as this are followed by a whole turn: the page draws some frames and hears all that waits. */
const SLOW_MS = 1000;
const WHOLE_TURN_MS = 50;

/**
 * Work that never waits for anything outside would freeze the page: no click, no picture of its progress. The
 * function returned here lets the page have a turn when it is due. Messages do it, as hidden tabs delay timers; but
 * they come before the page's next frame, which after a slow step would have to wait for one more of them.
 */
export function createPageTurns(): () => Promise<void> {
  let last = performance.now();
  return async () => {
    const heldMs = performance.now() - last;
    if (heldMs < INTERVAL_MS) return;
    if (heldMs >= SLOW_MS && !document.hidden) await pause(WHOLE_TURN_MS);
    else await nextMessage();
    last = performance.now();
  };
}

async function nextMessage(): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  await new Promise<void>((turn) => {
    port1.onmessage = () => turn();
    port2.postMessage(null);
  });
  port1.close();
}
