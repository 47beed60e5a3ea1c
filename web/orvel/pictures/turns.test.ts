/*
 * Checks in what order takePictureTurn starts pictures, and how places come free by ending or by
 * time.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { takePictureTurn } from "./turns";

beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] }));
afterEach(() => void vi.useRealTimers());

it("leaves a connection free, takes the nearest picture next, and waits for none that never comes", async () => {
  const started: number[] = [];
  const ends = [9, 8, 7, 6, 5, 4, 3, 2, 1].map((rank) =>
    takePictureTurn(
      () => rank,
      () => started.push(rank),
    ),
  );
  await Promise.resolve();
  expect(started).toEqual([1, 2, 3, 4, 5]);
  // Scrolled past before its turn came.
  ends[3]!();
  // Rank 1 ends twice but frees one place, so 7 starts alone; 6 has already left the queue. The
  // second end must not lower the count again.
  ends[8]!();
  ends[8]!();
  await Promise.resolve();
  expect(started.slice(5)).toEqual([7]);
  vi.advanceTimersByTime(10_000);
  await Promise.resolve();
  expect(started.slice(6)).toEqual([8, 9]);
  for (const end of ends) end();
});
