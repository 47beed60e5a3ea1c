/*
 * Runs small bitmaps through the tint and crop steps and checks sizes, corner pixels and which
 * canvas comes back. One set of prepared steps lives through each test, so that a repeated call
 * can find its earlier canvas. The last checks work on sizes alone, without drawing.
 */
import { pixelAt } from "@picture/media/testing/fixtures";
import type { SlotCrop } from "@picture/paint";
import { expect, test } from "vitest";
import { type SlotLook, writeSlotCrops, writeSlotLooks, writeSlotTints } from "../slots/edits";
import { applySlotCrops, applySlotTints, editedSizes, preparePictures } from "./slot-pictures";

/** A blue picture whose top left corner is red. */
async function picture(width: number, height: number): Promise<ImageBitmap> {
  const context = new OffscreenCanvas(width, height).getContext("2d")!;
  context.fillStyle = "blue";
  context.fillRect(0, 0, width, height);
  context.fillStyle = "red";
  context.fillRect(0, 0, width / 4, height / 4);
  return createImageBitmap(context.canvas);
}
const [RED, BLUE] = [
  [255, 0, 0, 255],
  [0, 0, 255, 255],
];

// Each row gives the settings, the expected size and the pixels near the top left and bottom
// right. Three quarter turns bring the red corner to the bottom left, and the mirroring, which
// acts after the turn, to the bottom right. At a height of 100, 9:16 is 56.25 wide, rounded to 56.
test.each<
  [string, { look?: SlotLook; crop?: SlotCrop; tint?: string }, [number, number], number[], number[]]
>([
  ["turned and mirrored", { look: { turns: 3, flipH: true } }, [100, 200], BLUE, RED],
  ["half seen through", { look: { opacity: 0.5 } }, [200, 100], [255, 0, 0, 128], [0, 0, 255, 128]],
  ["cropped", { crop: { aspect: "9:16", scale: 1 } }, [56, 100], BLUE, BLUE],
  [
    "cropped past its edges",
    { crop: { aspect: "1:1", scale: 0.5 }, look: { gap: "#00ff00" } },
    [100, 100],
    [0, 255, 0, 255],
    [0, 255, 0, 255],
  ],
  ["tinted", { tint: "#ffffff" }, [200, 100], [255, 255, 255, 255], [255, 255, 255, 255]],
])("a picture is shown %s", async (_name, { look, crop, tint }, size, topLeft, bottomRight) => {
  const still = await picture(200, 100);
  const prepared = preparePictures();
  let params = writeSlotLooks({}, [look]);
  params = writeSlotCrops(params, [crop]);
  params = writeSlotTints(params, [tint && { color: tint }]);
  const show = (isTintable = true) =>
    applySlotCrops(
      applySlotTints([still], params, prepared, () => isTintable),
      params,
      prepared,
    )[0] as OffscreenCanvas;
  const shown = show();
  expect([shown.width, shown.height]).toEqual(size);
  expect([pixelAt(shown, 0.05, 0.05), pixelAt(shown, 0.95, 0.95)]).toEqual([topLeft, bottomRight]);
  // The very same canvas must come back: a bitmap's result is kept while its signature stays.
  expect(show()).toBe(shown);
  if (tint) expect(show(false)).toBe(still);
});

test("a photo that is cropped in two ways is prepared once for each, and a device's screen decides the shape", async () => {
  const still = await picture(200, 100);
  const prepared = preparePictures();
  const params = writeSlotCrops({}, [
    { aspect: "1:1", scale: 1 },
    { aspect: "9:16", scale: 1 },
  ]);
  // Kept results are found by picture, so each slot has a step of its own; in a shared one the two
  // crops would replace each other at every call.
  const shown = applySlotCrops([still, still], params, prepared);
  expect(applySlotCrops([still, still], params, prepared)).toEqual(shown);
  expect(applySlotCrops([still, still], params, prepared)[0]).toBe(shown[0]);
  const screen = { width: 300, height: 100 };
  // The screen's 3:1 takes the place of the 1:1 that was asked for.
  const [onScreen] = applySlotCrops([still], params, prepared, () => screen) as [OffscreenCanvas];
  expect(onScreen.width / onScreen.height).toBeCloseTo(3, 1);
  // A film that shows as a small copy keeps the shape of its file.
  expect(editedSizes([{ width: 1920, height: 1080 }, null], {})).toEqual([
    { width: 1920, height: 1080 },
    null,
  ]);
  expect(editedSizes([{ width: 1920, height: 1080 }], params)).toEqual([{ width: 1080, height: 1080 }]);
});
