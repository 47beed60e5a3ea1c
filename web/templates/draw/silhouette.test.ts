/*
 * Checks outline tracing on grids small enough to work out by hand, from single regions to whole
 * outlines with centre and hash.
 */
import { expect, test } from "vitest";
import { hashOutline, outlineOpacity, simplifyClosedOutline, traceLabelContour } from "./silhouette";

const grid = (...rows: string[]) => [...rows.join("")].map((cell) => cell === "#");

test("a region is walked around, a single cell is one point", () => {
  // Taking one off turns 0 into -1, the mark of an unset cell, and leaves regions 0 and 1.
  const labels = [0, 0, 0, 1, 0, 0, 2, 2, 0].map((label) => label - 1);
  expect(traceLabelContour(labels, 3, 0)).toEqual([{ x: 0, y: 1 }]);
  expect(traceLabelContour(labels, 3, 7)).toEqual([]);
  expect(traceLabelContour(labels, 3, 1)).toEqual([
    { x: 0, y: 2 },
    { x: 1, y: 2 },
  ]);
});

test("the parts of a picture have outlines around its middle, specks have none", () => {
  const rows = Array.from({ length: 40 }, (_, y) =>
    Array.from({ length: 80 }, (_, x) => {
      const isLeft = x >= 10 && x < 30 && y >= 10 && y < 30;
      const isDisc = Math.hypot(x - 60, y - 20) < 12;
      return isLeft || isDisc || (x === 40 && y === 2) ? "#" : ".";
    }).join(""),
  );
  const found = outlineOpacity(grid(...rows), 80)!;
  expect(found.islands).toHaveLength(2);
  // The larger region comes first: 437 cells for the disc, 400 for the square.
  const [disc, square] = found.islands;
  expect(square).toHaveLength(4);
  expect(disc.length).toBeGreaterThan(6);
  // A precision of -0.5 allows about 1.58 cells either way.
  for (const { x, y } of disc) expect(Math.hypot(x - 0.25, y) * 80).toBeCloseTo(11, -0.5);
  expect(found.centroid.x).toBeCloseTo(0, 1);
  expect(outlineOpacity(grid(...rows), 80)!.hash).toBe(found.hash);
  expect(outlineOpacity(grid("....", "...."), 4)).toBeNull();
});

test("an outline keeps its corners and its name", () => {
  const corners = [0, 5, 10].flatMap((x) => [{ x, y: 0 }]);
  // (5, 10.2) strays 0.2 from its side, within the tolerance of 0.5.
  const square = [...corners, { x: 10, y: 10 }, { x: 5, y: 10.2 }, { x: 0, y: 10 }];
  expect(simplifyClosedOutline(square, 0.5)).toHaveLength(4);
  // Nothing is fed in, so the starting value 2166136261 comes back in hex.
  expect(hashOutline([])).toBe("811c9dc5");
});
