/*
 * Runs the thumbnail, poster and waveform makers in a real browser page and judges them by the
 * size, type, numbers or error that comes out. Pictures are painted on the spot by `drawn` or
 * written as SVG text, while film and sound come from fixture files. Most calls share the signal
 * `never`; one test passes an aborted one.
 */
import { expect, test } from "vitest";
import { fixtureFile, pixelAt } from "../testing/fixtures";
import { createLimitedFetch, fitThumbnailSize, makePoster, makeThumbnail, makeWaveform } from ".";

/**
 * The controller is not kept, so nothing can abort this signal.
 */
const never = new AbortController().signal;

const drawn = async (width: number, height: number) => {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d")!;
  context.fillStyle = "#f00";
  context.fillRect(0, 0, width, height);
  return canvas.convertToBlob({ type: "image/png" });
};
const drawing = new Blob(
  [`<svg xmlns="http://www.w3.org/2000/svg" width="100" height="50"><rect width="9" height="9"/></svg>`],
  { type: "image/svg+xml" },
);

test("a large picture becomes small, a small one stays, and a drawing fills the box", async () => {
  const sizeOf = async (file: Blob, box?: number) => {
    const picture = await makeThumbnail(file, false, never, box);
    const { width, height } = await createImageBitmap(picture);
    return [picture.type, width, height];
  };
  // The usual box of 300 gives a scale of min(300 / 4000, 300 / 2000) = 0.075.
  expect(await sizeOf(await drawn(4000, 2000))).toEqual(["image/webp", 300, 150]);
  expect(await sizeOf(await drawn(100, 50), 480)).toEqual(["image/webp", 100, 50]);
  expect(await sizeOf(drawing, 480)).toEqual(["image/webp", 480, 240]);
  // 120 million pixels, above the limit of 100 million.
  expect(() => fitThumbnailSize(20_000, 6000)).toThrow("Thumbnail dimensions are unsupported.");
});

test("a film is shown by a picture of its first moments, with its shape and length", async () => {
  const film = await fixtureFile("frames.webm", "video/webm");
  const { picture, meta } = await makePoster(film, film.type, never, 160);
  expect(meta).toMatchObject({ tw: 160, th: 90 });
  expect(meta.duration).toBeCloseTo(10, 1);
  expect(meta.thumbhash).toMatch(/^[\w+/]{20,}=*$/);
  expect(pixelAt(await createImageBitmap(picture), 0.5, 0.5)[3]).toBe(255);
});

test("a sound is shown by how loud it is, however long it lasts", async () => {
  const { peaks, duration } = await makeWaveform(await fixtureFile("pulses.wav", "audio/wav"), never);
  expect(duration).toBeCloseTo(10, 1);
  // The peaks span the whole sound, some 205 a second here: second 0.25 is at index 51 and second
  // 9.75 at 1996.
  expect(peaks.length).toBe(2048);
  // It sounds in the first half of every second.
  expect([0.25, 0.75, 9.25, 9.75].map((second) => peaks[Math.floor((second / 10) * 2048)]! > 100)).toEqual([
    true,
    false,
    true,
    false,
  ]);
});

test.each([
  ["a damaged picture", "nonsense", "image/png", "Thumbnail image could not be decoded."],
  ["an empty file", "", "image/png", "Thumbnail image is too large."],
])("%s says so, and the next one is made", async (_, text, type, message) => {
  await expect(makePoster(new Blob([text]), type, never)).rejects.toThrow(message);
  const stopped = AbortSignal.abort(new Error("gone"));
  await expect(makePoster(await drawn(9, 9), "image/png", stopped)).rejects.toThrow("gone");
  // Neither the failure nor the abort before may hold up the next poster.
  expect((await makePoster(await drawn(9, 9), "image/png", never)).meta.ar).toBe(1);
});

test("reading ends where it was to end", async () => {
  const address = URL.createObjectURL(new Blob([new Uint8Array(100_000)]));
  // The body is read in here too, so a limit that strikes only while bytes arrive also rejects.
  const read = async (maxBytes: number, partialOnly?: boolean) =>
    (await (await createLimitedFetch(never, maxBytes, partialOnly)(address)).arrayBuffer()).byteLength;
  // The limit is inclusive: exactly 100,000 bytes pass, and a limit one byte lower rejects.
  expect(await read(100_000)).toBe(100_000);
  await expect(read(99_999)).rejects.toThrow();
  await expect(read(100_000, true)).rejects.toThrow("Thumbnail source is unavailable.");
});
