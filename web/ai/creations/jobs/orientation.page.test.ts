/*
 * Checks that photos whose header tells of a turn come back with their pixels turned, and that
 * other files are handed back unturned. It builds its own JPEGs: the canvas encodes two colours,
 * and hand-made header segments are spliced in right behind the two opening bytes. It needs a
 * browser's canvas and picture decoding.
 */
import { expect, it } from "vitest";
import { scanJpegHeader, straightenJpegOrientation } from "./orientation";

/** Says how the camera was held, as cameras write it. */
function exif(orientation: number, { type = 3, count = 1, isLittle = true } = {}): Uint8Array<ArrayBuffer> {
  const view = new DataView(new ArrayBuffer(4 + 6 + 8 + 2 + 12 + 4));
  view.setUint16(0, 0xffe1);
  // The length counts itself but not the marker: 36 bytes in all give 34.
  view.setUint16(2, view.byteLength - 2);
  for (const [at, letter] of [..."Exif"].entries()) view.setUint8(4 + at, letter.charCodeAt(0));
  view.setUint16(10, isLittle ? 0x4949 : 0x4d4d);
  view.setUint16(12, 42, isLittle);
  // Offsets count from the byte order mark at 10, so 8 puts the directory at 18.
  view.setUint32(14, 8, isLittle);
  view.setUint16(18, 1, isLittle);
  view.setUint16(20, 274, isLittle);
  view.setUint16(22, type, isLittle);
  view.setUint32(24, count, isLittle);
  view.setUint16(28, orientation, isLittle);
  return new Uint8Array(view.buffer);
}

const filler = (bytes: number) => {
  const part = new Uint8Array(2 + bytes);
  // The length includes its own two bytes, so it equals `bytes` and must stay below 65536.
  part.set([0xff, 0xe2, bytes >> 8, bytes & 255]);
  return part;
};

/** 40 by 30 pixels, red at the left and blue at the right, with these parts in front of the others. */
async function photo(...parts: Uint8Array<ArrayBuffer>[]): Promise<File> {
  const canvas = new OffscreenCanvas(40, 30);
  const context = canvas.getContext("2d")!;
  context.fillStyle = "red";
  context.fillRect(0, 0, 20, 30);
  context.fillStyle = "blue";
  context.fillRect(20, 0, 20, 30);
  const bytes = await (await canvas.convertToBlob({ type: "image/jpeg", quality: 1 })).arrayBuffer();
  return new File([bytes.slice(0, 2), ...parts, bytes.slice(2)], "a.jpg", {
    type: "image/jpeg",
    lastModified: 5,
  });
}

it("turns a photo upright that only says how it was held", async () => {
  // The camera's words stand behind more than is read at first.
  const padding = Array.from({ length: 5 }, () => filler(60_000));
  // Five fillers take 300,010 bytes, past the first read of 262,144, so the scan reports
  // truncation and a longer read follows.
  const given = await photo(...padding, exif(6));
  const result = await straightenJpegOrientation(given);
  expect(result).toMatchObject({ ok: true, straightened: true });
  const { file } = result as { file: File };
  expect(file).toMatchObject({ name: "a.jpg", type: "image/jpeg", lastModified: 5 });
  // A turn left in the new header would have viewers turn the picture again.
  expect(scanJpegHeader(new Uint8Array(await file.arrayBuffer()))).toMatchObject({
    orientation: null,
    frame: { width: 30, height: 40 },
  });
  const bitmap = await createImageBitmap(file);
  const context = new OffscreenCanvas(30, 40).getContext("2d")!;
  context.drawImage(bitmap, 0, 0);
  // Turn 6 brings the stored left edge to the top, so red is expected at (15, 5); thresholds allow
  // for JPEG loss.
  const [red, , blue] = context.getImageData(15, 5, 1, 1).data;
  expect([red! > 200, blue! < 60]).toEqual([true, true]);
});

// The fourth case holds a valid 6, so only its type rules it out.
it.each([
  ["upright ones", () => photo(exif(1, { isLittle: false }))],
  ["those that say nothing", () => photo()],
  ["an impossible turn", () => photo(exif(9))],
  ["a turn of another type", () => photo(exif(6, { type: 4 }))],
  ["other pictures", async () => new File(["x"], "a.png", { type: "image/png" })],
  ["what is no picture", async () => new File(["x"], "a.jpg", { type: "image/jpeg" })],
])("leaves %s as they are", async (_, make) => {
  const file = await make();
  expect(await straightenJpegOrientation(file)).toEqual({ ok: true, file, straightened: false });
});
