/*
 * Checks the geometry behind painting with plain numbers, without drawing anything. Crops are
 * tested by comparing two routes to the same result, such as the matrix of a crop against the
 * rectangle from fitImageRect, or a trip to a view and back. Outlines and video controls are given
 * small literal inputs whose results can be worked out by hand.
 */
import {
  type FillCrop,
  fillCropFromFit,
  fillCropMatrix,
  fillCropToView,
  isValidFillCrop,
  rotateFillCrop,
  viewCropToFill,
} from "@document/paints/crop";
import { slotCropRect } from "@document/paints/crop-window";
import { ScaleMode } from "@document/world/core";
import { applyAffine } from "@document/world/geometry";
import { describe, expect, it } from "vitest";
import { fitImageRect } from "./fit";
import { startOutlineAt } from "./path-start";
import { layoutVideoControls } from "./video-controls";

describe("fitting a picture into a box", () => {
  it.each([
    [ScaleMode.FIT, [0, 25, 100, 50]],
    [ScaleMode.COVER, [-50, 0, 200, 100]],
    [ScaleMode.FILL, [0, 0, 100, 100]],
    [ScaleMode.CROP, [0, 0, 200, 100]],
  ])("mode %i", (mode, rect) => {
    // A picture of 200 by 100 meets a box of 100 by 100. FIT halves it and leaves 25 above, COVER
    // keeps its size and hangs 50 over each side, and CROP gives its own size at the origin.
    expect(fitImageRect(mode, 200, 100, 100, 100)).toEqual(rect);
  });
});

describe("the crop of a fill", () => {
  const layer = [300, 200] as const;
  const media = [4000, 1000] as const;

  it.each([ScaleMode.COVER, ScaleMode.FIT, ScaleMode.FILL, ScaleMode.NONE])(
    "starts where mode %i shows it",
    (mode) => {
      const matrix = fillCropMatrix(fillCropFromFit(mode, ...layer, ...media), ...layer, ...media);
      // The picture's size comes first here, whereas the crop functions take the layer's first.
      const [x, y, width, height] = fitImageRect(mode, ...media, ...layer);
      const corner = applyAffine(matrix, 0, 0);
      const opposite = applyAffine(matrix, ...media);
      [corner.x - x, corner.y - y, opposite.x - x - width, opposite.y - y - height].forEach((difference) => {
        expect(difference).toBeCloseTo(0, 6);
      });
    },
  );

  it.each<FillCrop>([
    [0, 1, 1, 0.5, 0.5],
    [1, 1.5, 1.5, 0.4, 0.6],
    [2, 2, 1, 0.25, 0.5],
    [3, 0.8, 0.8, 0.5, 0.45],
  ])("comes back unchanged from a view that changes nothing: %j", (...crop) => {
    // The comparison has no tolerance, so the numbers must survive the round trip exactly, in each
    // of the four quarter turns.
    expect(viewCropToFill(fillCropToView(crop, ...layer, ...media), ...layer, ...media)).toEqual(crop);
  });

  it("turns the picture clockwise about the middle of the layer", () => {
    const turned = rotateFillCrop([0, 1, 1, 0.5, 0.5]);
    const matrix = fillCropMatrix(turned, ...layer, ...media);
    // The picture's top left corner is now at the top right.
    const corner = applyAffine(matrix, 0, 0);
    expect(corner.x).toBeGreaterThanOrEqual(300 - 1e-9);
    expect(corner.y).toBeLessThanOrEqual(1e-9);
  });

  it("keeps the picture undistorted when the layer changes its shape", () => {
    // Without a turn, a and d are the horizontal and vertical scale; equal values mean no
    // distortion, even on a layer of 500 by 100.
    const { a, d } = fillCropMatrix([0, 1.2, 1.2, 0.3, 0.5], 500, 100, ...media);
    expect(a).toBeCloseTo(d);
  });

  // Refused are a missing value, four numbers instead of five, a size of 0, a turn beyond 3, and a
  // number that is NaN.
  it.each([
    [null],
    [[0, 1, 1, 0.5]],
    [[0, 0, 1, 0.5, 0.5]],
    [[4, 1, 1, 0.5, 0.5]],
    [[0, 1, 1, Number.NaN, 0.5]],
  ])("refuses %j", (value) => expect(isValidFillCrop(value)).toBe(false));
});

it.each([
  [
    { aspect: "16:9", scale: 1 },
    { sx: 0, sy: 218.75, sw: 1000, sh: 562.5 },
  ],
  [
    { aspect: "16:9", scale: 0.5 },
    { sx: -500, sy: -62.5, sw: 2000, sh: 1125 },
  ],
  [{ aspect: "original", scale: 2 }, null],
  [{ aspect: "custom", scale: 1, cropW: 1, cropH: 0 }, null],
])("the window of %j", (crop, rect) => {
  expect(slotCropRect(1000, 1000, crop)).toEqual(rect);
});

it("lets a closed outline begin at a chosen vertex and run backwards", () => {
  const square = {
    x: 0,
    y: 0,
    segs: [
      { k: "L" as const, x: 10, y: 0 },
      { k: "L" as const, x: 10, y: 10 },
      { k: "L" as const, x: 0, y: 10 },
    ],
    closed: true,
  };
  const corners = (start: { first: number[]; reverse: boolean[] }) => {
    const [{ x, y, segs }] = startOutlineAt([square], start);
    return [[x, y], ...segs.map((seg) => [seg.x, seg.y])];
  };
  expect(corners({ first: [2], reverse: [] })).toEqual([
    [10, 10],
    [0, 10],
    [0, 0],
    [10, 0],
    [10, 10],
  ]);
  // Reversing keeps the chosen vertex as the start and changes only the direction.
  expect(corners({ first: [2], reverse: [true] })).toEqual([
    [10, 10],
    [10, 0],
    [0, 0],
    [0, 10],
    [10, 10],
  ]);
  expect(corners({ first: [0], reverse: [true] })).toEqual([
    [0, 0],
    [0, 10],
    [10, 10],
    [10, 0],
    [0, 0],
  ]);
  // Chosen at the lower right, on an outline around it whose corners have two vertices each.
  const around = [
    [12, -2],
    [14, 0],
    [14, 12],
    [12, 14],
    [-2, 14],
    [-4, 12],
    [-4, 0],
  ];
  const rounded = {
    x: -2,
    y: -2,
    segs: around.map(([x, y]) => ({ k: "L" as const, x, y })),
    closed: true,
  };
  // Vertex 4 of the rounded outline is (12, 14), and the square's nearest corner is (10, 10).
  // Taken directly as an index, 4 would wrap around to (0, 0).
  const [{ x, y }] = startOutlineAt([square], { first: [4], reverse: [] }, [rounded]);
  expect([x, y]).toEqual([10, 10]);
});

describe("the controls of a clip on the canvas", () => {
  const clip = {
    width: 640,
    height: 360,
    playing: true,
    frame: 30,
    duration: 120,
    hasSound: true,
    muted: true,
    labelWidth: 80,
  };

  it("show a button, a bar with its label, and the sound", () => {
    const controls = layoutVideoControls(clip)!;
    expect(controls.button).toMatchObject({ cx: 320, cy: 180, paused: false });
    // Frame 30 of 120 gives a progress of 0.25.
    expect(controls.transport).toMatchObject({ progress: 0.25, sound: { muted: true } });
    const { bar, label } = controls.transport!;
    expect(label!.x).toBeGreaterThan(bar.x + bar.width);
  });

  it("drop what has no room", () => {
    expect(layoutVideoControls({ ...clip, width: 20 })).toBeNull();
    expect(layoutVideoControls({ ...clip, width: 150 })).toMatchObject({ transport: null });
    const narrow = layoutVideoControls({ ...clip, width: 220, labelWidth: 150 })!.transport!;
    const unlabelled = layoutVideoControls({ ...clip, width: 220, labelWidth: 0 })!.transport!;
    expect(narrow.label).toBeNull();
    // A label without room gives its space back, so the bar is as wide as with no label at all.
    expect(narrow.bar.width).toBe(unlabelled.bar.width);
  });
});
