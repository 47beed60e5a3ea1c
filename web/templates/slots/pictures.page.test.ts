/*
 * Sends a small picture of two colours through the looks, tints and crops of its slot, then checks
 * the size and two opposite corners of what comes out.
 */
import { pixelAt } from "@engine/media/testing/fixtures";
import type { SlotCrop } from "@engine/render/paint";
import { expect, test } from "vitest";
import { type SlotLook, writeSlotCrops, writeSlotLooks, writeSlotTints } from "./edits";
import { applySlotCrops, applySlotTints } from "./pictures";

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

// Three quarter turns bring the red corner to the bottom left, and mirroring, which comes after
// turning, to the bottom right. The 9:16 crop is 100 high and 56.25 wide, rounded to 56.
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
  let params = writeSlotLooks({}, [look]);
  params = writeSlotCrops(params, [crop]);
  params = writeSlotTints(params, [tint && { color: tint }]);
  // Tints apply the looks first, so crops come last. Each row changes pixels, which is why a
  // canvas can be expected here.
  const [shown] = applySlotCrops(applySlotTints([still], params), params) as [OffscreenCanvas];
  expect([shown.width, shown.height]).toEqual(size);
  expect([pixelAt(shown, 0.05, 0.05), pixelAt(shown, 0.95, 0.95)]).toEqual([topLeft, bottomRight]);
  // An ImageBitmap counts as a still, and so does a canvas derived from one: the second pass must
  // return the very same canvas.
  expect(applySlotCrops(applySlotTints([still], params), params)[0]).toBe(shown);
});
