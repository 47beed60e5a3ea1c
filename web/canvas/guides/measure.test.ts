/*
 * Checks the distances between a fixed selection, 100 to 200 both ways, and various reference
 * boxes, without a world or canvas. At 0.5 units per pixel each expected value is half the gap on
 * screen.
 */
import { expect, test } from "vitest";
import { computeMeasurements, type Sides } from "./measure";

const sides = (l: number, t: number, r: number, b: number): Sides => ({ l, t, r, b });
const selection = sides(100, 100, 200, 200);
const measure = (reference: Sides, referenceIsParent = false) =>
  computeMeasurements({ selection, reference, referenceIsParent, parent: null, unitsPerPx: 0.5 });
const distances = (reference: Sides) =>
  Object.fromEntries(measure(reference).lines.map(({ side, value }) => [side, value]));

// The heights share 120 to 200, so the line to the right runs at 160. The widths share nothing, so
// the upright lines stay at the selection's middle, 150, and extensions lead there from the
// reference's near side at 260.
test("a neighbour is measured where both lie side by side, and led to where they don't", () => {
  const { lines } = measure(sides(260, 120, 360, 320));
  expect(lines).toEqual([
    {
      side: "top",
      value: 10,
      line: { from: { x: 150, y: 100 }, to: { x: 150, y: 120 } },
      extension: { from: { x: 260, y: 120 }, to: { x: 150, y: 120 } },
    },
    {
      side: "bottom",
      value: 60,
      line: { from: { x: 150, y: 200 }, to: { x: 150, y: 320 } },
      extension: { from: { x: 260, y: 320 }, to: { x: 150, y: 320 } },
    },
    {
      side: "right",
      value: 30,
      line: { from: { x: 200, y: 160 }, to: { x: 260, y: 160 } },
      extension: null,
    },
  ]);
});

test.each([
  ["around the selection", sides(90, 80, 230, 240), { top: 10, bottom: 20, left: 5, right: 15 }],
  ["touching it", sides(200, 100, 300, 200), {}],
  ["above it", sides(100, 20, 200, 60), { top: 20 }],
  ["unusable", sides(100, Number.NaN, 200, 60), {}],
])("a box %s", (_, reference, expected) => {
  expect(distances(reference)).toEqual(expected);
});
