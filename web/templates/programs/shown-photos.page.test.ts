/*
 * Stores pictures drawn on a canvas as assets and checks how wide a bitmap comes back for a given
 * display area, from a photo directly and through a slot's media.
 */
import { addAsset, createStage } from "@canvas/offline/testing";
import { expect, test, vi } from "vitest";
import { openShownPhoto } from "./shown-photos";
import { slotMediaOf } from "./slot-media";

test.each([
  ["image/webp", 0, 1024],
  ["image/png", 0, 1024],
  ["image/png", 40, 2000],
])("of a %s with %d clear pixels a small card holds %d pixels a side", async (type, clear, side) => {
  const { world } = await createStage();
  const canvas = new OffscreenCanvas(2000, 1000);
  const context = canvas.getContext("2d")!;
  context.fillStyle = "teal";
  // With 40, the left columns stay transparent, so the photo is decoded again whole, at 2000,
  // though a 100 pixel card needs only the least side, 1024.
  context.fillRect(clear, 0, 2000, 1000);
  const file = new File([await canvas.convertToBlob({ type })], "picture", { type });
  const asset = world.assets.get(addAsset(world, file, { width: 2000, height: 1000 }))!;
  const photo = openShownPhoto(world, asset);
  await vi.waitFor(() => expect(photo.picture(100 * 100)?.width).toBe(side));
  photo.close();
});

test("films wait for photos as fine as their templates cover, and for no finer ones", async () => {
  const { world } = await createStage();
  const canvas = new OffscreenCanvas(6000, 3000);
  canvas.getContext("2d")!.fillRect(0, 0, 6000, 3000);
  const file = new File([await canvas.convertToBlob({ type: "image/jpeg" })], "photo", {
    type: "image/jpeg",
  });
  const asset = world.assets.get(addAsset(world, file, { width: 6000, height: 3000 }))!;
  // In realtime mode seeking a photo answers null, which leaves nothing to wait for.
  world.mode = "offline-video";
  const { current } = slotMediaOf(world, asset.id);
  // Twice the root is rounded up by doubling from 1024: 1900 needs 3800, so 4096; 4000 leads past
  // the file's size, so 6000. The third row keeps the finer bitmap.
  for (const [pixels, side] of [
    [400 * 400, 1024],
    [1900 * 1900, 4096],
    [400 * 400, 4096],
    [4000 * 4000, 6000],
  ] as const) {
    await current!.seek(0, pixels);
    expect(current!.picture(pixels)).toHaveProperty("width", side);
  }
  current!.close();
});
