import { expect, test } from "vitest";
import { followInCircle } from "./places";

const pictures = (count: number) => Array<null>(count).fill(null);

test("no picture lies beside itself where a circle of places closes, and the place left out comes back", () => {
  const counts: unknown[] = [];
  let params: { count?: unknown } = { count: 6 };
  for (const [before, now] of [
    [0, 5],
    [5, 6],
    [6, 4],
    [4, 5],
    [5, 5],
    [5, 1],
    [1, 12],
  ]) {
    params = followInCircle(params, pictures(now!), before!);
    counts.push(params.count);
  }
  expect(counts).toEqual([5, 6, 6, 5, 5, 6, 6]);
});

test("a number of places that somebody chose is the one that counts", () => {
  const filled = followInCircle({ count: 6 }, pictures(5), 0);
  expect(followInCircle({ ...filled, count: 6 }, pictures(5), 5).count).toBe(6);
  expect(followInCircle({ ...filled, count: 8 }, pictures(6), 5).count).toBe(8);
});
