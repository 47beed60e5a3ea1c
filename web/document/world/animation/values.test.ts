/*
 * Checks how the numbers of a layer are read and keyed when keyframes, a running entrance or
 * several names for one value are involved. Nothing is played: where a test needs a frame or a
 * drawn value, it writes it straight into `Computed`. Order matters, because setting a number that
 * has a track keys it at the layer's local frame, so the track and the frame come first.
 */
import { expect, test } from "vitest";
import { createEntity, setComponent } from "../core";
import type { Column } from "../core/components";
import { createTestWorld } from "../core/testing";
import { findKeyframeTrack, keyframesOf } from "./channels";
import { findSiblingKeyframesAtTime, replaceTrackKeyframes, toggleChannelKeyframe } from "./keyframes";
import { getChannelTable, type PropertyName } from "./properties";
import { valueAtRest, valueSetLast } from "./values";

/**
 * Sets nothing but `Geometry`, so opacity, blur and the like read as their rest.
 */
function createLayer() {
  const world = createTestWorld();
  const { Geometry } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, 0);
  return { world, layer };
}

test("a value with keyframes rests where they have it, whatever was set last or is drawn", () => {
  const { world, layer } = createLayer();
  const { Computed, Rotation } = world.components;
  replaceTrackKeyframes(world, layer, "rotation", [
    { time: 0, value: 0 },
    { time: 30, value: 90 },
  ]);
  // Rotation is set at the moment of the key at 30, which holds 90 as well, so the curve keeps its
  // shape. At frame 10 it stands a third of the way from 0 to 90, at 30.
  Computed.localTime[layer] = 30;
  setComponent(world, layer, Rotation, 90);
  Computed.localTime[layer] = 10;
  // Stands for a running entrance; neither reading may return this 12.
  Computed.rotation[layer] = 12;
  const readings = [valueSetLast, valueAtRest].map((read) => read(world, layer, "rotation"));
  expect(readings).toEqual([90, expect.closeTo(30)]);
});

test.each<[PropertyName, "opacity" | "scaleX" | "blur" | "volume", number]>([
  ["opacity", "opacity", 1],
  ["scale", "scaleX", 1],
  ["blur", "blur", 0],
  ["volume", "volume", 0],
])("the first keyframe of %s holds nothing of an entrance", (channel, shown, atRest) => {
  const { world, layer } = createLayer();
  const { Computed, Keyframe } = world.components;
  Computed[shown][layer] = 0.3;
  toggleChannelKeyframe(world, layer, channel);
  const keyframes = keyframesOf(world, findKeyframeTrack(world, layer, channel)!);
  // Comparing the whole array also proves that toggling made just one keyframe.
  expect(keyframes.map((key) => Keyframe.value[key])).toEqual([atRest]);
});

test("keyframes of a place move with those of its other axis at the same moment, and with no others", () => {
  const { world, layer } = createLayer();
  for (const channel of ["position.x", "position.y", "rotation"]) {
    const keys = [10, 30].map((time) => ({ time, value: 1 }));
    replaceTrackKeyframes(world, layer, channel, keys);
  }
  const [x, y, turn] = ["position.x", "position.y", "rotation"].map((channel) =>
    keyframesOf(world, findKeyframeTrack(world, layer, channel)!),
  );
  // Index 1 is the key at 30. Rotation has a key there too, but is no axis of a place.
  expect(findSiblingKeyframesAtTime(world, x![1]!)).toEqual([y![1]]);
  expect(findSiblingKeyframesAtTime(world, turn![1]!)).toEqual([]);
});

test("a scale is the same under each of its names", () => {
  const { world, layer } = createLayer();
  const { Scale, UniformScale } = world.components;
  setComponent(world, layer, Scale, { x: 2, y: 3 });
  const read = () =>
    (["scale", "scale.x", "scale.y"] as const).map((channel) => valueAtRest(world, layer, channel));
  // Without `UniformScale` or a track for `scale`, that name stands for `scale.x`, hence 2.
  expect(read()).toEqual([2, 2, 3]);
  setComponent(world, layer, UniformScale, 4);
  expect(read()).toEqual([4, 4, 4]);
});

/** Resizing keys the sides by itself; the others are no plain numbers. */
const KEYED_ELSEWHERE = ["width", "height", "path", "chars", "textAnimator.progress"];

test("a number with keyframes shows what is set, and gets a keyframe there", () => {
  const { world } = createLayer();
  const silent = Object.entries(getChannelTable(world)).filter(([name, { component, field, computed }]) => {
    // With a layer for each channel, the names of a scale can't influence one another.
    const layer = createEntity(world);
    setComponent(world, layer, world.components.Geometry, 0);
    replaceTrackKeyframes(world, layer, name, [{ time: 0, value: 0 }]);
    // Away from the key at 0, so that the new number needs a second key.
    world.components.Computed.localTime[layer] = 10;
    setComponent(world, layer, component as Column<unknown>, field ? { [field]: 0.5 } : 0.5);
    const keyframes = keyframesOf(world, findKeyframeTrack(world, layer, name)!);
    return computed[layer] !== 0.5 || keyframes.length !== 2;
  });
  const names = silent.map(([name]) => name);
  // `toEqual` compares order too, so the expected names follow the order of the channel table.
  expect(names, "the component's hook lacks `...animated(name)`").toEqual(KEYED_ELSEWHERE);
});
