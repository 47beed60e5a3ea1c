import { performance } from "node:perf_hooks";
import { setTimeout as wait } from "node:timers/promises";

const LOOK_MS = 50;
/** The share of a moment in which this thread may have had something to do. */
const IDLE = 0.2;

/** Fulfils once this thread has next to nothing to do, and at the latest at a time that `performance.now` tells. */
export async function whenIdle(latest: number): Promise<void> {
  while (performance.now() < latest) {
    const before = performance.eventLoopUtilization();
    await wait(LOOK_MS, undefined, { ref: false });
    if (performance.eventLoopUtilization(before).utilization < IDLE) return;
  }
}
