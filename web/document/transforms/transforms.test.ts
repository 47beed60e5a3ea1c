/*
 * Matrices, boxes and culling are checked here against numbers worked out by hand, without motion
 * or a playhead. Layers are put together from bare components, a refresh or placing pass runs over
 * a subtree, and the results are read from the world's component tables. Where the passes ask
 * other parts of the program for something, the tests lend answers to their slots.
 */
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { lendSlots } from "@ground/basics";
import { beforeEach, expect, test } from "vitest";
import {
  adjustmentLayers,
  applyAdjustmentTransforms,
  placeSubtree,
  readMatrix,
  refreshTransforms,
  seenBeyondBox,
  updateLocalTransform,
} from ".";

let world: EditorWorld;
beforeEach(() => {
  world = createTestWorld();
});

function layer(x: number, y: number, width = 100, height = 100, parent?: number): number {
  const { Geometry, Position, Size, ItemIndex } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, Geometry, GeometryKind.RECT);
  setComponent(world, eid, Position, { x, y });
  setComponent(world, eid, Size, { width, height });
  if (parent !== undefined) appendChild(world, eid, parent);
  // The entity number serves as the index, so no two layers share one.
  setComponent(world, eid, ItemIndex, eid);
  return eid;
}

/**
 * A group is given no size of its own: it has to come from the children.
 */
function group(...children: number[]): number {
  const eid = createEntity(world);
  attachComponent(world, eid, world.components.Group);
  for (const child of children) appendChild(world, child, eid);
  return eid;
}

/**
 * Rounding hides the tiny errors of sines and cosines, and adding 0 turns -0 into 0, which toEqual
 * tells apart. The values come in the order a, b, c, d, e, f.
 */
const rounded = (matrix: object) => Object.values(matrix).map((value) => Math.round(value * 1e6) / 1e6 + 0);
const local = (eid: number) => rounded(readMatrix(world.components.LocalTransform, eid));
const placed = (eid: number) => rounded(readMatrix(world.components.WorldTransform, eid));

// The middle of the unturned layer is at 60, 70. A turn by 90 degrees takes its own middle 50, 50
// to -50, 50, so the matrix must add 110, 20. Once the position stands for the anchor, the middle
// is at 10, 20 and it adds 60, -30.
test("a layer turns about its middle, wherever its position is measured from", () => {
  const eid = layer(10, 20);
  setComponent(world, eid, world.components.Rotation, 90);
  refreshTransforms(world, eid);
  expect(local(eid)).toEqual([0, 1, -1, 0, 110, 20]);
  attachComponent(world, eid, world.components.AnchorPosition);
  refreshTransforms(world, eid);
  expect(local(eid)).toEqual([0, 1, -1, 0, 60, -30]);
});

test("world matrices hold the camera, the resolution and every parent", () => {
  const frame = layer(100, 50, 400, 300);
  const child = layer(10, 20, 100, 100, frame);
  world.resolution = 2;
  world.camera = { a: 0.5, b: 0, c: 0, d: 0.5, e: 7, f: 3 };
  refreshTransforms(world, frame);
  // Resolution 2 and zoom 0.5 cancel out to a scale of 1, but the camera's shift is multiplied by
  // the resolution: 100 + 2 * 7 = 114 and 50 + 2 * 3 = 56.
  expect(placed(frame)).toEqual([1, 0, 0, 1, 114, 56]);
  expect(placed(child)).toEqual([1, 0, 0, 1, 124, 76]);
  expect(world.components.WorldBounds.maxX[child]).toBe(224);
});

test("a group has the size of what it shows, a sequence that of its frame", () => {
  const { Computed, Hidden, Sequential } = world.components;
  const first = layer(10, 20);
  const second = layer(200, 50);
  const eid = group(first, second);
  refreshTransforms(world, eid);
  const box = () => [Computed.originX[eid], Computed.originY[eid], Computed.width[eid], Computed.height[eid]];
  // From 10 to 300 across and from 20 to 150 down.
  expect(box()).toEqual([10, 20, 290, 130]);
  attachComponent(world, first, Hidden);
  attachComponent(world, second, Hidden);
  refreshTransforms(world, eid);
  // With nothing to show, the size falls to zero while the origin stays where it was.
  expect(box()).toEqual([10, 20, 0, 0]);

  const frame = layer(0, 0, 1920, 1080);
  const sequence = group(layer(0, 0));
  attachComponent(world, sequence, Sequential);
  appendChild(world, sequence, frame);
  refreshTransforms(world, frame);
  expect([Computed.width[sequence], Computed.height[sequence]]).toEqual([1920, 1080]);
});

test("a layer out of view sleeps with its children, unless it is seen there tilted", () => {
  const { Culled } = world.components;
  world.canvas = { width: 800, height: 600 } as HTMLCanvasElement;
  // Its right edge is at -100, left of the canvas, and the child lies within it.
  const frame = layer(-300, 0, 200, 100);
  const child = layer(0, 0, 10, 10, frame);
  refreshTransforms(world, frame);
  expect([frame, child].map((eid) => hasComponent(world, eid, Culled))).toEqual([true, true]);
  // Just the frame is reported as seen, yet the child has to wake with it.
  lendSlots(seenBeyondBox, { isSeen: (_world, eid) => eid === frame });
  placeSubtree(world, frame, null);
  lendSlots(seenBeyondBox, { isSeen: () => false });
  expect([frame, child].map((eid) => hasComponent(world, eid, Culled))).toEqual([false, false]);
  // Culling follows from the view and is no edit, so it must not turn up as a step to undo.
  expect(world.history.undoLabels.at(-1)).not.toContain("Culled");
});

test("an adjustment layer moves its targets as if they lay beside it, also in another group", () => {
  const { AdjustmentLayer, Position, Scale } = world.components;
  const frame = layer(0, 0, 500, 500);
  const sibling = layer(10, 20, 100, 100, frame);
  const scaled = group(layer(5, 5));
  setComponent(world, scaled, Scale, { x: 2, y: 2 });
  appendChild(world, scaled, frame);
  // The group's one child, at 5, 5 in a space that is scaled by 2.
  const cousin = world.components.Cache.children[scaled][0];
  const adjustment = createEntity(world);
  attachComponent(world, adjustment, AdjustmentLayer);
  appendChild(world, adjustment, frame);
  setComponent(world, adjustment, Position, { x: 30, y: 40 });
  refreshTransforms(world, frame);
  // Taken before the adjustment layer is lent, so these are the places without it.
  const before = [sibling, cousin].map(placed);
  const giveBack = lendSlots(adjustmentLayers, {
    listAdjustmentLayers: () => [adjustment],
    targetsOf: () => [sibling, cousin],
  });
  applyAdjustmentTransforms(world, { computeLocalMatrix: updateLocalTransform, reworld: placeSubtree });
  giveBack();
  // Both move by 30, 40 in the frame's space. Applied inside the scaled group, the same shift
  // would move the cousin by 60, 80.
  expect([sibling, cousin].map(placed)).toEqual(
    before.map(([a, b, c, d, e, f]) => [a, b, c, d, e + 30, f + 40]),
  );
});
