/*
 * Checks that choosing sides for a stroke with an animated width leaves its keyframes alone, and
 * that typing a weight for one side adds a key at the playhead. The width runs from 0 to 10 over
 * 30 units of time.
 */
import { findKeyframeTrack, keyframesOf, replaceTrackKeyframes } from "@document/world/animation";
import { createEntity, GeometryKind, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { strokeSidesOf } from "@picture/paint";
import { expect, test } from "vitest";
import { writeSideMode, writeStrokeSide } from "./stroke";

test("a line that grows goes on growing on the sides that are chosen for it", () => {
  const world = createTestWorld();
  const { Computed, Geometry, Keyframe } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, GeometryKind.RECT);
  replaceTrackKeyframes(world, layer, "stroke.width", [
    { time: 0, value: 0 },
    { time: 30, value: 10 },
  ]);
  const keys = () =>
    keyframesOf(world, findKeyframeTrack(world, layer, "stroke.width")!).map((key) => Keyframe.value[key]);
  // Sets the computed width by hand, so the sides can be read at several widths without moving the
  // playhead.
  const sidesAt = (width: number) => {
    Computed.strokeWidth[layer] = width;
    return strokeSidesOf(world, layer);
  };
  // Halfway between the keys, where the width is 5.
  Computed.localTime[layer] = 15;
  writeSideMode(world, layer, "top");
  expect([keys(), sidesAt(0), sidesAt(5), sidesAt(10)]).toEqual([
    [0, 10],
    [0, 0, 0, 0],
    [5, 0, 0, 0],
    [10, 0, 0, 0],
  ]);
  // What is typed counts at the playhead, where the line is 5 wide.
  sidesAt(5);
  // The sides become 5, 0, 0 and 2. The largest is written as the width, hence the new key of 5
  // between 0 and 10.
  writeStrokeSide(world, layer, "left", 2);
  expect([keys(), sidesAt(5)]).toEqual([
    [0, 5, 10],
    [5, 0, 0, 2],
  ]);
});
