/*
 * Checks path keyframes on a layer that also has a path of its own. The tests move the playhead,
 * store or toggle keyframes there, and read the shown path back as text.
 */
import { findKeyframeTrack, keyframesOf } from "@document/world/animation";
import { createEntity, GeometryKind, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { parseSvgPathData, serializeVectorPath } from "@document/world/geometry";
import { expect, test } from "vitest";
import { interpolatePathKeyframes, readCurrentPath, setPathKeyframe, toggleKeyframeAtPlayhead } from ".";

function layerWithPath() {
  const world = createTestWorld();
  const eid = createEntity(world);
  setComponent(world, eid, world.components.Geometry, GeometryKind.PATH);
  setComponent(world, eid, world.components.VectorPath, { paths: [{ d: "M0 0 L10 0" }], w: 10, h: 1 });
  const moveTo = (frame: number) => {
    world.components.Computed.localTime[eid] = frame;
  };
  // Only to be called once the path has a track.
  const keys = () => keyframesOf(world, findKeyframeTrack(world, eid, "path")!);
  return { world, eid, moveTo, keys };
}
const path = (d: string) => parseSvgPathData(d).geometry;

test("a path moves between its keyframes and stands still outside them", () => {
  const { world, eid, moveTo, keys } = layerWithPath();
  // Without a track this stores nothing, so the first keyframe below still takes the layer's own
  // L10 0.
  setPathKeyframe(world, eid, path("M0 0 L99 0"));
  expect(findKeyframeTrack(world, eid, "path")).toBeNull();

  toggleKeyframeAtPlayhead(world, eid);
  moveTo(10);
  setPathKeyframe(world, eid, path("M0 0 L30 0"));
  // Same frame as the call before, so it overwrites L30 0 and the count stays at two.
  setPathKeyframe(world, eid, path("M0 0 L20 40"));
  expect(keys()).toHaveLength(2);
  const shown = [-5, 0, 5, 10, 15].map((frame) => {
    // Writes the computed path, which readCurrentPath prefers to the layer's own. Frame 5 is
    // halfway, so L10 0 and L20 40 give L15 20.
    interpolatePathKeyframes(world, eid, keys(), frame);
    return serializeVectorPath(readCurrentPath(world, eid)!);
  });
  expect(shown).toEqual(["M0 0 L10 0", "M0 0 L10 0", "M0 0 L15 20", "M0 0 L20 40", "M0 0 L20 40"]);
});

test("the keyframe button takes the track away with its last keyframe, in one step", () => {
  const { world, eid, keys } = layerWithPath();
  toggleKeyframeAtPlayhead(world, eid);
  toggleKeyframeAtPlayhead(world, eid);
  expect(findKeyframeTrack(world, eid, "path")).toBeNull();
  // One undo brings back both the keyframe and its track.
  world.history.undo();
  expect(keys()).toHaveLength(1);
});
