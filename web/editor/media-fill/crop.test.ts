/*
 * Checks the arithmetic of cropping without a page: where frame and picture stand, when a dragged
 * picture snaps, and how a handle scales it.
 */
import { expect, test } from "vitest";
import { type HandleDrag, scaleFromHandleDrag, snapCropPosition } from "./crop-drag";
import { layoutCrop } from "./layout";

// The margins leave 256 by 196, so the height limits the square, and x is (300 - 196) / 2 = 52. A
// picture without a width has no layout.
test("a square frame stands in the middle of its view, with the picture behind it", () => {
  const { frame, picture, scale } = layoutCrop(300, 240, 4000, 3000, { aspect: "1:1", scale: 1 })!;
  expect(frame).toEqual({ x: 52, y: 22, width: 196, height: 196 });
  expect(scale).toBeCloseTo(196 / 3000);
  expect([picture.width, picture.x + picture.width / 2, picture.y]).toEqual([
    expect.closeTo(261.33, 1),
    expect.closeTo(150),
    expect.closeTo(22),
  ]);
  expect(layoutCrop(300, 240, 0, 3000, { aspect: "1:1", scale: 1 })).toBeNull();
});

// The places to snap to are 0, 450 and 900. 930 is just 30 away and still snaps, as the limit is
// included.
test.each([
  [-20, 0, "start"],
  [430, 450, "center"],
  [930, 900, "end"],
  [200, 200, null],
])("a picture dragged to %d lands on %d", (offset, at, guide) => {
  // At a fifth of its size, 6 px on screen are 30 in the picture.
  expect(snapCropPosition(offset, 1000, 100, 0.2, 6)).toEqual({ at, guide });
});

/**
 * The right handle is pulled from 200 to 300 while the left edge stays at 0, giving 1.5. The
 * frame's edges at 50 and 150 are too far off to snap.
 */
const drag = (change: Partial<HandleDrag>): HandleDrag => ({
  photo: { x: 0, y: 0, width: 200, height: 100 },
  frame: { x: 50, y: 0, width: 100, height: 100 },
  sx: 1,
  sy: 0,
  grab: { x: 200, y: 50 },
  pointer: { x: 300, y: 50 },
  fromCentre: false,
  minU: 0.1,
  maxU: 10,
  snapPx: 6,
  ...change,
});

// In the snapping case 154 asks for 0.77; the edge at 150 means 0.75, which is 4 px away and
// within 6. At the corner the factors are 1.1 and 2, and the larger wins.
test.each([
  ["grows to the right", {}, 1.5, { x: 0, y: -25, width: 300, height: 150 }],
  ["grows from its middle", { fromCentre: true }, 2, { x: -100, y: -50, width: 400, height: 200 }],
  [
    "snaps to the frame's edge",
    { pointer: { x: 154, y: 50 } },
    0.75,
    { x: 0, y: 12.5, width: 150, height: 75 },
  ],
  [
    "keeps within its limits",
    { pointer: { x: 9000, y: 50 } },
    10,
    { x: 0, y: -450, width: 2000, height: 1000 },
  ],
  [
    "follows the farther side of a corner",
    { sx: 1, sy: 1, grab: { x: 200, y: 100 }, pointer: { x: 220, y: 200 } },
    2,
    { x: 0, y: 0, width: 400, height: 200 },
  ],
] as const)("a picture dragged by a handle %s", (_, change, u, photo) => {
  const scaled = scaleFromHandleDrag(drag(change));
  expect(scaled.u).toBeCloseTo(u);
  for (const side of ["x", "y", "width", "height"] as const)
    expect(scaled.photo[side]).toBeCloseTo(photo[side]);
});
