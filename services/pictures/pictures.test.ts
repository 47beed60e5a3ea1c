/*
 * Checks describing and shrinking on pictures that sharp or a line of SVG makes on the spot. Calls
 * go through the public functions, so results and refusals also cross the border to the process
 * that opens the file.
 */
import sharp from "sharp";
import { expect, it } from "vitest";
import { describePicture, shrinkPicture } from ".";

const svg = (attributes: string, inside = "") =>
  Buffer.from(`<?xml version="1.0"?>\n<svg xmlns="http://www.w3.org/2000/svg" ${attributes}>${inside}</svg>`);

/** Red, with a blue right third. */
const flag = () =>
  sharp({ create: { width: 600, height: 300, channels: 3, background: "#e02010" } }).composite([
    {
      input: { create: { width: 200, height: 300, channels: 3, background: "#1030d0" } },
      left: 400,
      top: 0,
    },
  ]);

it("tells a picture's upright size, its colours and how it looks from afar", async () => {
  // Orientation 6 means a quarter turn, so 600 by 300 is seen as 300 by 600. Full quality keeps
  // the red within a step of what was drawn.
  const photo = await flag().withMetadata({ orientation: 6 }).jpeg({ quality: 100 }).toBuffer();
  const facts = await describePicture(photo);
  expect(facts).toMatchObject({ type: "image/jpeg", width: 300, height: 600 });
  expect(facts.colors.slice(0, 2)).toEqual([
    expect.stringMatching(/^#(df|e0|e1)2/),
    expect.stringMatching(/^#1/),
  ]);
  expect(Buffer.from(facts.thumbhash, "base64").length).toBeGreaterThan(5);
});

it.each(["png", "webp", "gif", "avif", "tiff"] as const)("reads %s files", async (format) => {
  const facts = await describePicture(await flag().toFormat(format).toBuffer());
  expect(facts).toMatchObject({ type: `image/${format}`, width: 600, height: 300 });
});

it("finds the colours of what is seen only", async () => {
  // Red, but with an alpha of 0. Only pixels above 127 count, so no colour is left.
  const clear = await sharp({ create: { width: 9, height: 9, channels: 4, background: "#ff000000" } })
    .png()
    .toBuffer();
  expect((await describePicture(clear)).colors).toEqual([]);
});

it("makes small copies upright, without places, and never larger than the picture", async () => {
  const photo = await flag()
    .withExif({ IFD0: { Copyright: "somebody" } })
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer();
  // The upright picture is 300 by 600; a longer side of 100 makes it 50 by 100.
  const copy = await shrinkPicture(photo, 100);
  expect(copy).toMatchObject({ type: "image/webp", width: 50, height: 100 });
  expect((await sharp(copy.bytes).metadata()).exif).toBeUndefined();
  expect(await shrinkPicture(photo, 5000, { type: "image/jpeg" })).toMatchObject({ width: 300, height: 600 });
});

it("draws vector pictures as large as asked, also those that name no size", async () => {
  // Only a viewBox, so it measures 24 by 12. For 800 pixels it is drawn at a density of 72 * 800 /
  // 24 = 2400, not blown up afterwards.
  const logo = svg('viewBox="0 0 24 12"', '<rect width="24" height="12" fill="#00aa44"/>');
  expect(await shrinkPicture(logo, 800, { type: "image/png" })).toMatchObject({ width: 800, height: 400 });
  expect((await describePicture(logo)).colors).toEqual(["#00aa44"]);
});

it("refuses what isn't a picture, is too large, or a vector picture where the caller wants none", async () => {
  const photo = await flag().png().toBuffer();
  // Gives null when nothing is refused, so that a missing refusal fails the comparison.
  const refusal = (bytes: Uint8Array, rules = {}) =>
    describePicture(bytes, rules).then(null, (error) => error.code);
  expect(await refusal(photo, { maxPixels: 1000 })).toBe("picture_too_large");
  // 8.1 billion pixels, refused by the limit that holds without any rule, before anything is
  // drawn.
  expect(await refusal(svg('width="90000" height="90000"'))).toBe("picture_too_large");
  expect(await refusal(svg('width="9" height="9"'), { noVectors: true })).toBe("vector_picture");
  // Half a file still begins like a PNG, so its type is recognised and reading it must fail.
  expect(await refusal(photo.subarray(0, photo.length / 2))).toBe("unreadable_picture");
  // Begins with "<" as SVG may, but holds no svg tag.
  expect(await refusal(Buffer.from("<html><p>Not found</p></html>"))).toBe("unreadable_picture");
  expect(await refusal(Buffer.alloc(0))).toBe("unreadable_picture");
});
