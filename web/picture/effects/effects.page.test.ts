/*
 * Draws small stages with layer effects in a real browser and checks single pixels or whole
 * pictures. Most tests put an effect on a shape, overwrite its parameters, wait until the shared
 * renderer has its program ready, and draw; the last two hand a picture to a renderer directly.
 * Drawing is synchronous and can't wait for a program, so prepare has to be awaited before it.
 * Where a test changes times or motion by hand, it also has to bring the computed values up to
 * date before it draws again.
 */
import { animate } from "@canvas/offline/testing";
import { addShape, createStage, type ShapeSketch } from "@canvas/run/stage.testing";
import { setKeyframe } from "@document/keyframes";
import { runFrameSystem } from "@document/loop";
import { appendChild, attachComponent, createEntity, StrokeAlign, setComponent } from "@document/world/core";
import { evaluateEntityMotion } from "@picture/render/motion";
import { expect, test, vi } from "vitest";
import {
  addShaderEffect,
  buildGpuUniforms,
  findLayerEffect,
  getEffectByKey,
  getEffectRenderer,
  LAYER_EFFECTS,
  removeShaderEffect,
  setAdjustmentTargets,
  writeEffectParams,
} from ".";
import { BLUR_SAMPLER } from "./kinds/layer-program";
import { Cut, WebGlEffectRenderer } from "./webgl/renderer";

async function layerWithEffect(
  key: string,
  params: Record<string, number | string> = {},
  sketch: ShapeSketch = {},
) {
  const stage = await createStage(200, 200);
  // The sketch is spread last, so a test can replace the size or the place and, with an undefined
  // fill, take the colour away. Otherwise the layer covers 40 to 140 both ways.
  const layer = addShape(stage.world, { x: 40, y: 40, width: 100, height: 100, fill: 0x3366cc, ...sketch });
  const definition = getEffectByKey(key)!;
  const effect = addShaderEffect(stage.world, layer, definition);
  // This replaces the whole record that addShaderEffect stored, so the first preset's values are
  // spread in below the test's own. The preset's name goes with it.
  writeEffectParams(stage.world, effect, definition, { ...definition.presets[0].params, ...params });
  await getEffectRenderer()!.prepare(definition);
  stage.draw();
  return { ...stage, layer, effect, definition };
}

test("a vignette darkens the corners of its layer and nothing around it", async () => {
  const { pixel } = await layerWithEffect("vignette", { amount: 1, size: 1 });
  // The middle keeps its exact colour. Two pixels inside the corner blue falls from 204 to below
  // 60, and two pixels outside it the ground is still white.
  expect(pixel(90, 90)).toEqual([0x33, 0x66, 0xcc, 255]);
  expect(pixel(42, 42)[2]).toBeLessThan(60);
  expect(pixel(38, 38)).toEqual([255, 255, 255, 255]);
});

test.each(["rgb-split", "chromatic-aberration", "edge-blur", "spectrum-split"])(
  "a layer of one colour keeps it up to its edges: %s",
  async (key) => {
    const { pixel } = await layerWithEffect(key);
    // With edges at 40 and 140, 41 and 138 lie just inside them. Each of the four sides is looked
    // at near both of its ends and in its middle.
    for (const at of [41, 90, 138]) {
      for (const [x, y] of [
        [41, at],
        [138, at],
        [at, 41],
        [at, 138],
      ]) {
        const colour = pixel(x, y).map((value, part) => Math.abs(value - [0x33, 0x66, 0xcc, 255][part]));
        // Alpha is compared as well, so an edge that turns transparent fails just as one with a
        // colour fringe does.
        expect(Math.max(...colour), `${x}, ${y}`).toBeLessThanOrEqual(2);
      }
    }
  },
);

test("a blur of its edges leaves a small layer its border, and no step in it", async () => {
  const stroke = { color: 0x00cc00, width: 10, align: StrokeAlign.INSIDE };
  const { pixel } = await layerWithEffect(
    "edge-blur",
    { intensity: 0.85, reach: 0.75 },
    { width: 160, height: 120, fill: 0xff0000, stroke },
  );
  // Walks down the diagonal from 41 to 110, out of the green border and into the red fill, whose
  // green is 0.
  const greens = Array.from({ length: 70 }, (_, at) => pixel(41 + at, 41 + at)[1]);
  expect(greens[0]).toBeGreaterThan(150);
  expect(greens.at(-1)).toBe(0);
  // An unblurred border would drop from 204 to 0 between two neighbours. The last value has no
  // neighbour and is compared with 0, which the line above has shown it to be.
  expect(Math.max(...greens.map((value, at) => Math.abs(value - (greens[at + 1] ?? 0))))).toBeLessThan(20);
});

test("a lens keeps what stands at the ends of a layer without a frame, such as a line of letters", async () => {
  const { world, layer, draw, pixel } = await layerWithEffect(
    "lens-distortion",
    { amount: 0.9 },
    { x: 10, width: 180, height: 30, fill: undefined },
  );
  // The squares stand at 10 to 18 and 182 to 190 on the stage, at the very ends of the layer. They
  // come after the helper's own draw, which is why another one follows.
  for (const x of [0, 172]) addShape(world, { x, y: 11, width: 8, height: 8, fill: 0xcc3333, parent: layer });
  draw();
  const isRed = (x: number) => pixel(x, 55)[1] < 100;
  // The lens pulls both squares towards the middle at 100, so they are looked for at 24 and 172,
  // where neither was before. Cutting off the layer's ends would lose them.
  expect([24, 100, 172].map(isRed)).toEqual([true, false, true]);
});

test("a line around a layer keeps its colour, too", async () => {
  const stroke = { color: 0xffcc00, width: 10, align: StrokeAlign.OUTSIDE };
  const { pixel } = await layerWithEffect("rgb-split", {}, { stroke });
  // The line takes up the 10 pixels outside the layer: 30 to 40 on the left and 140 to 150 below.
  // Both points are inside it.
  expect([pixel(35, 90), pixel(90, 144)]).toEqual(Array(2).fill([0xff, 0xcc, 0, 255]));
});

// The second number is how far a channel may differ. Upright or at a quarter turn that is 1; at 20
// degrees, where the edges cut across pixels, it is 30.
test.each([
  [0, 1],
  [90, 1],
  [20, 30],
])("an effect of no strength leaves the picture as it is, turned by %d degrees", async (turn, most) => {
  const { world, canvas, draw, effect, layer } = await layerWithEffect("vignette", { amount: 0 });
  const drawn = () => world.ctx!.getImageData(0, 0, canvas.width, canvas.height).data;
  setComponent(world, layer, world.components.Rotation, turn);
  draw();
  // getImageData returns a copy, so this picture outlasts the next draw.
  const through = drawn();
  // The same layer at the same turn, now without the effect, is what the first picture is measured
  // against.
  removeShaderEffect(world, effect);
  draw();
  const off = Array.from(drawn(), (value, at) => Math.abs(value - through[at]));
  expect(off.filter((value) => value > most)).toEqual([]);
});

test("an adjustment layer lends its effects and its opacity, once", async () => {
  const { world, draw, pixel } = await createStage(200, 200);
  const { AdjustmentLayer, Appearance, Computed } = world.components;
  const target = addShape(world, { x: 40, y: 40, fill: 0xff0000 });
  setComponent(world, target, Appearance, { opacity: 0.8 });
  const adjustment = createEntity(world);
  attachComponent(world, adjustment, AdjustmentLayer);
  setComponent(world, adjustment, Appearance, { opacity: 0.5 });
  Computed.visibility[adjustment] = 1;
  // The target is named twice, and the adjustment layer names itself. Counted twice, its opacity
  // would give 0.8 × 0.5 × 0.5 × 255 = 51.
  setAdjustmentTargets(world, adjustment, [target, target, adjustment]);
  // A film has no white ground, so the layer's own opacity can be read from the alpha of the
  // picture.
  world.mode = "offline-video";
  const alpha = () => {
    draw();
    return pixel(90, 90)[3];
  };
  // 0.8 × 0.5 × 255 = 102.
  expect(Math.abs(alpha() - 102)).toBeLessThan(2);
  const vignette = findLayerEffect("vignette")!;
  await getEffectRenderer()!.prepare(vignette);
  addShaderEffect(world, adjustment, vignette, vignette.presets[1]);
  // In the middle the effect must not alter the opacity, nor have it applied a second time.
  expect(Math.abs(alpha() - 102)).toBeLessThan(2);
  // The corner is dark now.
  expect(pixel(43, 43)[0]).toBeLessThan(120);
});

test("effects come back by themselves when the graphics card was lost", async () => {
  const { draw, pixel, definition } = await layerWithEffect("vignette", { amount: 1, size: 1 });
  const renderer = getEffectRenderer()!;
  // Asking a canvas again for the same kind of context returns the one that it has, so this loses
  // the context that the renderer draws with.
  const context = renderer.canvas.getContext("webgl2")!.getExtension("WEBGL_lose_context")!;
  const isDark = () => {
    draw();
    return pixel(42, 42)[2] < 60;
  };
  expect(isDark()).toBe(true);
  // The listener has to be there before the context is lost, or the event could be missed.
  const lost = new Promise((resolve) => renderer.canvas.addEventListener("webglcontextlost", resolve));
  context.loseContext();
  await lost;
  // The browser restores only what it has finished losing.
  await new Promise((resolve) => setTimeout(resolve));
  // Without its program the layer is still drawn, only without the vignette, and the draw doesn't
  // throw.
  expect(isDark()).toBe(false);
  context.restoreContext();
  // The restoring goes on after restoreContext returns, so the program is awaited again. Nothing
  // is done to the effect itself.
  await renderer.prepare(definition);
  expect(isDark()).toBe(true);
});

test("copies stand a step apart, show their own times, and leave the pointer to the layer itself", async () => {
  const { world, draw, pixel } = await createStage(200, 400);
  const { Cache, Computed, Playback } = world.components;
  const layer = addShape(world, { x: 0, y: 0, width: 40, height: 40, fill: 0xcc3333 });
  animate(world, layer, "position.x", { 0: 0, 30: 150 });
  // The ground may change with the colour, which is why it is that of now in all copies.
  animate(world, Cache.fills[layer][0], "color", { 0: 0xeeeeee, 30: 0xcc3333 });
  setComponent(world, layer, Playback, { playing: 0, loop: 0, speed: 1 });
  const repeat = findLayerEffect("repeat")!;
  const effect = addShaderEffect(world, layer, repeat);
  // The delay is in seconds: 0.5 of them are 15 frames.
  writeEffectParams(world, effect, repeat, { ...repeat.presets[0].params, stepY: 100, delay: 0.5 });
  Computed.localTime[layer] = 30;
  // The local time was set by hand, so the motion system has to run before the computed position
  // follows it.
  runFrameSystem(world, "motion");
  draw();
  const isRed = (x: number, y: number) => pixel(x, y)[1] < 100;
  // At 30 frames a second each copy is 15 frames behind the one above it.
  expect([isRed(170, 20), isRed(95, 120), isRed(20, 220), isRed(20, 320)]).toEqual([true, true, true, true]);
  // The first two points would be red if the copies shared one time: at frame 30 the layer is at
  // 150, the next copy, at frame 15, at 75. The third lies in the gap between two rows.
  expect([isRed(95, 20), isRed(170, 120), isRed(20, 160)]).toEqual([false, false, false]);
  // Working out the copies' earlier times must not leave one of them behind as the layer's own
  // position.
  expect(Computed.positionX[layer]).toBe(150);
  // Cut at this moment, its second half goes on as before.
  setComponent(world, layer, world.components.Trim, { start: 30, end: 60 });
  // The copies need frames 15 and 0, which lie before the trim's start at 30 and still have to be
  // found.
  Computed.localTime[layer] = 30;
  runFrameSystem(world, "motion");
  draw();
  expect([isRed(170, 20), isRed(95, 120), isRed(20, 220)]).toEqual([true, true, true]);
  // The pointer finds one region, however many copies are drawn.
  expect(world.hitRegions.filter(({ target }) => target.id === layer)).toHaveLength(1);
});

test("a row that is repeated down is seen whole where its first square is out of view", async () => {
  const { world, draw, pixel } = await createStage(300, 250);
  const { Group } = world.components;
  const repeat = findLayerEffect("repeat")!;
  // Wraps a layer in a group with a repeat and returns the group, so that calls can be nested: the
  // inner one makes a row, the outer one sets that row down several times.
  const repeated = (child: number, direction: string) => {
    const group = createEntity(world);
    attachComponent(world, group, Group);
    appendChild(world, child, group);
    const effect = addShaderEffect(world, group, repeat);
    writeEffectParams(world, effect, repeat, {
      ...repeat.presets[0].params,
      ...{ direction, stepX: 70, stepY: 50, delay: 0 },
    });
    return group;
  };
  repeated(repeated(addShape(world, { width: 30, height: 30, fill: 0xcc3333 }), "Across"), "Down");
  const rows = () => {
    draw();
    // Only the second picture is looked at, so whatever was kept from the first is in use by then.
    draw();
    return [15, 65, 115, 165, 215].map((y) => [0, 70, 140].every((x) => pixel(x + 55, y)[1] < 100));
  };
  world.camera = { ...world.camera, e: 40, f: 0 };
  expect(rows()).toEqual(Array(5).fill(true));
  // With steps of 70 the columns now start at -100, -30, 40, 110 and 180. The same points that
  // fell on the first three squares fall on the third to the fifth, and the first two are out of
  // view.
  world.camera = { ...world.camera, e: -100, f: 0 };
  expect(rows()).toEqual(Array(5).fill(true));
});

test("copies of a group stay where they are while something flies in it", async () => {
  const { world, draw, pixel } = await createStage(400, 100);
  const repeat = findLayerEffect("repeat")!;
  const group = createEntity(world);
  attachComponent(world, group, world.components.Group);
  const card = addShape(world, { width: 30, height: 30, fill: 0xcc3333 });
  // From frame 0 to 30 this square goes from 10 to 80, so the group's right end moves from 30 to
  // 100. Copies placed by the group's size at the moment would move along.
  const flying = addShape(world, { x: 10, y: 40, width: 20, height: 20, fill: 0x3333cc });
  for (const layer of [card, flying]) appendChild(world, layer, group);
  for (const [time, value] of [[0, 10] as const, [30, 80] as const])
    setKeyframe(world, flying, "position.x", { time, value });
  const effect = addShaderEffect(world, group, repeat);
  writeEffectParams(world, effect, repeat, { ...repeat.presets[0].params, direction: "Across", delay: 0 });
  const cardsAt = (time: number) => {
    world.components.Computed.localTime[flying] = time;
    evaluateEntityMotion(world, flying);
    // Samples every tenth pixel at a height of 15, which crosses the cards but not the flying
    // squares, whose top is at 40. White fails by its green, blue by its red.
    draw();
    return Array.from(
      { length: 40 },
      (_, at) => pixel(at * 10 + 5, 15)[0] > 150 && pixel(at * 10 + 5, 15)[1] < 100,
    );
  };
  const cards = cardsAt(0);
  // A card 30 wide takes up three samples, so twelve of them are four cards.
  expect(cards.filter(Boolean)).toHaveLength(12);
  expect([cardsAt(15), cardsAt(30)]).toEqual([cards, cards]);
});

test("a group drawn once for all its copies looks like one drawn each time", async () => {
  const { world, canvas, draw } = await createStage(300, 200);
  const { Group, Position } = world.components;
  const group = createEntity(world);
  attachComponent(world, group, Group);
  setComponent(world, group, Position, { x: 20, y: 30 });
  for (let i = 0; i < 5; i++) {
    // Five times 0x224466 is 0xab55fe, still a valid colour, so each shape has its own.
    addShape(world, { x: i * 8, y: i * 5, width: 8, height: 5, fill: 0x224466 * (i + 1), parent: group });
  }
  const repeat = findLayerEffect("repeat")!;
  // If no preset had this name, find would give undefined, and the effect would quietly start from
  // its first preset.
  addShaderEffect(
    world,
    group,
    repeat,
    repeat.presets.find(({ name }) => name === "Brick"),
  );
  const drawn = () => world.ctx!.getImageData(0, 0, canvas.width, canvas.height).data;
  draw();
  const fromAtlas = drawn();
  world.mode = "offline-video";
  // Clears the white ground of the first picture, which would otherwise remain below the film's.
  world.ctx!.reset();
  draw();
  const oneByOne = drawn();
  let differing = 0;
  // The editor's ground is white, a film has none.
  for (let at = 0; at < oneByOne.length; at += 4) {
    // Only pixels that are opaque in the film count, as half-covered ones are mixed with white in
    // the editor. Of those, red is compared.
    if (oneByOne[at + 3] === 255 && Math.abs(oneByOne[at] - fromAtlas[at]) > 2) differing++;
  }
  // An empty film would have no differing pixels either. A copy has five shapes of 40 pixels, so
  // 2000 opaque ones take more than ten copies.
  expect(oneByOne.filter((value, at) => at % 4 === 3 && value === 255).length).toBeGreaterThan(2000);
  expect(differing).toBe(0);
});

test("effects that say so leave each pixel as opaque as it was", async () => {
  const renderer = getEffectRenderer()!;
  const source = new OffscreenCanvas(64, 64);
  const context = source.getContext("2d")!;
  const fading = context.createLinearGradient(0, 0, 64, 40);
  fading.addColorStop(0, "#2060ff00");
  fading.addColorStop(1, "#ffa040");
  context.fillStyle = fading;
  context.fillRect(8, 8, 48, 48);
  // Cuts the 64 by 64 picture out at the given place and keeps each fourth byte, its alpha.
  const alphas = (from: CanvasImageSource, x = 0, y = 0) => {
    const copy = new OffscreenCanvas(64, 64).getContext("2d")!;
    copy.drawImage(from, x, y, 64, 64, 0, 0, 64, 64);
    return copy.getImageData(0, 0, 64, 64).data.filter((_, at) => at % 4 === 3);
  };
  const before = alphas(source);
  // The square starts 8 pixels in from each side, and 8 / 64 = 0.125.
  const inset = [0.125, 0.125, 0.125, 0.125] as const;
  for (const definition of LAYER_EFFECTS.filter(({ keepsAlpha }) => keepsAlpha)) {
    await renderer.prepare(definition);
    const uniforms = buildGpuUniforms(definition, definition.presets.at(-1)!.params);
    const step = { definition, uniforms, inset, fills: true, solid: true, cut: Cut.COVERED, seconds: 1 };
    // The result may stand anywhere on the renderer's canvas, so its place is passed on when the
    // alphas are read.
    const { canvas, sx, sy } = renderer.renderSteps(source, { w: 64, h: 64, renderScale: 1 }, [step])!;
    const after = alphas(canvas, sx, sy);
    // The empty border is compared too, so an effect that spills over the square's edge fails.
    const farthest = after.reduce((most, alpha, at) => Math.max(most, Math.abs(alpha - before[at])), 0);
    expect(farthest, definition.key).toBeLessThanOrEqual(1);
  }
});

test("each program is told all that it reads, and reads each parameter that it is given", async () => {
  // A renderer of its own has looked up no names yet, so the spy sees the lookups of each program.
  const renderer = new WebGlEffectRenderer();
  const gl = renderer.canvas.getContext("webgl2")!;
  const asked = vi.spyOn(gl, "getUniformLocation");
  // The picture stays blank, as only the names of the uniforms matter here.
  const source = new OffscreenCanvas(8, 8);
  source.getContext("2d");
  for (const definition of LAYER_EFFECTS.filter(({ fragment }) => fragment)) {
    const { key, params, presets, fragment, mipmaps } = definition;
    await renderer.prepare(definition);
    expect(renderer.isBroken(definition), `${key} can't be compiled: see the console`).toBe(false);
    const uniforms = buildGpuUniforms(definition, presets[0].params);
    const step = {
      definition,
      uniforms,
      inset: [0, 0, 0, 0],
      fills: true,
      solid: true,
      cut: 0,
      seconds: 0,
    } as const;
    // Forgets what was asked before, so that the calls read below belong to this one render.
    asked.mockClear();
    renderer.renderSteps(source, { w: 8, h: 8, renderScale: 1 }, [step]);
    const program = asked.mock.calls[0]![0];
    const told = asked.mock.calls.map(([, name]) => name);
    // Only uniforms that the linked program really uses are active; one that is declared but
    // unused isn't listed. Arrays are listed with [0] after their name, which is cut off to match
    // the parameters.
    const read = Array.from({ length: gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS) }, (_, at) =>
      gl.getActiveUniform(program, at)!.name.replace("[0]", ""),
    );
    expect(
      read.filter((name) => !told.includes(name)),
      `${key} has no parameter for`,
    ).toEqual([]);
    // Parameters without a uniform aren't meant for the program and are left out.
    const unread = params.filter(({ uniform }) => uniform && !read.includes(uniform));
    expect(
      unread.map(({ uniform }) => uniform),
      `${key} doesn't read`,
    ).toEqual([]);
    if (String(fragment).includes(BLUR_SAMPLER))
      expect(mipmaps, `${key} blurs, and needs mipmaps`).toBe(true);
  }
});
