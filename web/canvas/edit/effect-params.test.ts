/*
 * Checks how parameter changes reach an effect's stored values, its keyframes and the undo
 * history. Each test builds a world with one rectangle and one shader effect, changes it through
 * the functions under test, and reads back keyframes or parameters together with the count of undo
 * steps.
 */
import { keyframesOf } from "@document/world/animation";
import { createEntity, type EditorWorld, GeometryKind, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import {
  addShaderEffect,
  type EffectDefinition,
  findLayerEffect,
  findShaderParamTrack,
  readEffectParams,
} from "@picture/effects";
import { expect, test } from "vitest";
import { changeEffectNumber, changeEffectParams, resetEffectNumber } from "./effect-params";

function layerWith(key: string) {
  const world = createTestWorld();
  const { Computed, Geometry, Trim } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, GeometryKind.RECT);
  setComponent(world, layer, Trim, { start: 40, end: 200 });
  Computed.width[layer] = Computed.height[layer] = 300;
  const definition = findLayerEffect(key)!;
  const effect = addShaderEffect(world, layer, definition);
  // Setting up must not count: the tests compare `undoCount` with exact numbers from here on.
  world.history.clear();
  return { world, layer, definition, effect };
}

function keysOf(world: EditorWorld, effect: number, definition: EffectDefinition, key: string) {
  const { time, value } = world.components.Keyframe;
  const track = findShaderParamTrack(world, effect, definition, key);
  return track === null ? [] : keyframesOf(world, track).map((eid) => [time[eid], value[eid]]);
}

test.each([1, 0.5])(
  "a path that is to draw itself gets a second for it, once, from where its clip begins (speed %d)",
  (speed) => {
    const { world, layer, definition, effect } = layerWith("path-visualizer");
    setComponent(world, layer, world.components.PlaybackRate, speed, false);
    const keys = () => keysOf(world, effect, definition, "aCompletion");
    // Keyframe times count in the layer's own frames, so at speed 0.5 and a world rate of 30 the
    // second key would stand at 40 + 15 = 55.
    const second = [
      [40, 0],
      [40 + world.frameRate * speed, 100],
    ];
    changeEffectParams(world, effect, definition, { aEnable: true });
    expect([keys(), world.history.undoCount]).toEqual([second, 1]);
    // Switching off leaves the keyframes in place, so switching on again finds them and adds none.
    changeEffectParams(world, effect, definition, { aEnable: false });
    changeEffectParams(world, effect, definition, { aEnable: true });
    expect(keys()).toEqual(second);
    while (world.history.canUndo) world.history.undo();
    expect([keys(), readEffectParams(world, effect, definition).aEnable]).toEqual([[], false]);
  },
);

test("a reset gives the preset's value, and is no step when it stands there", () => {
  const { world, definition, effect } = layerWith("vignette");
  const amount = () => readEffectParams(world, effect, definition).amount;
  resetEffectNumber(world, effect, definition, "amount");
  expect(world.history.undoCount).toBe(0);
  // The change to 0.1 is one step and the reset to the preset's 0.6 another, hence 2.
  changeEffectNumber(world, effect, definition, "amount", 0.1);
  resetEffectNumber(world, effect, definition, "amount");
  expect([amount(), world.history.undoCount]).toEqual([0.6, 2]);
});
