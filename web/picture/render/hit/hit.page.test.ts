/*
 * Runs hit tests against a real stage and checks which points count as lying on a layer or a
 * frame. Shapes are added and styled, the stage draws, and then points are asked for, since the
 * tests read computed sizes, bounds and matrices instead of the authored values. Points for
 * `hitTestEntity` are canvas pixels, while those for `findSceneAt` and `findRootShapeAt` are world
 * units.
 */
import { addShape, createStage, type Stage } from "@canvas/run/stage.testing";
import { attachComponent, type EditorWorld, GeometryKind, setComponent } from "@document/world/core";
import { beforeEach, expect, it } from "vitest";
import { findRootShapeAt, findSceneAt, hitTestEntity } from "./index";

let stage: Stage;
let world: EditorWorld;
beforeEach(async () => {
  stage = await createStage();
  world = stage.world;
});

it("finds an ellipse inside its curve only", () => {
  // Its half axes are 50 and 25, so 5, 5 gives 0.9² + 0.8² = 1.45, beyond 1, though the box holds
  // it.
  const ellipse = addShape(world, { kind: GeometryKind.ELLIPSE, width: 100, height: 50, fill: 0 });
  stage.draw();
  expect(hitTestEntity(world, ellipse, { x: 5, y: 5 })).toBe(false);
  expect(hitTestEntity(world, ellipse, { x: 50, y: 25 })).toBe(true);
});

it("finds nothing beyond rounded corners, nor what these cut off", () => {
  const { ClipsContent, CornerRadius } = world.components;
  const frame = addShape(world, { width: 100, height: 100, fill: 0 });
  // A radius of 50 makes the frame a circle: 8, 8 lies about 59 from its middle, 20, 20 about 42.
  // The plain square inside misses at 8 because its frame cuts it off there.
  setComponent(world, frame, CornerRadius, 50);
  attachComponent(world, frame, ClipsContent);
  const inside = addShape(world, { width: 100, height: 100, fill: 0, parent: frame });
  stage.draw();
  const found = (x: number) => [frame, inside].map((eid) => hitTestEntity(world, eid, { x, y: x }));
  expect([found(8), found(20)]).toEqual([
    [false, false],
    [true, true],
  ]);
});

it("finds turned shapes by their own sides", () => {
  const square = addShape(world, { x: 50, y: 50, width: 60, height: 60, fill: 0 });
  setComponent(world, square, world.components.Rotation, 45);
  stage.draw();
  // The turned square has its middle at 80, 80 and its corners about 42 away, so its tip passes y
  // 40 while its old corner is empty.
  expect(hitTestEntity(world, square, { x: 52, y: 52 })).toBe(false);
  expect(hitTestEntity(world, square, { x: 80, y: 40 })).toBe(true);
});

it.each([1, 0.25])("finds an open line within a few pixels at zoom %d", (zoom) => {
  const line = addShape(world, { kind: GeometryKind.PATH, stroke: { width: 1 } });
  setComponent(world, line, world.components.VectorPath, {
    paths: [{ d: "M0 100 L0 0 L100 0" }],
    w: 100,
    h: 100,
  });
  world.camera = { a: zoom, b: 0, c: 0, d: zoom, e: 50, f: 50 };
  stage.draw();
  // The pickable line is 8 canvas pixels wide at either zoom, 4 to a side: 3 away hits, 8 away
  // misses.
  expect(hitTestEntity(world, line, { x: 47, y: 60 })).toBe(true);
  expect(hitTestEntity(world, line, { x: 42, y: 60 })).toBe(false);
  expect(hitTestEntity(world, line, { x: 50 + 50 * zoom, y: 50 + 50 * zoom })).toBe(false);
});

it("finds nothing in the hole of a shape", () => {
  const ring = addShape(world, { kind: GeometryKind.PATH, fill: 0 });
  setComponent(world, ring, world.components.VectorPath, {
    paths: [{ d: "M0 0 H100 V100 H0 Z M20 20 H80 V80 H20 Z", rule: "evenodd" }],
    w: 100,
    h: 100,
  });
  stage.draw();
  // The hole's middle is 30 from the nearest edge, too far to count as on the line.
  expect(hitTestEntity(world, ring, { x: 50, y: 50 })).toBe(false);
  expect(hitTestEntity(world, ring, { x: 10, y: 50 })).toBe(true);
});

it("finds the innermost frame under a point of the world, at any zoom", () => {
  const { Rotation, Scene } = world.components;
  const outer = addShape(world, { x: 100, y: 0, width: 400, height: 400 });
  const inner = addShape(world, { x: 100, y: 100, width: 200, height: 100, parent: outer });
  for (const scene of [outer, inner]) attachComponent(world, scene, Scene);
  // About its middle, at 300, 150.
  setComponent(world, inner, Rotation, 90);
  world.camera = { a: 0.5, b: 0, c: 0, d: 0.5, e: 10, f: 0 };
  stage.draw();
  // Turned, the inner frame spans 250 to 350 by 50 to 250. Unturned, it would miss the first point
  // and take the second.
  expect([findSceneAt(world, 300, 240), findSceneAt(world, 220, 150), findSceneAt(world, 50, 150)]).toEqual([
    inner,
    outer,
    null,
  ]);
});

it("finds the top-level frame under a point of the world", () => {
  const frame = addShape(world, { x: 100, y: 100 });
  addShape(world, { x: 0, y: 0, width: 50, height: 50 });
  attachComponent(world, frame, world.components.Scene);
  stage.draw();
  expect(findRootShapeAt(world, 200, 200)).toBe(frame);
  expect(findRootShapeAt(world, 20, 20)).toBeNull();
  // Added later, it stacks above the first frame and wins where both lie.
  const over = addShape(world, { x: 150, y: 150 });
  attachComponent(world, over, world.components.Scene);
  stage.draw();
  expect(findRootShapeAt(world, 200, 200)).toBe(over);
  attachComponent(world, over, world.components.Hidden);
  attachComponent(world, frame, world.components.Hidden);
  expect(findRootShapeAt(world, 150, 150)).toBeNull();
});
