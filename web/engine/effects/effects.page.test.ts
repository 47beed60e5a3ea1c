/*
 * Draws a layer with one effect on a real stage and reads pixels back. The helper starts from the
 * effect's first preset, and the test's own parameters win over it.
 */
import { addShape, createStage } from "@engine/render/draw/stage";
import { expect, test } from "vitest";
import { addShaderEffect, findLayerEffect, getEffectRenderer, writeEffectParams } from ".";
import "./drawing";

async function layerWithEffect(key: string, params: Record<string, number | string> = {}) {
  const stage = await createStage(200, 200);
  const layer = addShape(stage.world, { x: 40, y: 40, width: 100, height: 100, fill: 0x3366cc });
  const definition = findLayerEffect(key)!;
  const effect = addShaderEffect(stage.world, layer, definition);
  writeEffectParams(stage.world, effect, definition, { ...definition.presets[0].params, ...params });
  // The renderer has to be ready with this effect before the one draw that the pixels are read
  // from.
  await getEffectRenderer()!.prepare(definition);
  stage.draw();
  return { ...stage, layer, effect, definition };
}

test("a vignette darkens the corners of its layer and nothing around it", async () => {
  const { pixel } = await layerWithEffect("vignette", { amount: 1, size: 1 });
  // The layer spans 40 to 140, so this is its centre, with the fill unchanged.
  expect(pixel(90, 90)).toEqual([0x33, 0x66, 0xcc, 255]);
  expect(pixel(42, 42)[2]).toBeLessThan(60);
  expect(pixel(38, 38)).toEqual([255, 255, 255, 255]);
});
