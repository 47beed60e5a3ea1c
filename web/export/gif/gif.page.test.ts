/*
 * Checks GIF export from both ends: whole scenes go through the encoder, while the writer, mapper
 * and palette are also fed made-up pixels directly. The results are decoded by the browser's own
 * ImageDecoder, so lengths, loops and colours are those a viewer would get. Expected lengths
 * follow from GIF delays being whole hundredths of a second.
 */
import { addClip, addScene, animate, createStage } from "@canvas/offline/testing";
import { deleteEntity, setComponent } from "@document/world/core";
import { expect, test } from "vitest";
import { createGifEncoder } from ".";
import { createGifMapper } from "./mapper";
import { addToHistogram, buildGifPalette, createColorHistogram, sampleStride } from "./palette";
import { createGifWriter } from "./writer";

/** Each frame's length in milliseconds, with the colours of some points, as the browser decodes them. */
async function read(gif: Blob, points: [number, number][] = []) {
  const decoder = new ImageDecoder({ data: await gif.arrayBuffer(), type: "image/gif" });
  // The number of frames is final only once all data has been decoded.
  await Promise.all([decoder.completed, decoder.tracks.ready]);
  const { frameCount, repetitionCount } = decoder.tracks.selectedTrack!;
  const frames = [];
  for (let frameIndex = 0; frameIndex < frameCount; frameIndex++) {
    const { image } = await decoder.decode({ frameIndex });
    const context = new OffscreenCanvas(image.displayWidth, image.displayHeight).getContext("2d")!;
    context.drawImage(image, 0, 0);
    const colours = points.map(([x, y]) => [...context.getImageData(x, y, 1, 1).data].join());
    // The decoder gives durations in microseconds.
    frames.push([image.duration! / 1000, ...colours]);
    image.close();
  }
  decoder.close();
  return { frames, repetitionCount };
}
const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0);

test("a GIF shows its scene for as long as it lasts, over and over", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { fill: 0xffffff, length: 30 });
  const square = addClip(world, scene, { width: 100, height: 100, fill: 0xff0000 }, 0, 30);
  // The square moves 300 across in 30 scene frames, so it covers the sampled point in the first
  // GIF frame and has left it by the second.
  animate(world, square, "position.x", { 0: 0, 30: 300 });
  const progress: number[] = [];
  const options = { scene, video: { fps: 15, resolution: 360 } };
  const job = await createGifEncoder(world, {
    ...options,
    onProgress: ({ progress: done, total }) => void progress.push(done / total),
  });
  const result = await job.render();
  if (result.type !== "success") throw new Error(JSON.stringify(result));
  const [from, to] = ["255,0,0,255", "255,255,255,255"];
  const { frames, repetitionCount } = await read(result.data as Blob, [[5, 50]]);
  expect(repetitionCount).toBe(Infinity);
  expect(frames.map(([, colour]) => colour)).toEqual([from, ...Array(14).fill(to)]);
  // A frame at 15 fps lasts 6.67 hundredths of a second, which no delay can hold. The lengths have
  // to differ from frame to frame for the sum to come out at exactly 1000 ms.
  expect(sum(frames.map(([ms]) => ms as number))).toBe(1000);
  expect([progress.every((share, i) => i === 0 || share >= progress[i - 1]!), progress.at(-1)]).toEqual([
    true,
    1,
  ]);
});

test("a GIF is that of the moment in which it was asked for", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { fill: 0xffffff, length: 10 });
  const square = addClip(world, scene, { width: 100, height: 100, fill: 0xff0000 }, 0, 10);
  const onProgress = ({ progress, total }: { progress: number; total: number }) => {
    // The total covers both passes, so a quarter of it lies in the middle of the first. The second
    // pass then has to render a scene that is gone from the world.
    if (progress > total / 4) deleteEntity(world, scene);
  };
  const job = await createGifEncoder(world, { scene, video: { fps: 10, resolution: 360 }, onProgress });
  // Moved after the job was created but before it renders: the film still has to show the square
  // at its old place.
  setComponent(world, square, world.components.Position, { x: 400 });
  const result = await job.render();
  if (result.type !== "success") throw new Error(JSON.stringify(result));
  const { frames } = await read(result.data as Blob, [[5, 50]]);
  expect(new Set(frames.map(([, colour]) => colour))).toEqual(new Set(["255,0,0,255"]));
  await expect(createGifEncoder(world, { scene })).rejects.toThrow("This scene was deleted");
});

test("a picture that lasts longer than a frame can tell is shown again", async () => {
  // One frame lasts 700 seconds, or 70,000 hundredths. A GIF delay has 16 bits and ends at 65,535,
  // so the picture is shown for 655,350 ms and again for the remaining 44,650 ms.
  const film = { width: 1, height: 1, fps: 1 / 700, palette: new Uint8Array(6), alpha: false };
  const writer = createGifWriter(film);
  // The result can be dropped, since a first picture is held until finish writes it.
  writer.frame(new Uint8Array(1));
  const { frames } = await read(new Blob([writer.header(), writer.finish()]));
  expect(frames).toEqual([[655_350], [44_650]]);
});

test("the page stays awake meanwhile, and a click cancels", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { fill: 0xffffff, length: 20_000 });
  let seen = 0;
  const job = await createGifEncoder(world, {
    scene,
    video: { fps: 30, resolution: 36 },
    onProgress({ progress }) {
      // The timer fires only if rendering gives the page a turn. Otherwise the export would run on
      // and the progress seen would pass 5000.
      if (progress && !seen) setTimeout(() => job.cancel());
      seen = progress;
    },
  });
  expect(await job.render()).toEqual({ type: "canceled" });
  expect(seen).toBeLessThan(5000);
});

test.each([
  ["an opaque", false],
  ["a clear", true],
])("%s GIF keeps every pixel, holds what repeats and adds no drift", async (_, alpha) => {
  const [width, height, fps] = [64, 48, 30];
  let seed = 7;
  // A seeded generator makes the same pictures on every run. Its products stay below 2^53, so they
  // are exact.
  const random = (below: number) => (seed = (seed * 48_271) % 2_147_483_647) % below;
  const palette = Uint8Array.from({ length: 3 * 200 }, () => random(256));
  const writer = createGifWriter({ width, height, fps, palette, alpha });
  const pictures = Array.from({ length: 4 }, () =>
    Uint8Array.from({ length: width * height }, () => random(200)),
  );
  // Only a corner changes.
  pictures[3] = pictures[2]!.slice();
  // Row 40, columns 50 to 59, which holds the sampled point at 55, 40. The other points show that
  // unchanged pixels stay as they were.
  pictures[3].fill(5, width * 40 + 50, width * 40 + 60);
  // Seven frames form four runs, which end after 2, 3, 6 and 7 frames. At 30 fps that is 6.67, 10,
  // 20 and 23.33 hundredths, rounded to 7, 10, 20 and 23, hence lengths of 70, 30, 100 and 30 ms.
  // Rounding the ends instead of the lengths keeps errors from adding up.
  const order = [0, 0, 1, 2, 2, 2, 3];
  const parts = [writer.header(), ...order.map((at) => writer.frame(pictures[at]!) ?? new Uint8Array())];
  const gif = new Blob([...parts, writer.finish()]);
  expect(writer.stats).toEqual({ frames: 7, written: 4 });
  const points: [number, number][] = [
    [0, 0],
    [63, 47],
    [55, 40],
    [30, 20],
  ];
  const { frames } = await read(gif, points);
  const colours = (picture: Uint8Array) =>
    points.map(([x, y]) => [...palette.subarray(3 * picture[y * width + x]!).subarray(0, 3), 255].join());
  expect(frames).toEqual([
    [70, ...colours(pictures[0]!)],
    [30, ...colours(pictures[1]!)],
    [100, ...colours(pictures[2]!)],
    [30, ...colours(pictures[3]!)],
  ]);
  expect(() => writer.frame(new Uint8Array(3))).toThrow("GIF frame has 3 pixels, expected 3072");
});

test("the palette keeps few colours as they are, and the nearest of many", () => {
  const paletteOf = (pixels: number[][], alpha = false) => {
    const histogram = createColorHistogram();
    addToHistogram(histogram, Uint8Array.from(pixels.flat()), 1, alpha);
    return buildGifPalette(histogram);
  };
  // The clear pixel adds nothing, and the colours come out in the order of their cells, not of the
  // pixels.
  expect([
    ...paletteOf(
      [
        [9, 20, 31, 255],
        [200, 0, 0, 255],
        [9, 20, 31, 0],
      ],
      true,
    ),
  ]).toEqual([9, 20, 31, 200, 0, 0]);
  expect([...paletteOf([[9, 20, 31, 0]], true)]).toEqual([0, 0, 0]);
  // 16 steps in each of three channels, 17 apart, put all 4096 colours into cells of their own,
  // far more than a palette holds.
  const ramp = Array.from({ length: 4096 }, (_, i) => [
    (i >> 8) * 17,
    ((i >> 4) & 15) * 17,
    (i & 15) * 17,
    255,
  ]);
  const palette = paletteOf(ramp);
  expect(palette.length).toBe(3 * 255);
  const indices = new Uint8Array(4096);
  createGifMapper(palette, { dither: false }).map(Uint8Array.from(ramp.flat()), 64, 64, indices);
  const errors = ramp.map((colour, at) =>
    Math.hypot(...[0, 1, 2].map((channel) => colour[channel]! - palette[3 * indices[at]! + channel]!)),
  );
  expect(sum(errors) / errors.length).toBeLessThan(25);
  // The second picture has 1.3 times the samples allowed, which rounds down to 1: every pixel is
  // looked at.
  expect([sampleStride(3840, 2160, 1_600_000), sampleStride(1920, 1080, 1_600_000)]).toEqual([7, 1]);
});
