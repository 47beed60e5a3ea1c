import { afterEach, beforeEach, expect, test } from "vitest";
import { addBox, type CanvasTest, createCanvasTest } from "../testing";
import { findFreeSpot } from "./free-spot";

let page: CanvasTest;
beforeEach(async () => {
  page = await createCanvasTest();
  // The middle of the view is the canvas's origin.
  page.world.camera = { a: 1, b: 0, c: 0, d: 1, e: 400, f: 300 };
});
afterEach(() => page.dispose());

type Box = [x: number, y: number, width: number, height: number];
test.each<[string, Box[], number, { x: number; y: number }]>([
  ["in the middle of an empty canvas", [], 40, { x: 0, y: 0 }],
  ["right of what stands there", [[-50, -50, 100, 100]], 40, { x: 120, y: 0 }],
  [
    "left of it where the right is taken",
    [
      [-50, -50, 100, 100],
      [60, -50, 100, 100],
    ],
    40,
    { x: -120, y: 0 },
  ],
  ["beside something far away when the view is empty", [[5000, 0, 100, 100]], 40, { x: 5170, y: 50 }],
  ["right of everything when touching is needed", [[-50, -50, 100, 100]], 0, { x: 80, y: 0 }],
  [
    "at the nearer end of a row that is longer than the view",
    [-900, -400, 100, 600].map((x): Box => [x, -200, 460, 400]),
    40,
    { x: -970, y: 0 },
  ],
])("there is room %s", (_, boxes, gap, spot) => {
  for (const box of boxes) addBox(page.world, box);
  page.frame();
  expect(findFreeSpot(page.world, 60, 60, gap)).toEqual(spot);
});
