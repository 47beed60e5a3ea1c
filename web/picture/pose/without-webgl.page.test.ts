/*
 * Checks how a layer turned in space comes out where it can't be drawn in perspective. Both tests
 * turn one red square, draw it and read single pixels back.
 */
import { addShape, createStage } from "@canvas/run/stage.testing";
import { entityScreenQuad } from "@document/camera";
import { runFrameSystem } from "@document/loop";
import { TextMotion } from "@document/world/core";
import { addShaderEffect, findLayerEffect, writeEffectParams } from "@picture/effects";
import { applyAnimatorToLayer } from "@picture/render/motion";
import { expect, test, vi } from "vitest";

test("without WebGL2 a tilted layer is drawn flat, and outlined where it is drawn", async () => {
  vi.spyOn(OffscreenCanvas.prototype, "getContext").mockReturnValue(null);
  const { world, draw, pixel } = await createStage();
  const layer = addShape(world, { x: 50, y: 50, fill: 0xff0000 });
  draw();
  const flat = entityScreenQuad(world, layer);
  const definition = findLayerEffect("transform-3d")!;
  const effect = addShaderEffect(world, layer, definition);
  writeEffectParams(world, effect, definition, { ...definition.presets[0].params, rotateY: 70 });
  draw();
  // These points lie near opposite corners of the square. A real turn by 70 degrees would leave
  // about a third of its width (cos 70° ≈ 0.34) and bare them both.
  expect([pixel(52, 52), pixel(148, 148)]).toEqual([
    [255, 0, 0, 255],
    [255, 0, 0, 255],
  ]);
  expect(entityScreenQuad(world, layer)).toEqual(flat);
});

test("without WebGL2 an animation's turn still makes a layer narrower", async () => {
  const { world, draw, pixel } = await createStage();
  const layer = addShape(world, { x: 50, y: 50, fill: 0xff0000 });
  runFrameSystem(world, "motion");
  const channels = { rotationY: 60, perspective: 50 };
  applyAnimatorToLayer(world, layer, TextMotion.MOVE, 1, channels as never, 0);
  draw();
  // Green is 0 on the red shape and 255 on the white around it. As cos 60° = 0.5, the width
  // shrinks to roughly 75 to 125.
  expect([60, 80, 120, 140].map((x) => pixel(x, 100)[1] === 0)).toEqual([false, true, true, false]);
});
