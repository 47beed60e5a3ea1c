/*
 * Checks that a value can be read, written and keyed through `animatedValue` by its name alone,
 * whatever the frame rate or speed. Times are set on the scene, and `refreshLocalTimes` must then
 * run so that the layer's own time follows before anything is read or written. The tests also
 * cover texts with keyframes, playback that stops on an edit, sides that are keyed together and
 * families registered under a prefix.
 */
import { createTextKeyframe, evaluateTextKeyframes, listTextKeyframes } from "@document/keyframes";
import { refreshLocalTimes } from "@document/time";
import { findKeyframeTrack, keyframesOf, replaceTrackKeyframes } from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  GeometryKind,
  parentOf,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { resizeEntity } from "@document/world/geometry";
import { expect, test } from "vitest";
import { animatedValue, registerPropertyFamily } from "./animated-value";

/**
 * The layer must have a parent, since a target without one reports "none" and can't be keyed. The
 * parent gets no `Scene` component here; tests that depend on it attach it themselves.
 */
function layerInScene() {
  const world = createTestWorld();
  const { Geometry } = world.components;
  const [scene, layer] = [createEntity(world), createEntity(world)];
  for (const eid of [scene, layer]) setComponent(world, eid, Geometry, GeometryKind.RECT);
  appendChild(world, layer, scene);
  return { world, layer };
}

test("a value is read, written and keyed under its name alone", () => {
  const { world, layer } = layerInScene();
  const opacity = animatedValue(world, layer, "opacity")!;
  expect([opacity.label, opacity.display?.unit, opacity.keyState()]).toEqual(["Opacity", "%", "free"]);
  opacity.write(0.4);
  // The key takes over the value just written. It is a step of its own in the history, so the undo
  // below removes only the keyframe and the state falls back to "free".
  opacity.toggleKey();
  expect([opacity.read(), opacity.keyState()]).toEqual([0.4, "active"]);
  world.history.undo();
  expect(opacity.keyState()).toBe("free");
  // Plain objects inherit a member of this name, so a lookup that didn't stop at own entries would
  // find a property that doesn't exist.
  expect(animatedValue(world, layer, "constructor")).toBeNull();
});

test.each([
  { fps: 30, rate: 1 },
  { fps: 25, rate: 1 },
  { fps: 24, rate: 1 },
  { fps: 15, rate: 1 },
  { fps: 30, rate: 2 },
  { fps: 24, rate: 0.5 },
])("every keyframe can be reached at $fps pictures a second and speed $rate", ({ fps, rate }) => {
  const { world, layer } = layerInScene();
  const { Computed, Keyframe, PlaybackRate, Scene, SceneFps } = world.components;
  const scene = parentOf(world, layer)!;
  attachComponent(world, scene, Scene);
  setComponent(world, scene, SceneFps, fps);
  setComponent(world, layer, PlaybackRate, rate);
  const opacity = animatedValue(world, layer, "opacity")!;
  for (const time of [2, 7, 12, 15]) {
    replaceTrackKeyframes(world, layer, "opacity", [
      { time: 0, value: 0 },
      { time, value: 1 },
    ]);
    // Speed turns the layer's time into a scene frame, rounded down because the playhead stands on
    // whole frames: a key at 7 with speed 2 gives floor(3.5) = 3, and with speed 0.5 it gives 14.
    // The key must count as being at the playhead even where the division leaves a remainder.
    Computed.localTime[scene] = Math.floor(time / rate);
    refreshLocalTimes(world);
    expect([time, opacity.keyState()]).toEqual([time, "active"]);
    opacity.write(0.5);
    const keys = keyframesOf(world, findKeyframeTrack(world, layer, "opacity")!);
    // Still two keyframes: the write has changed the one at the playhead. A third value here would
    // mean that a near miss in time had added a key beside it.
    expect(keys.map((key) => Keyframe.value[key])).toEqual([0, 0.5]);
    expect(opacity.read()).toBe(0.5);
  }
});

test("a text is seen from the playhead's frame on at which its keyframe stands", () => {
  const { world, layer } = layerInScene();
  const { Chars, Computed, Geometry, Scene, SceneFps } = world.components;
  const scene = parentOf(world, layer)!;
  attachComponent(world, scene, Scene);
  setComponent(world, scene, SceneFps, 24);
  setComponent(world, layer, Geometry, GeometryKind.TEXT);
  for (const [time, chars] of [
    [0, "one"],
    [12, "two"],
  ] as const)
    setComponent(world, createTextKeyframe(world, layer, time), Chars, chars);
  // The order matters: the scene's frame is set, the layer's time is derived from it, and only
  // then are the keyframes evaluated into `Computed.chars`.
  const shownAt = (frame: number) => {
    Computed.localTime[scene] = frame;
    refreshLocalTimes(world);
    evaluateTextKeyframes(world, layer, listTextKeyframes(world, layer), Computed.localTime[layer]);
    return Computed.chars[layer];
  };
  // Frame 12 itself already shows the second text; the change must not come a frame late.
  expect([10, 12, 13].map(shownAt)).toEqual(["one", "two", "two"]);
});

test("a keyed value that is changed stops the film, and so gets one keyframe", () => {
  const { world, layer } = layerInScene();
  const { Computed, Playback } = world.components;
  const scene = parentOf(world, layer)!;
  setComponent(world, scene, Playback, { playing: 1 });
  const opacity = animatedValue(world, layer, "opacity")!;
  opacity.write(0.9);
  // Without keyframes a write just stores the value, so the film runs on. Only once a track
  // exists, as below, does the same write stop it.
  expect(Playback.playing[scene]).toBe(1);
  replaceTrackKeyframes(world, layer, "opacity", [{ time: 0, value: 0 }]);
  Computed.localTime[scene] = 5;
  refreshLocalTimes(world);
  opacity.write(0.5);
  expect(Playback.playing[scene]).toBe(0);
});

test("a photo that grows keeps its shape from beginning to end", () => {
  const { world, layer } = layerInScene();
  const { Computed, KeepAspectRatio, Scene } = world.components;
  const scene = parentOf(world, layer)!;
  attachComponent(world, scene, Scene);
  resizeEntity(world, layer, { width: 400, height: 200 });
  setComponent(world, layer, KeepAspectRatio, { width: 400, height: 200 });
  const width = animatedValue(world, layer, "width")!;
  // Only the width is toggled, but `KeepAspectRatio` brings the height along, so both sides get a
  // first keyframe, 400 and 200.
  width.toggleKey();
  Computed.localTime[scene] = 60;
  refreshLocalTimes(world);
  // At the second moment the height follows in proportion: 800 * 200 / 400 = 400. Were only the
  // width keyed, the photo would be distorted between the two keyframes.
  width.write(800);
  const values = ["width", "height"].map((side) =>
    keyframesOf(world, findKeyframeTrack(world, layer, side)!).map(
      (key) => world.components.Keyframe.value[key],
    ),
  );
  expect(values).toEqual([
    [400, 800],
    [200, 400],
  ]);
});

test("parameters that join as a family need no more than a name and a number", () => {
  const { world, layer } = layerInScene();
  // The family gives a label and a display but no way to read, write or keep a value, so all of
  // that falls back on keyframes. The registry belongs to the module and outlives this test; the
  // prefix keeps it apart from other names.
  registerPropertyFamily("test:", () => ({ label: "Grain", display: { min: 0 } }));
  const grain = animatedValue(world, layer, "test:grain")!;
  // There is no component field behind this name, so the write itself puts a keyframe at the
  // playhead, which is why the state is "active" without any toggling.
  grain.write(3);
  expect([grain.label, grain.read(), grain.keyState()]).toEqual(["Grain", 3, "active"]);
  replaceTrackKeyframes(world, layer, "test:grain", [{ time: 50, value: 9 }]);
  // The only keyframe now stands at 50 and the playhead before it: its value 9 holds there too,
  // but the state is "keyed", not "active".
  expect([grain.read(), grain.keyState()]).toEqual([9, "keyed"]);
});
