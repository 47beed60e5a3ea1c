/*
 * Checks how keyframes are written, found at the playhead and nudged. Each test gets a new world
 * and reads its tracks back through small helpers. The playhead is placed by setting the layer's
 * local time directly. Nudging acts on the selection, so a test selects before it nudges.
 */
import { setSegmentSelected } from "@document/live";
import {
  findKeyframeTrack,
  keyframesOf,
  replaceTrackKeyframes,
  toggleChannelKeyframe,
} from "@document/world/animation";
import {
  attachComponent,
  createEntity,
  detachEverywhere,
  type EditorWorld,
  GeometryKind,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { beforeEach, expect, test } from "vitest";
import { keyAtPlayhead, nudgeKeyframes, setKeyframe } from ".";

let world: EditorWorld;
beforeEach(() => {
  world = createTestWorld();
});

function layer(kind: GeometryKind = GeometryKind.RECT): number {
  const eid = createEntity(world);
  setComponent(world, eid, world.components.Geometry, kind);
  return eid;
}

const keysOf = (eid: number, channel: string): number[] => {
  const track = findKeyframeTrack(world, eid, channel);
  return track === null ? [] : keyframesOf(world, track);
};
const timesOf = (eid: number, channel: string) =>
  keysOf(eid, channel).map((keyframe) => world.components.Keyframe.time[keyframe]);

/**
 * Clears the earlier selection first, so that exactly the given entities are selected.
 */
function select(...eids: number[]): void {
  detachEverywhere(world, world.components.Selected, false);
  for (const eid of eids) attachComponent(world, eid, world.components.Selected, false);
}

test("writing at a time meets the keyframe that is there", () => {
  const eid = layer();
  const { Keyframe, EndAnchor } = world.components;
  const key = setKeyframe(world, eid, "opacity", { time: 12.4, value: 1, easing: "steps(1)" });
  // 11.6 and 12.4 both round to 12, so this meets the first keyframe. The easing is left out and
  // therefore kept; the anchor 7.6 is rounded to 8.
  expect(setKeyframe(world, eid, "opacity", { time: 11.6, value: 0.5, endAnchor: 7.6 })).toBe(key);
  expect([Keyframe.time[key], Keyframe.value[key], Keyframe.easing[key]]).toEqual([12, 0.5, "steps(1)"]);
  expect(EndAnchor[key]).toBe(8);
});

test("a keyframe that was moved beside a whole frame counts as the one at that frame", () => {
  const { Computed, Keyframe, PlaybackRate, Rotation } = world.components;
  const eid = layer();
  // The playhead then stands at 9.75, 10.5, 11.25 and so on.
  setComponent(world, eid, PlaybackRate, 0.75);
  replaceTrackKeyframes(world, eid, "rotation", [
    { time: 10, value: 1 },
    { time: 30, value: 9 },
  ]);
  select(keysOf(eid, "rotation")[0]);
  // One frame at rate 0.75 moves the keyframe from 10 to 10.75. The playhead at 10.5 still finds
  // it, and writing the rotation there pulls it to 10.5.
  nudgeKeyframes(world, 1);
  Computed.localTime[eid] = 10.5;
  setComponent(world, eid, Rotation, 5);
  expect(keysOf(eid, "rotation").map((key) => [Keyframe.time[key], Keyframe.value[key]])).toEqual([
    [10.5, 5],
    [30, 9],
  ]);
  Computed.localTime[eid] = 9.75;
  toggleChannelKeyframe(world, eid, "rotation");
  expect(timesOf(eid, "rotation")).toEqual([9.75, 10.5, 30]);
  // The first keyframe is still selected and goes to 10.5 + 0.2 * 0.75 = 10.65, near enough for
  // the button to remove it instead of adding another.
  nudgeKeyframes(world, 0.2);
  Computed.localTime[eid] = 10.5;
  toggleChannelKeyframe(world, eid, "rotation");
  expect(timesOf(eid, "rotation")).toEqual([9.75, 30]);
  // What is keyed shows at once.
  keyAtPlayhead(world, eid, "rotation", 7);
  // The time stays 10.5; setKeyframe would have rounded it to 11.
  expect(timesOf(eid, "rotation")).toEqual([9.75, 10.5, 30]);
});

test("nudging counts the clip's own frames and stops at its start", () => {
  const eid = layer();
  setComponent(world, eid, world.components.PlaybackRate, 0.5);
  replaceTrackKeyframes(world, eid, "opacity", [
    { time: 3, value: 1 },
    { time: 9, value: 0 },
  ]);
  const [first, segment] = keysOf(eid, "opacity");
  expect(nudgeKeyframes(world, 1)).toBe(false);
  select(first, segment);
  // Selected as a segment only, the second keyframe stays at 9 through both nudges.
  setSegmentSelected(segment, true);
  nudgeKeyframes(world, 1);
  expect(timesOf(eid, "opacity")).toEqual([3.5, 9]);
  // The room is 3.5 / 0.5 = 7 frames, so -10 becomes -7 and the keyframe lands on 0.
  nudgeKeyframes(world, -10);
  expect(timesOf(eid, "opacity")).toEqual([0, 9]);
  // This mark is set without naming a world, so it is taken back by hand.
  setSegmentSelected(segment, false);
});

test("a nudged keyframe takes the place of the one that it meets; several stop together at the beginning", () => {
  const eid = layer();
  replaceTrackKeyframes(world, eid, "opacity", [
    { time: 2, value: 1 },
    { time: 5, value: 0.5 },
    { time: 6, value: 0 },
  ]);
  const [first, second] = keysOf(eid, "opacity");
  select(second);
  nudgeKeyframes(world, 1);
  expect(timesOf(eid, "opacity")).toEqual([2, 6]);
  select(first, second);
  // The first keyframe has room for 2 frames only, so both move by 2 and keep their distance: 2
  // and 6 become 0 and 4.
  nudgeKeyframes(world, -10);
  expect(timesOf(eid, "opacity")).toEqual([0, 4]);
  // Each nudge is one step of history, and the keyframe that was replaced at 6 returns with the
  // first.
  world.history.undo();
  world.history.undo();
  expect(timesOf(eid, "opacity")).toEqual([2, 5, 6]);
});
