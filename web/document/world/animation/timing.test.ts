/*
 * Checks the timing rules of the animation code on small test worlds: where clips stand, how the
 * playback clock moves, how keyframes and easings are evaluated, and how work areas and
 * transitions are cut to their clips. Most tests build entities from rows, look them up through
 * the returned map from row number to entity, and compare computed frames. Where a test needs a
 * certain moment, it writes the clock's columns itself before the call.
 */
import { expect, test } from "vitest";
import { setComponent } from "../core";
import { createTestWorld } from "../core/testing";
import { instantiateEntityRows } from "../rows";
import {
  advancePlaybackClock,
  createCubicBezierEasing,
  createSpringEasing,
  evaluateChannelKeyframes,
  getTransitionWindow,
  keyframesOf,
  parseKeyframeEasing,
  readEasingHandles,
  stepToSceneFps,
  TRIM_TO_END,
  toggleChannelKeyframe,
  workAreaOf,
} from ".";

test("clips stand where their delay, speed and used part put them, and containers span them", () => {
  const world = createTestWorld();
  const ids = instantiateEntityRows(world, [
    { id: "1", eid: 1, Group: {}, Delay: 10 },
    { id: "2", eid: 2, Geometry: 0, Delay: 30, PlaybackRate: 2, Trim: { start: 20, end: 80 }, ChildOf: 1 },
    { id: "3", eid: 3, Geometry: 0, Trim: { start: 0, end: 5 }, ChildOf: 1 },
    { id: "4", eid: 4, Geometry: 0, AdjustmentLayer: {}, Trim: { start: 0, end: TRIM_TO_END }, ChildOf: 1 },
    { id: "5", eid: 5, Group: {}, Delay: 7 },
  ]);
  const { start, end } = world.components.Computed;
  const span = (eid: number) => [start[ids.get(eid)!], end[ids.get(eid)!]];
  // Clip 2 starts at 10 + 30 + 20 / 2 = 50 and ends at 10 + 30 + 80 / 2 = 80, as its speed of 2
  // halves the trimmed frames. Layer 4 runs to the end of its group, which clip 2 sets. The empty
  // group 5 gets a length of 150 frames.
  expect([1, 2, 3, 4, 5].map(span)).toEqual([
    [10, 80],
    [50, 80],
    [10, 15],
    [10, 80],
    [7, 157],
  ]);
});

// At 30 frames per second the end lies at 3 s. Frame 89 plus 100 ms is about 3.067 s: a loop wraps
// that to 0.067 s, frame 2, while without a loop it is held at 3 s, frame 90. Backwards, a loop
// jumps to 3 s but shows 89, because a loop doesn't show its end frame.
test.each([
  ["loops by what it overshot", { loop: 1 }, 89, 100, [2, 1]],
  ["stops at its end", { loop: 0 }, 89, 100, [90, 0]],
  ["stays at its start in the first moment", { loop: 0 }, 0, 0, [0, 1]],
  ["stops at its start when played backwards", { loop: 0, speed: -1 }, 1, 100, [0, 0]],
  ["loops backwards to its last frame", { loop: 1, speed: -1 }, 1, 100, [89, 1]],
])("a playing scene of 90 frames %s", (_name, playback, frame, delta, [expectedFrame, playing]) => {
  const world = createTestWorld();
  const scene = instantiateEntityRows(world, [
    {
      id: "1",
      eid: 1,
      Geometry: 0,
      Scene: {},
      Trim: { start: 0, end: 90 },
      Playback: { ...playback, playing: 1 },
    },
  ]).get(1)!;
  const { Computed, Playback } = world.components;
  // The clock advances from the seconds, not from the frame, so the starting point is set here; 30
  // is the world's frame rate.
  Computed.localTimeInSeconds[scene] = frame / 30;
  world.timestamp.delta = delta;
  advancePlaybackClock(world, scene);
  expect([Computed.localTime[scene], Playback.playing[scene]]).toEqual([expectedFrame, playing]);
});

test("a scene with a lower frame rate holds its pictures, and a transition is centred on the cut", () => {
  const world = createTestWorld();
  const ids = instantiateEntityRows(world, [
    { id: "1", eid: 1, Geometry: 0, Scene: {}, SceneFps: 12 },
    { id: "2", eid: 2, Geometry: 0, Trim: { start: 0, end: 100 }, Transition: { type: 0, duration: 10 } },
    { id: "3", eid: 3, Geometry: 0, Delay: 100 },
  ]);
  // At 12 pictures in 30 frames each one lasts 2.5 frames. Frame 3 is 0.1 s, or 1.2 pictures, so
  // picture 1 is held, which began at frame 2.5; frame 5 is exactly picture 2.
  expect([0, 1, 2, 3, 4, 5].map((frame) => stepToSceneFps(world, ids.get(1)!, frame))).toEqual([
    0, 0, 0, 2.5, 2.5, 5,
  ]);
  // The cut is at 100, and the 10 frames fit into both clips, so 5 lie on either side.
  expect(getTransitionWindow(world, ids.get(2)!, ids.get(3)!)).toEqual({
    start: 95,
    end: 105,
    midpointFrame: 100,
  });
});

test("keyframes ease from one to the next, and skip a pair at the same time", () => {
  const world = createTestWorld();
  const keys = [
    [0, 0, "steps(2)"],
    [10, 100, "linear"],
    [10, 50, "linear"],
    [20, 0xff0000, ""],
  ] as const;
  const ids = instantiateEntityRows(
    world,
    keys.map(([time, value, easing], at) => ({
      id: `${at}`,
      eid: at + 1,
      Keyframe: { time, value, easing },
    })),
  );
  const track = [...ids.values()];
  const at = (time: number, channel = "rotation") => evaluateChannelKeyframes(world, track, time, channel);
  // Before the first key and after the last, the outer values hold. With steps(2), time 4 is still
  // in the first step at 0, and time 6 is in the second at 50.
  expect([at(-1), at(4), at(6), at(99)]).toEqual([0, 0, 50, 0xff0000]);
  // The same keys give 40 here, since progress runs straight through and the steps have no effect
  // on it.
  expect(at(4, "textAnimator.progress")).toBe(40);
  expect(evaluateChannelKeyframes(world, [], 0, "rotation")).toBeNull();
});

test("easings run from 0 to 1, and their texts are read in one form only", () => {
  expect(createCubicBezierEasing(0, 0, 1, 1)(0.3)).toBeCloseTo(0.3);
  expect(createCubicBezierEasing(0.42, 0, 0.58, 1)(0.25)).toBeCloseTo(0.129, 2);
  for (const bounce of [0, 0.5, 1]) {
    const { ease } = createSpringEasing({ bounce, duration: 600 });
    expect([ease(0), ease(1)]).toEqual([0, 1]);
    // A spring passes its target by more than 1% when it has bounce, and stays below that without.
    expect(Math.max(...Array.from({ length: 100 }, (_, at) => ease(at / 100))) > 1.01).toBe(bounce > 0);
  }
  // Spaces after the commas are enough for the text to be refused.
  expect(parseKeyframeEasing("cubicBezier(0, 0, 1, 1)")).toBeNull();
  expect(parseKeyframeEasing("cubicBezier(0.001,0,0,1)")?.(0.5)).toBeGreaterThan(0.8);
  expect(readEasingHandles("spring(0.5,628)")?.spring).toEqual({ bounce: 0.5, duration: 628 });
  expect(readEasingHandles("steps(3)")).toBeNull();
});

test("a keyframe added between others leaves the layer where it is", () => {
  const world = createTestWorld();
  const ids = instantiateEntityRows(world, [
    { id: "1", eid: 1, Geometry: 0, Position: { x: 100, y: 0 } },
    { id: "2", eid: 2, KeyframeTrack: { property: "position.x" }, ChildOf: 1 },
    { id: "3", eid: 3, Keyframe: { time: 0, value: 0 }, ChildOf: 2 },
    { id: "4", eid: 4, Keyframe: { time: 20, value: 100 }, ChildOf: 2 },
  ]);
  const { Computed, Keyframe } = world.components;
  Computed.localTime[ids.get(1)!] = 5;
  toggleChannelKeyframe(world, ids.get(1)!, "position.x");
  // At frame 5 of 20 the track gives 25, and the new key takes that value, not the authored 100 of
  // Position.
  expect(keyframesOf(world, ids.get(2)!).map((key) => Keyframe.value[key])).toEqual([0, 25, 100]);
});

// The untrimmed scene is 150 frames long. An area of 80 to 300 is cut at 150, and one that starts
// at 180 has nothing left, so there is none.
test.each([
  [
    { start: 20, end: 60 },
    { start: 20, end: 60 },
  ],
  [
    { start: 80, end: 300 },
    { start: 80, end: 150 },
  ],
  [{ start: 180, end: 270 }, null],
])("a work area of %o ends with the film", (area, expected) => {
  const world = createTestWorld();
  const scene = instantiateEntityRows(world, [{ id: "1", eid: 1, Geometry: 0, Scene: {} }]).get(1)!;
  setComponent(world, scene, world.components.Workarea, area);
  expect(workAreaOf(world, scene)).toEqual(expected);
});
