import { addAsset, createStage } from "@engine/render/offline/testing";
import { expect, test, vi } from "vitest";
import { openShownPhoto } from "./shown-photos";

test.each([
  ["image/webp", 0, 1024],
  ["image/png", 0, 1024],
  ["image/png", 40, 2000],
])("of a %s with %d clear pixels a small card holds %d pixels a side", async (type, clear, side) => {
  const { world } = await createStage();
  const canvas = new OffscreenCanvas(2000, 1000);
  const context = canvas.getContext("2d")!;
  context.fillStyle = "teal";
  context.fillRect(clear, 0, 2000, 1000);
  const file = new File([await canvas.convertToBlob({ type })], "picture", { type });
  const asset = world.assets.get(addAsset(world, file, { width: 2000, height: 1000 }))!;
  const photo = openShownPhoto(world, asset);
  await vi.waitFor(() => expect(photo.picture(100 * 100)?.width).toBe(side));
  photo.close();
});
