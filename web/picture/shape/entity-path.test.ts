/*
 * Checks how layers become outlines, how a path layer's stored, animated and displaced forms are
 * resolved, and how vertex offsets and overlay progress follow time. Helpers build a test world
 * with one entity and write its size straight into the computed components, and tests set the
 * local time there as well. Outlines are mostly compared as path text. Effects come in through the
 * slots of `pathEffects`, which the tests share and which are therefore reset after each one.
 */
import { createEntity, GeometryKind, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import {
  type PathGeometry,
  parseSvgPathData,
  parseSvgPathSegments,
  type SegmentSubpath,
  segmentsToVectorPath,
  serializeVectorPath,
} from "@document/world/geometry";
import { lendSlots } from "@ground/basics";
import { afterEach, expect, test } from "vitest";
import {
  applyVertexEditOffsets,
  buildShapeOutline,
  computeVertexEditOffsets,
  findSmoothVertices,
  pathEffects,
  pathVisualizerContext,
  resolveEntityPath,
  type VertexEditSettings,
} from ".";

/**
 * Passes null through, so a missing outline does not fail in the serializer.
 */
const show = (subpaths: SegmentSubpath[] | null) =>
  subpaths && serializeVectorPath(segmentsToVectorPath(subpaths));

function layer(kind: GeometryKind, width: number, height: number) {
  const world = createTestWorld();
  const eid = createEntity(world);
  setComponent(world, eid, world.components.Geometry, kind);
  world.components.Computed.width[eid] = width;
  world.components.Computed.height[eid] = height;
  return { world, eid, ...world.components };
}

function pathLayer(d: string) {
  const made = layer(GeometryKind.PATH, 200, 50);
  // The 100 by 100 box on a 200 by 50 layer gives unequal scales, 2 across and 0.5 down, so
  // mixed-up axes would show.
  setComponent(made.world, made.eid, made.VectorPath, {
    paths: [{ d }, { d: "M4 1 L5 2", rule: "evenodd" }],
    w: 100,
    h: 100,
  });
  return { ...made, value: made.VectorPath[made.eid] };
}

// Slots outlive a test; an effect left in them would displace the paths of the next one.
afterEach(() => lendSlots(pathEffects, { overlaysOf: () => [] }));

test("each kind of layer has its outline", () => {
  const ellipse = layer(GeometryKind.ELLIPSE, 100, 50);
  expect(show(buildShapeOutline(ellipse.world, ellipse.eid, 2))).toMatch(
    /^M50 2 C.* 98 25 C.* 50 48 C.* 2 25 C.* 50 2 Z$/,
  );
  // An inset larger than both radii collapses the ellipse onto its centre.
  expect(show(buildShapeOutline(ellipse.world, ellipse.eid, 80))).toMatch(/^M50 25 /);
  const rect = layer(GeometryKind.RECT, 100, 50);
  expect(show(buildShapeOutline(rect.world, rect.eid, 5))).toBe("M5 5 L95 5 L95 45 L5 45 Z");
  // A negative inset grows the outline.
  expect(show(buildShapeOutline(rect.world, rect.eid, -5))).toBe("M-5 -5 L105 -5 L105 55 L-5 55 Z");
  const text = layer(GeometryKind.TEXT, 100, 50);
  expect(buildShapeOutline(text.world, text.eid)).toBeNull();
  // A path is drawn in a box of its own and stretched to the layer.
  const path = pathLayer("M0 0 L100 0 L100 100 Z");
  // The point 4, 1 lands on 8, 0.5. The inset of 5 leaves a path untouched.
  expect(show(buildShapeOutline(path.world, path.eid, 5))).toBe("M0 0 L200 0 L200 50 Z M8 0.5 L10 1");
});

test("a path keeps its fill rules and follows its animation", () => {
  const { world, eid, value, Computed } = pathLayer("M0 0 L9 0 L9 9 Z M6 1 L7 1");
  const parsed = resolveEntityPath(world, eid, value);
  // The first stored path holds two subpaths, and they must stay in one group so that their shared
  // rule applies to both.
  expect(parsed.fill.map(({ subpaths, rule }) => [subpaths.length, rule])).toEqual([
    [2, undefined],
    [1, "evenodd"],
  ]);
  expect(parsed.open).toBe(true);
  expect(parsed.simple()).toBe(true);
  // Identity matters here: later caches use the parsed result and its stroke array as keys or
  // compare them by reference.
  expect(resolveEntityPath(world, eid, value)).toBe(parsed);

  const animated: PathGeometry = parseSvgPathData("M0 0 L5 5 L5 0 L0 5 Z").geometry;
  // An animated geometry takes the place of the stored one, though the fill grouping still goes by
  // the stored value.
  (Computed.path as unknown[])[eid] = animated;
  const moved = resolveEntityPath(world, eid, value);
  expect(show(moved.stroke)).toBe("M0 0 L5 5 L5 0 L0 5 Z");
  // The bow tie is closed, but its two diagonals cross at 2.5, 2.5.
  expect([moved.open, moved.simple()]).toEqual([false, false]);
});

/**
 * Four curves, the last of which ends on the starting point, so there are four vertices and not
 * five.
 */
const circle = parseSvgPathSegments(
  "M10 0 C15.5 0 20 4.5 20 10 C20 15.5 15.5 20 10 20 C4.5 20 0 15.5 0 10 C0 4.5 4.5 0 10 0 Z",
);
const settings: VertexEditSettings = {
  points: 100,
  amount: 20,
  length: 1,
  pause: 0.5,
  move: "both",
  order: "forward",
  seed: 1,
  style: "tension",
  curve: 2,
};

test("edited vertices settle one after another, the same way every time", () => {
  const at = (seconds: number, changes: Partial<VertexEditSettings> = {}) =>
    computeVertexEditOffsets(4, { ...settings, ...changes }, seconds, findSmoothVertices(circle));
  expect([...at(0).keys()]).toEqual([0, 1, 2, 3]);
  expect([...at(1.2).keys()]).toEqual([1, 2, 3]);
  // With a length of 1 and a pause of 0.5, vertex 2 waits for two turns of 1.5 seconds: it still
  // has its first offset at 3 and has moved on by 3.3.
  expect(at(3).get(2)).toEqual(at(0).get(2));
  expect(at(3.3).get(2)).not.toEqual(at(0).get(2));
  expect([...at(0.79, { order: "together", length: 0.8 }).keys()]).toHaveLength(4);
  // Settled vertices drop out of the map, and an empty map lets the resolver hand back the
  // unedited path.
  expect(at(0.8, { order: "together", length: 0.8 }).size).toBe(0);
  expect(at(0, { points: 50 }).size).toBe(2);
  expect(at(0, { seed: 2 }).get(0)).not.toEqual(at(0).get(0));
});

test("a circle's start moves at both of its ends, corners stay in place", () => {
  const smooth = findSmoothVertices(circle);
  expect(smooth.map((vertex) => vertex.smooth)).toEqual([true, true, true, true]);
  const offsets = computeVertexEditOffsets(4, settings, 0, smooth);
  const [edited] = applyVertexEditOffsets(circle, offsets);
  // Smooth vertices slide along their tangent.
  expect(edited.x).not.toBeCloseTo(10);
  expect(edited.y).toBeCloseTo(0);
  // The last curve ends on the start vertex, so it has to move along with it or the circle would
  // tear open.
  expect(edited.segs[3]).toMatchObject({ x: edited.x, y: edited.y });

  const square = parseSvgPathSegments("M0 0 L10 0 L10 10 L0 10 Z");
  const still = computeVertexEditOffsets(4, settings, 0, findSmoothVertices(square));
  // Under the "tension" style, corners get no displacement that changes the path.
  expect(applyVertexEditOffsets(square, still)).toEqual(square);

  const handles = computeVertexEditOffsets(4, { ...settings, move: "handles", style: "free" }, 0, smooth);
  const [turned] = applyVertexEditOffsets(circle, handles);
  // Moving only the handles bends the curves while their end points stay put.
  expect(turned.segs.map(({ x, y }) => [x, y])).toEqual(circle[0].segs.map(({ x, y }) => [x, y]));
  expect(turned.segs[0]).not.toEqual(circle[0].segs[0]);
});

test("an effect displaces the vertices of its layer and reveals them in turn", () => {
  const { world, eid, value, Computed } = pathLayer("M0 0 C0 10 10 20 20 20 C30 20 40 10 40 0");
  const params = { eEnable: true, eOrder: "together", aStagger: 2, aCompletion: 40 };
  lendSlots(pathEffects, { overlaysOf: () => [{ eid: 9, params, completionAt: null }] });
  Computed.localTime[eid] = 0;
  const edited = resolveEntityPath(world, eid, value);
  // The two curves meet at 20, 20 with a level tangent, so this vertex slides sideways and its x
  // changes.
  expect(edited.stroke[0].segs[0].x).not.toBe(20);
  // Fill and stroke share the same subpath objects, so both show the same displacement.
  expect(edited.fill[0].subpaths[0]).toBe(edited.stroke[0]);
  expect(resolveEntityPath(world, eid, value)).toBe(edited);
  // One second has passed, beyond the default length of 0.8, and with the order "together" the
  // whole path has settled.
  Computed.localTime[eid] = world.frameRate;
  expect(resolveEntityPath(world, eid, value).stroke[0].segs[0].x).toBe(20);

  const options = pathVisualizerContext(world, eid, 9, params, (frame) => frame * 2);
  // At frame 30 the callback gives 60, hence 0.6. Rank 3 lags by 3 × 2 frames, so it reads frame
  // 24 and gets 48, hence 0.48.
  expect([options.pathProgress, options.progressOf(3)]).toEqual([0.6, 0.48]);
  // Without a callback the fixed completion of 40 holds for every rank, so the stagger has no
  // effect.
  expect(pathVisualizerContext(world, eid, 9, params, null).progressOf(3)).toBe(0.4);
});
