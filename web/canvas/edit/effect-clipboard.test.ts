/*
 * Runs effects through copy and paste between layers of a test world and checks what arrives. One
 * test pastes onto a larger layer and reads the shader parameters back; the other pastes a
 * keyframed effect onto two layers with different clocks and compares keyframe times. The copied
 * effects live in module state shared by both tests, so each copies before it pastes.
 */
import { findKeyframeTrack, keyframesOf, replaceTrackKeyframes } from "@document/world/animation";
import { createEntity, type EditorWorld, GeometryKind, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import {
  addShaderEffect,
  findLayerEffect,
  formatShaderChannel,
  readEffectParams,
  shaderEffectDefinition,
} from "@picture/effects";
import { expect, test } from "vitest";
import { copyEffect, pasteEffects } from "./effect-clipboard";

/**
 * The position follows from the side too, so a box of 400 sits at x 400, y 800.
 */
function box(world: EditorWorld, side: number): number {
  const { Computed, Geometry, Position } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, GeometryKind.RECT);
  setComponent(world, layer, Position, { x: side, y: 2 * side });
  Computed.width[layer] = Computed.height[layer] = side;
  return layer;
}

test("a pasted effect fits the layer that it comes to", () => {
  const world = createTestWorld();
  const [small, large] = [box(world, 60), box(world, 400)];
  const paramsOf = (effect: number) =>
    readEffectParams(world, effect, shaderEffectDefinition(world, effect)!);
  const pasted = (key: string) => {
    // Each copy replaces the one before, so the paste yields a single effect and index 0 is the
    // one just copied.
    copyEffect(world, addShaderEffect(world, small, findLayerEffect(key)!));
    return paramsOf(pasteEffects(world, large)[0]!);
  };
  expect(pasted("transform-3d").refSize).toBe(400);
  expect(pasted("path-visualizer")).toMatchObject({ originX: 400, originY: 800, vSize: 16, fit: 1 });
});

test("a pasted effect moves as its original does", () => {
  const world = createTestWorld();
  const { Keyframe, PlaybackRate, Trim } = world.components;
  const [from, to] = [box(world, 60), box(world, 60)];
  setComponent(world, to, PlaybackRate, 0.5);
  // The clip now begins at frame 100 and, at rate 0.5, the key at 30 lands on 100 + 30 * 0.5 =
  // 115.
  setComponent(world, to, Trim, { start: 100, end: 200 });
  const glow = addShaderEffect(world, from, findLayerEffect("glow")!);
  const channel = formatShaderChannel("glow", "amount");
  replaceTrackKeyframes(world, glow, channel, [
    { time: 0, value: 0, easing: "spring(0.5,628)" },
    { time: 30, value: 1.8 },
  ]);
  copyEffect(world, glow);
  // Every call pastes anew, so the two calls below leave two undo steps.
  const keysOn = (layer: number) => {
    const track = findKeyframeTrack(world, pasteEffects(world, layer)[0]!, channel);
    return keyframesOf(world, track!).map((key) => [Keyframe.time[key], Keyframe.value[key]]);
  };
  expect([keysOn(from), keysOn(to)]).toEqual([
    [
      [0, 0],
      [30, 1.8],
    ],
    [
      [100, 0],
      [115, 1.8],
    ],
  ]);
  // Retiming the keyframes happens inside the paste's transaction and adds no step of its own.
  expect(world.history.undoLabels.slice(-2)).toEqual(["Paste effect", "Paste effect"]);
});
