/*
 * Feeds the header reader with tiny hand-made files that are zero except for the bytes it looks
 * at, and compares width and height, or null.
 */
import { expect, test } from "vitest";
import { readImageHeaderSize } from "./image-header";

const bytes = (length: number, parts: Record<number, number[] | string>) => {
  const made = new Uint8Array(length);
  for (const [at, part] of Object.entries(parts)) {
    made.set(typeof part === "string" ? [...part].map((c) => c.charCodeAt(0)) : part, Number(at));
  }
  return made;
};

// The JPEG's first segment begins at 2 and has length 8, so the next marker stands at 2 + 2 + 8 =
// 12. The lossless WebP packs 99 and 5, each one less than the side.
test.each([
  ["a PNG", bytes(24, { 0: [137, 80, 78, 71], 16: [0, 0, 3, 32, 0, 0, 4, 0] }), [800, 1024]],
  ["a GIF", bytes(10, { 0: "GIF89a", 6: [44, 1, 10, 0] }), [300, 10]],
  ["a WebP with features", bytes(30, { 0: "RIFF", 8: "WEBPVP8X", 24: [255, 15, 0, 9, 0, 0] }), [4096, 10]],
  ["a lossless WebP", bytes(30, { 0: "RIFF", 8: "WEBPVP8L", 21: [99, 64, 1, 0] }), [100, 6]],
  [
    "a JPEG behind its metadata",
    bytes(40, { 0: [255, 216, 255, 225, 0, 8], 12: [255, 192, 0, 17, 8, 2, 0, 5, 0] }),
    [1280, 512],
  ],
  ["a JPEG with a broken segment", bytes(40, { 0: [255, 216, 255, 225, 0, 1] }), null],
  ["something else", bytes(40, { 0: "hello" }), null],
])("%s tells its size", (_name, header, size) => {
  const told = readImageHeaderSize(header);
  expect(told && [told.width, told.height]).toEqual(size);
});
