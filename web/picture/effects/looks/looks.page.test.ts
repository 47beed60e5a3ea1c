/*
 * Checks looks by the pixels they leave. The first test runs the shader's hash on a single pixel
 * and compares it with the TypeScript one; the others send a filled layer through a look on a
 * stage and read the canvas back. Where a test passes no parameters, its expected values rest on
 * the defaults of that look, so changing those can break it.
 */
import { addShape, createStage, type ShapeSketch } from "@canvas/run/stage.testing";
import { GeometryKind } from "@document/world/core";
import { expect, test } from "vitest";
import {
  addShaderEffect,
  chooseEffectEngine,
  type EffectParams,
  findLayerEffect,
  getEffectRenderer,
  presetEffectParams,
  writeEffectParams,
} from "..";
import { look } from "./kit/look";
import { LOOK_SHADER_PRELUDE } from "./kit/program";
import { HASH_GLSL, hash2 } from "./kit/random";

const SIDE = 1080;
const PAPER = [0x0e, 0x0e, 0x10, 255];
const INK = [0xec, 0xe7, 0xda, 255];
/**
 * What shows where a look draws nothing: the white ground, not transparency.
 */
const CLEAR = [255, 255, 255, 255];

/** A layer of 1080 pixels, which sizes are given for, seen through one look. Black fills stand on white ground. */
async function throughLook(
  key: string,
  changes: EffectParams,
  fill: number,
  { kind, inside = [] }: { kind?: GeometryKind; inside?: ShapeSketch[] } = {},
) {
  const stage = await createStage(SIDE, SIDE);
  const layer = addShape(stage.world, { kind, width: SIDE, height: SIDE, fill });
  for (const shape of inside) addShape(stage.world, { ...shape, parent: layer });
  const definition = findLayerEffect(key)!;
  const params = presetEffectParams(definition, { name: "", params: changes });
  const effect = addShaderEffect(stage.world, layer, definition);
  writeEffectParams(stage.world, effect, definition, params);
  // Preparing is awaited but drawing is not, so a shader has to be ready before the stage is
  // drawn.
  if (chooseEffectEngine(definition, params) === "gpu") await getEffectRenderer()!.prepare(definition);
  stage.draw();
  const { data } = stage.world.ctx!.getImageData(0, 0, SIDE, SIDE);
  // Four bytes per pixel, copied into a plain array that `toEqual` can compare with the constants.
  const pixel = (x: number, y: number) => [...data.subarray(4 * (y * SIDE + x), 4 * (y * SIDE + x) + 4)];
  return { ...stage, pixel };
}

test("shaders scatter by the same numbers", async () => {
  // Includes negative numbers and both ends of the 32-bit range, where shader and script
  // arithmetic could part.
  const cases = [
    [0, 0],
    [1, 2],
    [-3, 7],
    [2 ** 31 - 1, -(2 ** 31)],
    [7919 * 5000, 3],
    [123456789, -987654321],
  ];
  const renderer = getEffectRenderer()!;
  for (const [index, [a, b]] of cases.entries()) {
    // `>>> 0` writes a negative number as the unsigned one with the same bits, -3 as 4294967293u,
    // and `int` turns it back. The 24 bits of the result are spread over red, green and blue,
    // eight each, as one channel could not hold them.
    const definition = {
      ...look("Film"),
      ...{ key: `hash ${index}`, label: "", description: "", image: null, params: [], presets: [] },
      fragment: `${LOOK_SHADER_PRELUDE}${HASH_GLSL}
void main() {
  int bits = int(hash2(int(${a >>> 0}u), int(${b >>> 0}u)) * 16777216.0);
  fragColor = vec4(ivec4(bits >> 16, (bits >> 8) & 255, bits & 255, 255)) / 255.0;
}`,
    };
    await renderer.prepare(definition);
    const size = { width: 1, height: 1, deviceScale: 1, timeSeconds: 0, uniforms: {}, image: null };
    const { canvas, sx, sy } = renderer.render({ def: definition, ...size })!;
    const ctx = new OffscreenCanvas(1, 1).getContext("2d")!;
    ctx.drawImage(canvas, sx, sy, 1, 1, 0, 0, 1, 1);
    const [high, middle, low] = ctx.getImageData(0, 0, 1, 1).data;
    expect((high << 16) | (middle << 8) | low, `${a}, ${b}`).toBe(Math.floor(hash2(a, b) * 2 ** 24));
  }
});

test("a grey layer is dithered into squares of two inks", async () => {
  const { pixel } = await throughLook("dither", {}, 0x808080);
  const seen = new Set<string>();
  for (let y = 0; y < SIDE; y += 3) {
    for (let x = 0; x < SIDE; x += 3) {
      const dot = pixel(x, y);
      seen.add(`${dot}`);
      // Opposite corners of each 3-pixel square must agree.
      expect(pixel(x + 2, y + 2)).toEqual(dot);
    }
  }
  expect([...seen].sort()).toEqual([`${PAPER}`, `${INK}`].sort());
});

test("a white layer is all ink, whichever way it is dithered", async () => {
  for (const algo of ["Bayer 4", "Atkinson"]) {
    const { pixel } = await throughLook("dither", { algo }, 0xffffff);
    for (let at = 0; at < SIDE; at += 7) expect(pixel(at, (at * 31) % SIDE), algo).toEqual(INK);
  }
});

test("scanlines darken the lower half of each period", async () => {
  const { pixel } = await throughLook("scanlines", { amount: 0.5, pitch: 8 }, 0xffffff);
  for (let y = 0; y < 32; y++) {
    const [level] = pixel(500, y);
    // No byte is exactly 127.5, so both 127 and 128 pass.
    expect(Math.abs(level - (y % 8 < 4 ? 255 : 127.5)), `row ${y}`).toBeLessThanOrEqual(0.5);
  }
});

test("tiles of a round layer of one colour show no seams, and no dark edge", async () => {
  const tiles = { mCell: 19, mNumDensity: 0, mBoxes: 0 };
  const { pixel } = await throughLook("mosaic", tiles, 0x3366cc, { kind: GeometryKind.ELLIPSE });
  for (let step = 0; step < 720; step++) {
    // Odd steps look 3 pixels inside the rim; even ones move outwards from the middle, up to 359.
    // As `step` is taken in radians, the angles scatter all around.
    const radius = step % 2 ? SIDE / 2 - 3 : step / 2;
    const at = (part: number) => Math.floor(SIDE / 2 + radius * part);
    const seen = pixel(at(Math.cos(step)), at(Math.sin(step)));
    for (const [part, level] of [0x33, 0x66, 0xcc].entries()) {
      expect(Math.abs(seen[part] - level), `${step}`).toBeLessThanOrEqual(1);
    }
  }
});

test("marks are as large as the layer is bright", async () => {
  const black = await throughLook("sample", {}, 0);
  for (let at = 0; at < SIDE; at += 5) expect(black.pixel(at, 6)).toEqual(CLEAR);
  const grey = await throughLook("sample", {}, 0x808080);
  // At middle grey the marks leave a gap: 6 and 18 lie in marks, 12 between them.
  expect([grey.pixel(6, 6), grey.pixel(12, 6), grey.pixel(18, 6)]).toEqual([INK, CLEAR, INK]);
});

test("a layer that stands still shows its marked regions at once", async () => {
  // Places are top left corners, so both centres are at height 500 (420 + 80 and 450 + 50), and
  // the line between them passes (560, 500).
  const discs = [
    { kind: GeometryKind.ELLIPSE, x: 200, y: 420, width: 160, height: 160, fill: 0xffffff },
    { kind: GeometryKind.ELLIPSE, x: 750, y: 450, width: 100, height: 100, fill: 0xffffff },
  ];
  const { pixel } = await throughLook("track", {}, 0, { inside: discs });
  const isMarked = (x: number, y: number) => {
    for (let dy = -3; dy <= 3; dy++) {
      for (let dx = -3; dx <= 3; dx++) {
        // Black and white have equal red and blue, so neither counts. Searching 7 by 7 pixels
        // allows for lines that are thin or slightly off.
        const [red, , blue] = pixel(x + dx, y + dy);
        if (red > blue + 15) return true;
      }
    }
    return false;
  };
  // The corners of both, the line between them, and nothing beside it.
  expect([isMarked(200, 420), isMarked(746, 446), isMarked(560, 500), isMarked(560, 600)]).toEqual([
    true,
    true,
    true,
    false,
  ]);
});
