/*
 * Runs a chain of picture counts through the follow functions, handing each result to the next
 * step, since a place left out is remembered in the parameters.
 */
import { expect, test } from "vitest";
import { followInCircle, followInTurn } from "./places";

const pictures = (count: number) => Array<null>(count).fill(null);

test.each([
  // Where a circle of places closes, no picture lies beside itself.
  [followInCircle, [5, 6, 6, 5, 5, 6, 6]],
  [followInTurn, [5, 6, 4, 5, 5, 6, 6]],
])("places that are left out come back", (follow, expected) => {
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
    params = follow(params, pictures(now!), before!);
    counts.push(params.count);
  }
  expect(counts).toEqual(expected);
});

test("a place that was left out before it was known how many there were comes back, too", () => {
  // Without `placesWithAll` the former number is taken as one more than the count: 5 + 1 = 6.
  expect(followInCircle({ count: 5, placeLeftOut: 5 }, pictures(6), 5)).toEqual({ count: 6 });
});

test("a number of places that somebody chose is the one that counts", () => {
  const filled = followInCircle({ count: 6 }, pictures(5), 0);
  expect(followInCircle({ ...filled, count: 6 }, pictures(5), 5).count).toBe(6);
  // 8 differs from the remembered 5, so it counts as chosen; 8 % 6 is 2, which leaves no place
  // out.
  expect(followInCircle({ ...filled, count: 8 }, pictures(6), 5).count).toBe(8);
});
