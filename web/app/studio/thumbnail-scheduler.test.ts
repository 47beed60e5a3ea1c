/*
 * Runs the scheduler on a fake clock and records how many milliseconds after set-up each picture
 * is saved, so the tests can expect exact times. Readiness and busyness are read from a state
 * object that a test may change midway.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createThumbnailScheduler } from "./thumbnail-scheduler";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function setUp(state = { ready: true, busy: false }) {
  const saved: number[] = [];
  const scheduler = createThumbnailScheduler({
    isReady: () => state.ready,
    isBusy: () => state.busy,
    capture: async () => new Blob(["picture"]),
    save: async () => void saved.push(Date.now() - start),
    now: () => Date.now(),
  });
  const start = Date.now();
  return { scheduler, saved, state };
}

test("changes close together lead to one picture, and the next waits its turn", async () => {
  const { scheduler, saved } = setUp();
  for (let i = 0; i < 5; i++) scheduler.request();
  await vi.advanceTimersByTimeAsync(1000);
  scheduler.request();
  await vi.advanceTimersByTimeAsync(20_000);
  // The five requests share one timer, due at 750. The later one runs at 1750, where 750 + 15,000
  // - 1750 leaves 14,000 to wait, hence 15,750.
  expect(saved).toEqual([750, 15_750]);
});

test("it waits while a film plays, but not when the person leaves", async () => {
  const { scheduler, saved, state } = setUp({ ready: true, busy: true });
  scheduler.request();
  await vi.advanceTimersByTimeAsync(2000);
  expect(saved).toEqual([]);
  await scheduler.flush();
  expect(saved).toEqual([2000]);
  state.busy = false;
  scheduler.dispose();
  scheduler.request();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(saved).toHaveLength(1);
});
