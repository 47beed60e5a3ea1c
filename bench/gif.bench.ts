import type { Comparison } from "./comparison";

const FRAMES = 90;

let frames: Promise<Uint8ClampedArray[]> | undefined;

/** Moving shapes, 480 × 270. */
async function pictures(): Promise<Uint8ClampedArray[]> {
  const { eachFrame, movingShapes } = await import("./film-scene");
  const { world, scene } = await movingShapes(60, FRAMES);
  const taken: Uint8ClampedArray[] = [];
  await eachFrame(world, { scene, video: { resolution: 270 } }, (pixels) => void taken.push(pixels));
  return taken;
}

let ourBytes = 0;

/** Makes a GIF of drawn frames, colours included. Ours must not be larger either. */
export default {
  peerName: "gifenc",
  atMost: 1,
  where: "page",
  async ours() {
    const { addToHistogram, buildGifPalette, createColorHistogram, sampleStride } = await import(
      "@export/gif/palette"
    );
    const { createGifMapper } = await import("@export/gif/mapper");
    const { createGifWriter } = await import("@export/gif/writer");
    const given = await (frames ??= pictures());
    const from = performance.now();
    const film = { width: 480, height: 270, fps: 30, alpha: false };
    const histogram = createColorHistogram();
    const stride = sampleStride(480, 270, 1_600_000);
    for (let at = 0; at < given.length; at += Math.ceil(given.length / 60)) {
      addToHistogram(histogram, given[at], stride, false);
    }
    const palette = buildGifPalette(histogram);
    const mapper = createGifMapper(palette, film);
    const writer = createGifWriter({ ...film, palette });
    const parts = [writer.header()];
    const indices = new Uint8Array(480 * 270);
    for (const pixels of given) {
      mapper.map(pixels, 480, 270, indices);
      const bytes = writer.frame(indices);
      if (bytes) parts.push(bytes);
    }
    parts.push(writer.finish());
    const ms = performance.now() - from;
    ourBytes = parts.reduce((size, part) => size + part.length, 0);
    return ms;
  },
  async peer() {
    const { GIFEncoder, quantize, applyPalette } = await import("gifenc");
    const given = await (frames ??= pictures());
    const from = performance.now();
    const gif = GIFEncoder();
    for (const pixels of given) {
      const palette = quantize(pixels, 256);
      gif.writeFrame(applyPalette(pixels, palette), 480, 270, { palette, delay: 33 });
    }
    gif.finish();
    const ms = performance.now() - from;
    const theirs = gif.bytes().length;
    if (ourBytes > theirs) throw new Error(`Our GIF is larger: ${ourBytes} bytes against ${theirs}`);
    return ms;
  },
} satisfies Comparison;
