/*
 * Checks how `findNearestSnap` chooses on the x axis: by the limit, then distance, then closeness
 * on the other axis, then order.
 */
import { expect, test } from "vitest";
import { findNearestSnap, pointSnapCandidates } from "./candidates";

const match = (source: [number, number], targets: [number, number][], limit = 6) => {
  const points = (list: [number, number][]) => pointSnapCandidates(list.map(([x, y]) => ({ x, y })));
  const found = findNearestSnap(points([source]).x, points(targets).x, limit, "x");
  // The y of the target tells equally near ones apart: 103 and 97 both lie 3 from 100. Null passes
  // through as it is.
  return found && [found.offset, found.targetPoint.y];
};

test.each<[string, [number, number][], [number, number] | null]>([
  ["at the very limit a pair still snaps", [[106, 0]], [6, 0]],
  ["beyond it none does", [[106.01, 0]], null],
  [
    "the nearer one wins",
    [
      [104, 0],
      [97, 0],
    ],
    [-3, 0],
  ],
  [
    "equally near, the one closer on the other axis",
    [
      [103, 90],
      [97, 20],
    ],
    [-3, 20],
  ],
  [
    "equal in both, the first",
    [
      [103, 20],
      [97, -20],
    ],
    [3, 20],
  ],
])("%s", (_name, targets, expected) => {
  expect(match([100, 0], targets)).toEqual(expected);
});
