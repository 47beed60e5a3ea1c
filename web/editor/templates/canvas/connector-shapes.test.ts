/*
 * Checks the side on which a connection leaves a box, and the order in which boxes are read.
 */
import { expect, test } from "vitest";
import { connectBoxes, inReadingOrder } from "./connector-shapes";

const box = (minX: number, minY: number, width = 100, height = 80) => ({
  minX,
  minY,
  maxX: minX + width,
  maxY: minY + height,
});

// For the box below, the middles are (50, 40) and (70, 340): 300 down outweighs 20 across, so the
// line leaves at the bottom.
test.each([
  ["right", box(300, 20), [100, 40], [300, 60], 0],
  ["left", box(-300, 20), [0, 40], [-200, 60], 180],
  ["below", box(20, 300), [50, 80], [70, 300], 90],
  ["above", box(20, -300), [50, 0], [70, -220], -90],
])("a connection to what lies %s leaves on that side", (_side, to, start, end, angle) => {
  const line = connectBoxes(box(0, 0), to);
  expect([line.start.x, line.start.y, line.end.x, line.end.y, line.angle]).toEqual([...start, ...end, angle]);
});

test("frames are taken row by row, although none stands quite straight", () => {
  const items = [box(400, 12), box(200, 150), box(0, 30), box(0, 160), box(200, 0)].map((at, name) => ({
    name,
    box: at,
  }));
  // Tops at 0, 12 and 30 lie within half a height (40) of the first and form one row; 150 opens
  // the next, which 160 joins. Each row is then sorted by its left edge.
  expect(inReadingOrder(items).map(({ name }) => name)).toEqual([2, 4, 0, 3, 1]);
});
