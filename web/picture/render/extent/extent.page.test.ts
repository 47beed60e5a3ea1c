/*
 * Draws small scenes in a page and reads their pixels back, to check that nothing a layer draws
 * outside its own box gets lost. One test draws each content in a plain group, then again with
 * effects on the group that should leave its look alone; a pixel that differs strongly shows that
 * the group's picture was too small. The other puts layers beside the canvas and looks for what
 * they throw onto it.
 */
import { addScene } from "@canvas/offline/testing";
import { addShape, createStage, type Stage } from "@canvas/run/stage.testing";
import { runFrameSystem } from "@document/loop";
import { appendChild, attachComponent, createEntity, setComponent } from "@document/world/core";
import {
  addShaderEffect,
  type EffectParams,
  findLayerEffect,
  getEffectRenderer,
  removeShaderEffect,
  writeEffectParams,
} from "@picture/effects";
import { loadFontWithTimeout } from "@picture/text";
import { addText } from "@picture/text/testing";
import { expect, test } from "vitest";

const CIRCLE = "M0 50 C0 22 22 0 50 0 C78 0 100 22 100 50 C100 78 78 100 50 100 C22 100 0 78 0 50 Z";

async function addEffect({ world }: Stage, layer: number, key: string, params: EffectParams) {
  // Text is measured before the transforms are worked out, so the effect is added to a layer whose
  // size is known.
  runFrameSystem(world, "velkTextMeasure");
  runFrameSystem(world, "transform");
  const definition = findLayerEffect(key)!;
  const effect = addShaderEffect(world, layer, definition);
  // The first preset fills in whatever the caller doesn't give; `params` come last and win.
  writeEffectParams(world, effect, definition, { ...definition.presets[0].params, ...params });
  if (definition.fragment) await getEffectRenderer()!.prepare(definition);
  return effect;
}

const box = { x: 120, y: 80, width: 50, height: 40, fill: 0xff0000 };
const contents: Record<string, (stage: Stage, group: number) => Promise<unknown> | number> = {
  "copies of a layer": (stage, parent) =>
    addEffect(stage, addShape(stage.world, { ...box, parent }), "repeat", {
      direction: "Both",
      gapX: 9,
      gapY: 9,
    }),
  "the shadow and the stroke of a tilted layer": (stage, parent) => {
    const { world } = stage;
    const { Color, Offset, Shadow } = world.components;
    const layer = addShape(world, { ...box, parent, stroke: { color: 0x0000ff, width: 24, align: 2 } });
    const shadow = createEntity(world);
    attachComponent(world, shadow, Shadow);
    setComponent(world, shadow, Color, 0x00aa00);
    // Farther than the box is wide and high: before the tilt the shadow lies at 190–240 by
    // 130–170, clear of the fill at 120–170 by 80–120.
    setComponent(world, shadow, Offset, { x: 70, y: 50 });
    appendChild(world, shadow, layer);
    return addEffect(stage, layer, "transform-3d", { rotateY: 40, perspective: 0 });
  },
  "letters around a circle": ({ world }, parent) => {
    const style = { fontSize: 40, x: 110, y: 70, box: { width: 80, height: 80 }, parent };
    const text = addText(world, "WWWWWWWWW", style);
    const path = { paths: [{ d: CIRCLE }], w: 100, h: 100 };
    setComponent(world, text, world.components.TextPath, { path, start: 0, offset: 0 });
    return text;
  },
  "the coordinates of a path": (stage, parent) =>
    addEffect(stage, addShape(stage.world, { ...box, parent }), "path-visualizer", { lColor: "#000000" }),
};

test.each(Object.keys(contents))("a group with effects and tilts shows all of %s", async (name) => {
  const stage = await createStage(320, 220);
  const { world, canvas, draw } = stage;
  await loadFontWithTimeout(world, "Inter", "400", false);
  const scene = addScene(world, { width: 320, height: 220, fill: 0xffffff, length: 10 });
  const group = createEntity(world);
  attachComponent(world, group, world.components.Group);
  appendChild(world, group, scene);
  await contents[name](stage, group);
  const drawn = () => {
    runFrameSystem(world, "velkTextMeasure");
    draw();
    return world.ctx!.getImageData(0, 0, canvas.width, canvas.height).data;
  };
  const plain = drawn();
  // Guards against an empty picture, which would lose nothing later. White has no value below 100,
  // a red pixel has two.
  expect(plain.filter((value) => value < 100).length).toBeGreaterThan(1500);
  const ways: [string, EffectParams][] = [
    ["vignette", { amount: 0 }],
    ["transform-3d", { rotateX: 0, perspective: 0 }],
  ];
  for (const [key, params] of ways) {
    const effect = await addEffect(stage, group, key, params);
    const through = drawn();
    // Counts colour channels, not pixels; the tolerance of 90 lets softened edges pass.
    const missing = plain.filter((value, at) => Math.abs(value - through[at]) > 90).length;
    // The key stands in both pairs so that a failure names the effect along with the count.
    expect([key, missing < 20 ? "all" : missing]).toEqual([key, "all"]);
    // Otherwise the next effect would be tried on top of this one.
    removeShaderEffect(world, effect);
  }
});

test("what a layer beside the canvas throws onto it is seen there", async () => {
  const { world, draw, pixel } = await createStage(200, 200);
  const { Color, Offset, Shadow } = world.components;
  // Ends at x = -10. Moved by 60, its shadow covers -50 to 50 and so pixel 20.
  const beside = { x: -110, width: 100, height: 50, fill: 0x0000ff };
  const shadow = createEntity(world);
  attachComponent(world, shadow, Shadow);
  setComponent(world, shadow, Color, 0x00ff00);
  setComponent(world, shadow, Offset, { x: 60, y: 0 });
  appendChild(world, shadow, addShape(world, { ...beside, y: 20 }));
  // The stroke has to reach over 30 past the edge: centred on it, a width of 60 would end at x =
  // 20, just short of the pixel looked at.
  addShape(world, { ...beside, y: 100, stroke: { color: 0xff0000, width: 60, align: 2 } });
  draw();
  expect([pixel(20, 25), pixel(20, 120)]).toEqual([
    [0, 255, 0, 255],
    [255, 0, 0, 255],
  ]);
});
