import { pixelAt } from "@engine/media/testing/fixtures";
import type { TemplateParams } from "@engine/world/templates";
import { expect, test } from "vitest";
import { drawTemplateFrame, openFamily } from "../programs/painter";
import { FAMILIES } from "../registry/families";
import { slotCrops } from "../slots/edits";
import { applySlotEdits } from "../slots/pictures";

const SIDE = 400;
/** A globe whose nearest card lies flat in the middle. */
const GLOBE = { motion: "stepped", count: 12, minScale: 20, maxScale: 20, fadeBg: "#ffffff" };

async function picture(colour: string, corner = colour): Promise<ImageBitmap> {
  const context = new OffscreenCanvas(60, 60).getContext("2d")!;
  context.fillStyle = colour;
  context.fillRect(0, 0, 60, 60);
  context.clearRect(0, 0, 20, 20);
  context.fillStyle = corner;
  context.fillRect(0, 0, 20, 20);
  return createImageBitmap(context.canvas);
}

async function openScene(id: string, mode: "offline" | "realtime" = "offline") {
  const family = FAMILIES.get(id)!;
  const contents = await family.load();
  const painter = openFamily(contents, { mode, repaint() {} });
  const context = new OffscreenCanvas(SIDE, SIDE).getContext("2d")!;
  return {
    painter,
    async draw(pictures: readonly (ImageBitmap | null)[], settings: TemplateParams = {}, time = 0) {
      const params = { ...family.defaults, ...settings };
      await painter.prepare?.(params, time);
      context.clearRect(0, 0, SIDE, SIDE);
      const shown = applySlotEdits(pictures, params);
      drawTemplateFrame(context, { family: contents, painter }, shown, params, time, SIDE, SIDE);
      return (x: number, y: number) => pixelAt(context.canvas, x, y);
    },
  };
}

test("cards in space have the colours of their pictures, upright and see-through where those are", async () => {
  const { painter, draw } = await openScene("globe01");
  const photo = await picture("rgb(200 100 50)", "rgb(0 0 255 / 50%)");
  const seen = await draw([photo], { ...GLOBE, solo: "on" });
  const [middle, topLeft] = [seen(0.5, 0.5), seen(0.3, 0.3)];
  expect(middle).toEqual([200, 100, 50, 255]);
  expect(topLeft[2]).toBeGreaterThan(250);
  expect(topLeft[3]).toBeCloseTo(128, -1);
  expect(seen(0.05, 0.05)[3]).toBe(0);
  painter.release?.();
});

test("a changed crop shows at once", async () => {
  const { painter, draw } = await openScene("globe01");
  const photo = await picture("rgb(0 100 0)", "red");
  await draw([photo], { ...GLOBE, solo: "on" });
  const cropped = slotCrops.write({}, [{ aspect: "1:1", scale: 3, panX: 0, panY: 0 }]);
  const seen = await draw([photo], { ...GLOBE, solo: "on", ...cropped });
  expect(seen(0.5, 0.5)).toEqual([255, 0, 0, 255]);
  painter.release?.();
});

test("closed scenes leave nothing on the graphics card", async () => {
  const { heldByRenderer } = await import("./renderer");
  const before = heldByRenderer();
  const photos = [await picture("red"), await picture("blue"), null];
  const ids = [
    "orbit01",
    "field01",
    "spiral01",
    "carousel3d01",
    "cardflip01",
    "tour01",
    "magazine03",
    "globe01",
  ];
  const scenes = await Promise.all([...ids, "ring3d01"].map((id) => openScene(id)));
  for (const { draw } of scenes) await draw(photos);
  expect(heldByRenderer().textures).toBeGreaterThan(before.textures);
  for (const { painter } of scenes) painter.release?.();
  expect(heldByRenderer()).toEqual(before);
});
