/*
 * Tests shader effects on a layer in a small test world: their order, their presets and their
 * keyframes. The first import is there for what it does when loaded and gives no names. Each test
 * builds its own world, and most steps depend on the ones before, as undo and the playhead carry
 * over within a test.
 */
import "@canvas/run/parts";
import { createEntity, GeometryKind, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { expect, test } from "vitest";
import {
  addShaderEffect,
  applyEffectPreset,
  evaluateShaderUniforms,
  findLayerEffect,
  listLayerEffects,
  moveShaderEffect,
  readEffectParams,
  readPresetName,
  setShaderParamKeyAtPlayhead,
  toggleShaderParamKeyframe,
} from "..";

/**
 * The computed size is written by hand beside the Size component, so that code reading either
 * finds 60 by 60.
 */
function layerWithSize() {
  const world = createTestWorld();
  const { Computed, Geometry, Position, Size } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, GeometryKind.RECT);
  setComponent(world, layer, Position, { x: 30, y: 40 });
  setComponent(world, layer, Size, { width: 60, height: 60 });
  Computed.width[layer] = Computed.height[layer] = 60;
  return { world, layer };
}

test("an effect joins its layer's others at the end, in one step", () => {
  const { world, layer } = layerWithSize();
  const { Effect, Shader } = world.components;
  const first = addShaderEffect(world, layer, findLayerEffect("glow")!);
  const lens = addShaderEffect(world, layer, findLayerEffect("lens-distortion")!);
  expect([Effect.type[lens], Effect.value[lens], Shader.code[lens]]).toEqual([
    100,
    0,
    "paper:lens-distortion",
  ]);
  // A new effect starts with its values filled in, and the preset's name is kept among them.
  expect(Shader.uniforms[lens]).toEqual({
    amount: 0.35,
    zoom: 1,
    centerX: 0,
    centerY: 0,
    __preset: "Barrel",
  });
  expect(listLayerEffects(world, layer)).toEqual([first, lens]);
  moveShaderEffect(world, lens, -1);
  // The lens is first already, so this move changes nothing and must leave no step in the history.
  moveShaderEffect(world, lens, -1);
  expect(listLayerEffects(world, layer)).toEqual([lens, first]);
  // One undo takes back the first move and the second takes back the lens itself. An entry for the
  // idle move would leave both effects here.
  world.history.undo();
  world.history.undo();
  expect(listLayerEffects(world, layer)).toEqual([first]);
});

test("the path visualizer takes the layer's measures and keeps them, and its edits, through presets", () => {
  const { world, layer } = layerWithSize();
  const definition = findLayerEffect("path-visualizer")!;
  const effect = addShaderEffect(world, layer, definition);
  // The origin is the layer's position, 30 and 40.
  expect(readEffectParams(world, effect, definition)).toMatchObject({
    fit: 0.3125,
    originX: 30,
    originY: 40,
    vSize: 5,
    eAmount: 6.5,
    hWidth: 1,
  });
  const blueprint = definition.presets.find(({ name }) => name === "Blueprint")!;
  applyEffectPreset(world, effect, definition, blueprint);
  expect(readPresetName(world, effect)).toBe("Blueprint");
  // The preset brings vSize from 5 to 3, while the measured fit stays.
  expect(readEffectParams(world, effect, definition)).toMatchObject({ fit: 0.3125, vSize: 3, eAmount: 6.5 });
});

test("keyed parameters follow the layer's clock; the last keyframe leaves its value behind", () => {
  const { world, layer } = layerWithSize();
  const { Computed } = world.components;
  const glow = findLayerEffect("glow")!;
  const effect = addShaderEffect(world, layer, glow);
  // Sets the layer's clock and then evaluates, so each call also moves the playhead for what comes
  // next.
  const at = (frame: number) => {
    Computed.localTime[layer] = frame;
    return evaluateShaderUniforms(world, layer, effect)?.amount;
  };
  at(0);
  // The first keyframe takes the current value, 0.8, at frame 0.
  toggleShaderParamKeyframe(world, effect, glow, "amount");
  at(10);
  world.history.transaction("Edit", () => setShaderParamKeyAtPlayhead(world, effect, glow, "amount", 1.8));
  // Frame 5 is halfway from 0.8 to 1.8, so 1.3; after the last keyframe its value holds. The final
  // call puts the playhead back on frame 10 for the toggle below.
  expect([at(0), at(5), at(30), at(10)]).toEqual([0.8, 1.3, 1.8, 1.8]);
  toggleShaderParamKeyframe(world, effect, glow, "amount");
  // With the keyframe at 10 removed, the one at 0 holds throughout.
  expect(at(10)).toBe(0.8);
  at(0);
  // Removes the last keyframe, so 0.8 becomes the plain value at any frame.
  toggleShaderParamKeyframe(world, effect, glow, "amount");
  expect(at(30)).toBe(0.8);
  expect(readEffectParams(world, effect, glow).amount).toBe(0.8);
});
