/*
 * Copies effects from a small layer to a large one and checks that their size and place parameters
 * are those of the target.
 */
import { addShaderEffect, findLayerEffect, readEffectParams, shaderEffectDefinition } from "@engine/effects";
import { createEntity, type EditorWorld, GeometryKind, setComponent } from "@engine/world/core";
import { createTestWorld } from "@engine/world/core/testing";
import { expect, test } from "vitest";
import { copyEffect, pasteEffects } from "./effect-clipboard";

function box(world: EditorWorld, side: number): number {
  const { Computed, Geometry, Position } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, GeometryKind.RECT);
  setComponent(world, layer, Position, { x: side, y: 2 * side });
  // Sizes are written straight into `Computed`, so the box has them at once.
  Computed.width[layer] = Computed.height[layer] = side;
  return layer;
}

test("a pasted effect fits the layer that it comes to", () => {
  const world = createTestWorld();
  const [small, large] = [box(world, 60), box(world, 400)];
  const paramsOf = (effect: number) =>
    readEffectParams(world, effect, shaderEffectDefinition(world, effect)!);
  // Source and target differ, which is what makes `pasteEffects` measure the effect anew. Only one
  // effect is copied each time, so the first answer is the only one.
  const pasted = (key: string) => {
    copyEffect(world, addShaderEffect(world, small, findLayerEffect(key)!));
    return paramsOf(pasteEffects(world, large)[0]!);
  };
  expect(pasted("transform-3d").refSize).toBe(400);
  // The large box lies at x = 400 and y = 2 × 400 = 800; the small one's origin would be 60 and
  // 120.
  expect(pasted("path-visualizer")).toMatchObject({ originX: 400, originY: 800, vSize: 16, fit: 1 });
});
