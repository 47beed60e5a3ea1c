/*
 * Draws small scenes through the effect passes, then reads single pixels back or counts how often
 * effects ran. Each test makes its own stage, adds shapes and puts effects on them before it
 * draws. A vignette of amount 0 serves where only the way through a pass matters, since it leaves
 * the colours as they are. Stripes 4 pixels wide, repeated every 8, show whether something is
 * frosted: blurred they turn grey, otherwise a pixel is plain black or white.
 */
import { animate } from "@canvas/offline/testing";
import { addShape, createStage, type Stage } from "@canvas/run/stage.testing";
import { runFrameSystem } from "@document/loop";
import {
  appendChild,
  attachComponent,
  createEntity,
  detachComponent,
  EffectType,
  GeometryKind,
  MaskModeCode,
  setComponent,
  TextAnimatorBasis,
  TextMotion,
} from "@document/world/core";
import { loadFontWithTimeout } from "@picture/text";
import { addText } from "@picture/text/testing";
import { expect, test, vi } from "vitest";
import { addShaderEffect, type EffectParams, getEffectByKey, getEffectRenderer, writeEffectParams } from "..";
import { setAdjustmentTargets } from "../document/adjustments";

/**
 * Starts from the first preset, over which `params` win, so a test names only the values it
 * depends on. Has to be awaited before the first draw, as the effect's program may not be ready
 * earlier. Calls for the same layer add up; the returned entity lets a test change the values
 * later.
 */
async function addEffect({ world }: Stage, layer: number, key: string, params: EffectParams = {}) {
  runFrameSystem(world, "transform");
  const definition = getEffectByKey(key)!;
  const effect = addShaderEffect(world, layer, definition);
  writeEffectParams(world, effect, definition, { ...definition.presets[0].params, ...params });
  await getEffectRenderer()!.prepare(definition);
  return effect;
}

/**
 * Adds an effect that a canvas filter draws, not a shader. It goes behind the effects that the
 * layer already has, so the order of the addFilter and addEffect calls is the order in which they
 * work.
 */
function addFilter({ world }: Stage, layer: number, type: EffectType, value: number): void {
  const effect = createEntity(world);
  setComponent(world, effect, world.components.Effect, { type, value });
  appendChild(world, effect, layer);
}

// Child and shadow lie outside the layer's own box, which spans 30 to 90 both ways. The child
// starts at 150, 60 within the layer and so covers 180 to 220 by 90 to 130 on the canvas; the
// shadow falls 80 lower than the layer, on y 110 to 170.
test("what is drawn far beside a layer goes through its effects, too", async () => {
  const stage = await createStage(300, 200);
  const { world, pixel } = stage;
  const layer = addShape(world, { x: 30, y: 30, width: 60, height: 60, fill: 0x0000ff });
  addShape(world, { x: 150, y: 60, width: 40, height: 40, fill: 0xff0000, parent: layer });
  const { Color, Offset, Shadow } = world.components;
  const shadow = createEntity(world);
  attachComponent(world, shadow, Shadow);
  setComponent(world, shadow, Color, 0x00ff00);
  setComponent(world, shadow, Offset, { x: 0, y: 80 });
  appendChild(world, shadow, layer);
  for (const turn of [0, 90]) {
    setComponent(world, layer, world.components.Rotation, turn);
    // The second round adds another vignette, so the turned layer goes through two.
    await addEffect(stage, layer, "vignette", { amount: 0 });
    stage.draw();
    // The light doesn't turn with the layer.
    expect([turn, pixel(60, 150)]).toEqual([turn, [0, 255, 0, 255]]);
    // The layer turns about its centre, 60, 60. The child's centre lies 140 right of that and 50
    // below, at 200, 110; a quarter turn brings it 50 to the left and 140 below, to 10, 200. That
    // is past the last row of the canvas, so a point nearer the child's corner is read.
    const child = turn ? pixel(20, 195) : pixel(200, 110);
    expect([turn, child]).toEqual([turn, [255, 0, 0, 255]]);
  }
});

test("in a film, a layer that fills a large frame keeps its edges through an effect", async () => {
  const stage = await createStage(2040, 100);
  const { world, pixel } = stage;
  // Only the lowest 100 of the 4200 rows lie on the canvas, but passBoxOf takes the whole layer
  // into the picture.
  const layer = addShape(world, { x: 0, y: -4100, width: 2040, height: 4200, fill: 0x0000ff });
  await addEffect(stage, layer, "vignette", { amount: 0 });
  world.mode = "offline-video";
  stage.draw();
  // The two outermost columns on either side would be the first to mix with the empty room around
  // the layer if the picture were off by part of a pixel.
  expect([0, 1, 2038, 2039].map((x) => pixel(x, 50))).toEqual(Array(4).fill([0, 0, 255, 255]));
});

test.each([
  ["an effect", "vignette", { amount: 0 }, false],
  ["a tilt", "transform-3d", { rotateY: 30, perspective: 0 }, false],
  ["an effect on the group around it", "vignette", { amount: 0 }, true],
])("a layer with %s still frosts what lies behind it", async (_name, key, params, isInGroup) => {
  const stage = await createStage(200, 200);
  const { world, pixel } = stage;
  for (let x = 0; x < 200; x += 8) addShape(world, { x, y: 0, width: 4, height: 200, fill: 0 });
  const group = isInGroup ? addShape(world, { x: 0, y: 0, width: 200, height: 200 }) : undefined;
  const pane = addShape(world, { x: 40, y: 40, width: 120, height: 120, parent: group });
  addFilter(stage, pane, EffectType.BACKGROUND_BLUR, 40);
  await addEffect(stage, group ?? pane, key, params);
  stage.draw();
  // One period of the stripes: 97 and 99 are black, 101 and 103 white, until the blur brings all
  // four to a middle grey. A tilt by 30 degrees narrows the pane from 120 to about 104 pixels
  // around x 100, so they stay within it.
  const greys = [97, 99, 101, 103].map((x) => pixel(x, 100)[0]);
  expect(Math.min(...greys)).toBeGreaterThan(90);
  expect(Math.max(...greys)).toBeLessThan(165);
  // The pane starts at y 40. Above it the stripes must be untouched, and only 0 and 255 leave no
  // remainder.
  expect(pixel(100, 20)[0] % 255).toBe(0);
});

test("texts and groups frost what lies behind them, and nothing beside them", async () => {
  const stage = await createStage(200, 200);
  const { world, pixel } = stage;
  await loadFontWithTimeout(world, "Inter", "400", false);
  for (let x = 0; x < 200; x += 8) addShape(world, { x, y: 0, width: 4, height: 200, fill: 0 });
  const { Appearance, Cache, Group } = world.components;
  const text = addText(world, "\u2588\u2588", { x: 20, y: 20, fontSize: 60, color: 0xffffff });
  const group = createEntity(world);
  attachComponent(world, group, Group);
  const pane = addShape(world, { x: 20, y: 120, width: 60, height: 60, fill: 0xffffff, parent: group });
  // Under white at a tenth, black stripes become about 26 and white ones stay 255: a contrast of
  // some 229, well above the 150 asked for below.
  for (const layer of [text, pane])
    setComponent(world, Cache.fills[layer]![0]!, Appearance, { opacity: 0.1 });
  // Eight neighbouring pixels span a whole period, so both colours are met wherever `x` starts.
  const contrast = (x: number, y: number) => {
    const greys = Array.from({ length: 8 }, (_, at) => pixel(x + at, y)[0]!);
    return Math.max(...greys) - Math.min(...greys);
  };
  // On the text, on the pane in the group, and on bare stripes for comparison.
  const places = [
    [40, 50],
    [40, 150],
    [160, 150],
  ] as const;
  const contrasts = () => {
    runFrameSystem(world, "motion");
    runFrameSystem(world, "velkTextMeasure");
    stage.draw();
    return places.map(([x, y]) => contrast(x, y) > 150);
  };
  // Shows first that the fills let the stripes through, so that a later false can only come from
  // the blur.
  expect(contrasts()).toEqual([true, true, true]);
  for (const layer of [text, group]) addFilter(stage, layer, EffectType.BACKGROUND_BLUR, 40);
  expect(contrasts()).toEqual([false, false, true]);
});

test("a layer behind a mask of pixels still frosts what lies behind it", async () => {
  const stage = await createStage(200, 200);
  const { world, pixel } = stage;
  for (let x = 0; x < 200; x += 8) addShape(world, { x, y: 0, width: 4, height: 200, fill: 0 });
  const pane = addShape(world, { x: 40, y: 40, width: 120, height: 120 });
  addFilter(stage, pane, EffectType.BACKGROUND_BLUR, 40);
  // Covers x 40 to 120 on the canvas. Of the two points read, 97 lies under the mask, 140 in the
  // pane but beside the mask.
  const mask = addShape(world, { x: 0, y: 0, width: 80, height: 120, fill: 0xffffff, parent: pane });
  attachComponent(world, mask, world.components.IsMask);
  setComponent(world, mask, world.components.MaskMode, MaskModeCode.ALPHA);
  stage.draw();
  // Column 97 belongs to a black stripe: without the blur it would be 0, which is 127 away.
  expect(Math.abs(pixel(97, 100)[0] - 127)).toBeLessThan(40);
  expect(pixel(140, 100)[0] % 255).toBe(0);
});

test("letters that are still far from their place are drawn through effects and tilts", async () => {
  const stage = await createStage(300, 300);
  const { world, pixel } = stage;
  await loadFontWithTimeout(world, "Inter", "400", false);
  const text = addText(world, "\u2588\u2588\u2588", { x: 100, y: 40, fontSize: 30, color: 0xff0000 });
  const animator = createEntity(world);
  // At progress 0 the letters stand the full 150 below their place, so a text at y 40 is drawn
  // near y 190, far outside its own box.
  const channels = { x: 0, y: 150, opacity: 1, scale: 1 };
  const fields = { motion: TextMotion.MOVE, basis: TextAnimatorBasis.WORD, channels };
  setComponent(world, animator, world.components.TextAnimator, fields as never);
  appendChild(world, animator, text);
  animate(world, animator, "textAnimator.progress", { 0: 0, 30: 1 });
  const isRed = () => {
    stage.draw();
    // Looks through y 180 to 239 in one column; a single red pixel is enough, so the exact height
    // of the letters doesn't matter.
    const rows = Array.from({ length: 60 }, (_, row) => pixel(115, 180 + row));
    return rows.some(([red, green]) => red > 200 && green < 80);
  };
  runFrameSystem(world, "motion");
  expect(isRed()).toBe(true);
  await addEffect(stage, text, "vignette", { amount: 0 });
  expect(isRed()).toBe(true);
  await addEffect(stage, text, "transform-3d", { rotateY: 1, perspective: 0 });
  expect(isRed()).toBe(true);
});

test("the dots of a dithered layer stand still while it moves and the view comes closer", async () => {
  const stage = await createStage(300, 300);
  const { world } = stage;
  const layer = addShape(world, { x: 40, y: 40, width: 101, height: 77, fill: 0x6688aa });
  await addEffect(stage, layer, "dither");
  // Set before the first draw, since that one makes the single run expected.
  const work = vi.spyOn(getEffectByKey("dither")!, "cpu");
  for (let step = 0; step < 12; step++) {
    // The zoom goes from 1.01 to 1.01 + 11 * 0.019 = 1.219, with offsets that are mostly fractions
    // of a pixel. All twelve views must ask for the same picture, so passBoxOf may not fit a
    // steady layer to the pixels of the canvas.
    const zoom = 1.01 + step * 0.019;
    world.camera = { a: zoom, b: 0, c: 0, d: zoom, e: step * 0.37, f: -step * 0.71 };
    stage.draw();
  }
  expect(work).toHaveBeenCalledTimes(1);
});

test("effects follow the frame of a turned layer", async () => {
  const stage = await createStage(240, 240);
  const { world, pixel } = stage;
  const layer = addShape(world, { x: 70, y: 70, width: 100, height: 100, fill: 0xffffff });
  await addEffect(stage, layer, "vignette", { amount: 1, size: 1, softness: 0, roundness: 0 });
  stage.draw();
  // Seen from the centre at 120, 120, one point lies 46 to the right, the other 47 to the right
  // and 47 below.
  const [edge, corner] = [pixel(166, 120)[0], pixel(167, 167)[0]];
  setComponent(world, layer, world.components.Rotation, 45);
  stage.draw();
  // Turned by 45 degrees, 46 to the right becomes 46 * 0.707, about 33, both right and down.
  const turnedEdge = pixel(120 + 33, 120 + 33)[0];
  // A corner point is 47 * 1.414, about 66, from the centre and now lies straight beside it. It
  // may be another corner than before, as the vignette treats all four alike.
  const turnedCorner = pixel(120 + 66, 120)[0];
  expect(Math.abs(turnedEdge - edge)).toBeLessThan(12);
  expect(Math.abs(turnedCorner - corner)).toBeLessThan(12);
});

test.each(["vignette", "transform-3d"])(
  "a film goes on where a group that unfolds is still flat, with a turned layer and its %s in it",
  async (key) => {
    const stage = await createStage(100, 100);
    const { world } = stage;
    const { Group, Rotation, Scale } = world.components;
    const group = createEntity(world);
    attachComponent(world, group, Group);
    const layer = addShape(world, { x: 20, y: 20, width: 40, height: 40, fill: 0xff0000, parent: group });
    setComponent(world, layer, Rotation, 12);
    await addEffect(stage, layer, key);
    setComponent(world, group, Scale, { x: 1, y: 0 });
    world.mode = "offline-video";
    // Neither matrix can be inverted, so passBoxOf has to give up before it tries. With the group
    // at 0 degrees both products it compares are 0; at 30 degrees both are about -0.088 and may
    // differ by rounding, which is why it compares with a tolerance.
    for (const turn of [0, 30]) {
      setComponent(world, group, Rotation, turn);
      expect(stage.draw).not.toThrow();
    }
  },
);

test("each effect changes what the one before it has made, filters among them", async () => {
  const corner = async (isFilterFirst: boolean) => {
    const stage = await createStage(200, 200);
    const layer = addShape(stage.world, { x: 40, y: 40, fill: 0xffffff });
    if (isFilterFirst) addFilter(stage, layer, EffectType.INVERT, 1);
    await addEffect(stage, layer, "vignette", { amount: 1, size: 1, softness: 0, color: "#ff0000" });
    if (!isFilterFirst) addFilter(stage, layer, EffectType.INVERT, 1);
    stage.draw();
    return [stage.pixel(44, 44), stage.pixel(90, 90)].map((color) => color.slice(0, 3));
  };
  // White is inverted to black first, then the corner is reddened.
  expect(await corner(true)).toEqual([
    [255, 0, 0],
    [0, 0, 0],
  ]);
  // The corner turns red first and is then inverted to cyan; the middle, still white, becomes
  // black.
  expect(await corner(false)).toEqual([
    [0, 255, 255],
    [0, 0, 0],
  ]);
});

test("a straight line takes effects and tilts", async () => {
  const stage = await createStage(240, 100);
  const { world, pixel } = stage;
  const { VectorPath, Size } = world.components;
  const line = addShape(world, {
    ...{ kind: GeometryKind.PATH, x: 20, y: 50, width: 200, height: 0 },
    stroke: { color: 0x0000ff, width: 20 },
  });
  // The path has no height: all that is seen is its stroke, from y 40 to 60.
  setComponent(world, line, VectorPath, { paths: [{ d: "M0 0 L200 0" }], w: 200, h: 0 });
  setComponent(world, line, Size, { width: 200, height: 0 });
  stage.draw();
  expect(pixel(120, 50)).toEqual([0, 0, 255, 255]);
  await addEffect(stage, line, "vignette", { amount: 1, size: 1, softness: 0, color: "#ff0000" });
  stage.draw();
  expect(pixel(24, 50).slice(0, 3)).toEqual([255, 0, 0]);
  expect(pixel(120, 50).slice(0, 3)).toEqual([0, 0, 255]);
  await addEffect(stage, line, "transform-3d", { rotateY: 60, perspective: 0 });
  stage.draw();
  // The cosine of 60 degrees is a half, so the 200 pixels shrink to 100 around x 120, from 70 to
  // 170. Column 60 is bare now, and 75 lies near the reddened end.
  expect(pixel(60, 50).slice(0, 3)).toEqual([255, 255, 255]);
  expect(pixel(75, 50).slice(0, 3)).toEqual([255, 0, 0]);
});

// The counts rest on the results that renderStepsOnce keeps, which it does only in realtime mode
// and without a graphics card.
test("an effect runs again when something that it shows has changed, and only then", async () => {
  const stage = await createStage(300, 200);
  const { world, canvas } = stage;
  const { Color, Cache, Computed, Culled, Position, Rotation } = world.components;
  const behind = addShape(world, { x: 0, y: 0, width: 90, height: 200, fill: 0x000000 });
  const layer = addShape(world, { x: 30, y: 30, width: 160, height: 100, fill: 0x3366aa });
  const child = addShape(world, { x: 20, y: 20, width: 30, height: 30, fill: 0xff9900, parent: layer });
  const other = addShape(world, { x: 220, y: 20, width: 30, height: 30, fill: 0x00ff00 });
  // Through this pane the backdrop becomes part of the picture that the effects get, so a change
  // behind the layer counts as well.
  const pane = addShape(world, { x: -20, y: 60, width: 80, height: 30, parent: layer });
  addFilter(stage, pane, EffectType.BACKGROUND_BLUR, 10);
  const vignette = await addEffect(stage, layer, "vignette", { amount: 0.6 });
  const grain = await addEffect(stage, layer, "grain", { animate: true });
  const adjustment = createEntity(world);
  attachComponent(world, adjustment, world.components.AdjustmentLayer);
  Computed.visibility[adjustment] = 1;
  await addEffect(stage, adjustment, "chromatic-aberration");
  const run = vi.spyOn(getEffectRenderer()!, "renderSteps");
  const shown = () => {
    // A second is longer than the 300 ms in which a result that has just changed is drawn anew
    // without being compared.
    world.timestamp.now += 1000;
    stage.draw();
    return world.ctx!.getImageData(0, 0, canvas.width, canvas.height).data.join();
  };
  const look = (effect: number, key: string, params: EffectParams) =>
    writeEffectParams(world, effect, getEffectByKey(key)!, params);
  // Changes stay in force from row to row, so the order matters: the time is changed while the
  // grain still moves, one row before it comes to rest. However many effects the layer has, they
  // go through renderSteps in one call.
  const changes: [name: string, change: () => void, runs: number][] = [
    ["nothing", () => {}, 0],
    ["another layer", () => setComponent(world, other, Position, { x: 240 }), 0],
    ["its place, by whole pixels", () => setComponent(world, layer, Position, { x: 33 }), 0],
    ["its colour", () => setComponent(world, Cache.fills[layer]![0]!, Color, 0x884422), 1],
    ["a layer in it", () => setComponent(world, child, Position, { x: 40 }), 1],
    ["what lies behind it", () => setComponent(world, behind, Position, { y: 120 }), 1],
    ["a value", () => look(vignette, "vignette", { amount: 0.9 }), 1],
    ["the time of one that moves", () => (Computed.localTime[layer] = 40), 1],
    ["that one's rest", () => look(grain, "grain", { animate: false }), 1],
    ["an adjustment layer", () => setAdjustmentTargets(world, adjustment, [layer]), 1],
    ["its turn", () => setComponent(world, layer, Rotation, 20), 1],
    ["the view", () => (world.camera = { a: 1.3, b: 0, c: 0, d: 1.3, e: 0, f: 0 }), 1],
    ["the resolution", () => (world.resolution = 0.75), 1],
  ];
  // The first draw stores only the look of the effects, the second also the pixels before and
  // after them.
  const settle = () => [shown(), shown()];
  settle();
  for (const [name, change, runs] of changes) {
    run.mockClear();
    change();
    const now = shown();
    expect([name, run.mock.calls.length]).toEqual([name, runs]);
    // Out of view, nothing is kept.
    attachComponent(world, layer, Culled, false);
    detachComponent(world, layer, Culled, false);
    // First it is seen that the effects stay the same; then the result is kept.
    const anew = [...settle(), shown()];
    // The count still holds the runs from the change itself. Of the three draws since then two run
    // the effects, and the third shows what was kept, which must not differ by a single pixel.
    expect([name, anew.every((picture) => picture === now), run.mock.calls.length]).toEqual([
      name,
      true,
      runs + 2,
    ]);
  }
  // In a film each frame is rendered anew, even if nothing has changed.
  world.mode = "offline-video";
  run.mockClear();
  shown();
  shown();
  expect(run).toHaveBeenCalledTimes(2);
});
