/*
 * Checks how vertices are merged and ordered, and how stored path points turn into an effect. The
 * first two tests call pure functions; the last needs a test world, because the migration reads
 * the layer's position and must leave the undo count alone.
 */
import { createEntity, GeometryKind, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { parseSvgPathSegments } from "@document/world/geometry";
import { expect, test } from "vitest";
import { listLayerEffects } from "../document/layer-effects";
import { readEffectParams } from "../document/shader-params";
import { pathVisualizer } from "../kinds/path-visualizer";
import { velkMigratePathPoints } from "./legacy";
import { collectPathVertices, revealOrder } from "./vertices";

test("points that lie together are one vertex with all its handles", () => {
  const vertices = (path: string, tolerance: number) =>
    collectPathVertices(parseSvgPathSegments(path), tolerance).map(({ handles }) => handles.length);
  expect(vertices("M0 0 H10 V10 H0 Z", 0.001)).toEqual([0, 0, 0, 0]);
  // Each of the three points ends one curve and begins the next, so it gets one handle from either
  // side.
  expect(vertices("M0 0 C0 5 5 10 10 10 C15 10 20 5 20 0 C20 -5 5 -5 0 0 Z", 0.001)).toEqual([2, 2, 2]);
  // The point at 5 lies within 8 of the first and joins it; the one at 50 stays apart.
  expect(vertices("M0 0 L5 0 L50 0", 8)).toEqual([0, 0]);
});

test("a random order is the same each time, and names every vertex once", () => {
  const order = revealOrder(12, "random", 7);
  expect(revealOrder(12, "random", 7)).toEqual(order);
  // Sorting must give 0 to 11 again, which rules out lost and repeated vertices.
  expect(order.toSorted((a, b) => a - b)).toEqual([...order.keys()]);
  expect(order).not.toEqual([...order.keys()]);
});

test("the path points of older documents become one effect, without a step to undo", () => {
  const world = createTestWorld();
  const layer = createEntity(world);
  setComponent(world, layer, world.components.Geometry, GeometryKind.RECT);
  setComponent(world, layer, world.components.Position, { x: 7, y: 9 });
  const steps = world.history.undoCount;
  // The second run must find the overlay effect and add nothing. Size 100 is clamped to 64, from
  // which the widths follow, and the unusable originX falls back to the layer's position.
  for (let i = 0; i < 2; i++) velkMigratePathPoints(world, layer, { size: 100, handles: 0, originX: "x" });
  const effects = listLayerEffects(world, layer);
  expect(effects).toHaveLength(1);
  expect(readEffectParams(world, effects[0], pathVisualizer)).toMatchObject({
    vSize: 64,
    hEnable: false,
    lEnable: true,
    hWidth: 8,
    lSize: 112,
    fit: 4,
    originX: 7,
    originY: 9,
  });
  expect(world.history.undoCount).toBe(steps);
});
