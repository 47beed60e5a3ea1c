/*
 * Takes the WebGL contexts away from a stage with a tilted card. The live stage must go on without
 * the tilt, a film must fail instead of showing the card wrongly, and the tilt must return once
 * contexts can be had again.
 */
import { createImageEncoder } from "@canvas/offline";
import { addClip, addScene } from "@canvas/offline/testing";
import { createStage } from "@canvas/run/stage.testing";
import { addShaderEffect, findLayerEffect, writeEffectParams } from "@picture/effects";
import { expect, test, vi } from "vitest";

test("after a reset of the graphics card tilted layers come back, and a film that misses one fails", async () => {
  const contexts: WebGL2RenderingContext[] = [];
  let refuses = false;
  const { getContext } = OffscreenCanvas.prototype;
  // Stands in place before the stage is made, so that the contexts made for drawing are caught and
  // can be lost later.
  vi.spyOn(OffscreenCanvas.prototype, "getContext").mockImplementation(function (
    this: OffscreenCanvas,
    ...[kind, settings]: unknown[]
  ) {
    if (kind === "webgl2" && refuses) return null;
    const context = getContext.call(this, kind as "2d", settings as never);
    if (kind === "webgl2" && context) contexts.push(context as unknown as WebGL2RenderingContext);
    return context;
  } as typeof getContext);

  const { world, draw, pixel } = await createStage(200, 200);
  const scene = addScene(world, { width: 200, height: 200, fill: 0xffffff, length: 10 });
  const card = addClip(world, scene, { x: 50, y: 50, width: 100, height: 100, fill: 0xff0000 }, 0, 10);
  const definition = findLayerEffect("transform-3d")!;
  const effect = addShaderEffect(world, card, definition);
  writeEffectParams(world, effect, definition, { ...definition.presets[0].params, rotateY: 70 });
  const isTilted = () => {
    draw();
    // Flat, the card covers x 50 to 150 and this pixel is red, with little green. Turned by 70
    // degrees it is much narrower, and the white scene shows here.
    return pixel(55, 100)[1] > 200;
  };
  expect(isTilted()).toBe(true);
  refuses = true;
  for (const context of contexts) context.getExtension("WEBGL_lose_context")?.loseContext();
  expect(isTilted()).toBe(false);
  const film = await createImageEncoder(world, { eid: scene, frames: [0], scale: 1, blob: true });
  expect(await film.render()).toMatchObject({ type: "error" });
  refuses = false;
  // The return isn't immediate, so the stage is drawn again and again until the tilt is back.
  await vi.waitFor(() => expect(isTilted()).toBe(true), 3000);
});
