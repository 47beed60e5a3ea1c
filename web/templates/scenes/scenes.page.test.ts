/*
 * Draws whole scenes on a canvas and compares single pixels with the colours that went in. Each
 * test opens a family through openScene, draws with the function it returns, and releases the
 * painter at the end. That draw follows one path: prepare, tints, crops, then the frame itself.
 * The later tests are about what outlasts a single draw, such as held textures, a resting picture
 * or a lost graphics context.
 */
import type { TemplateParams } from "@document/world/templates";
import { pixelAt } from "@picture/media/testing/fixtures";
import { expect, test } from "vitest";
import { applySlotCrops, applySlotTints, preparePictures } from "../draw/slot-pictures";
import { FAMILIES } from "../families/index";
import { drawTemplateFrame, openFamily } from "../programs/painter";
import { writeSlotCrops } from "../slots/edits";

const SIDE = 400;
/** A globe whose nearest card lies flat in the middle. */
const GLOBE = { motion: "stepped", count: 12, minScale: 20, maxScale: 20, fadeBg: "#ffffff" };

async function picture(colour: string, corner = colour): Promise<ImageBitmap> {
  const context = new OffscreenCanvas(60, 60).getContext("2d")!;
  context.fillStyle = colour;
  context.fillRect(0, 0, 60, 60);
  // Without this a half transparent corner would blend with the colour below it and come out
  // opaque.
  context.clearRect(0, 0, 20, 20);
  context.fillStyle = corner;
  context.fillRect(0, 0, 20, 20);
  return createImageBitmap(context.canvas);
}

/**
 * Each call opens a painter of its own, which the caller must release. The canvas and the prepared
 * pictures are kept from draw to draw, so a test can find out what a second draw takes over from
 * the first.
 */
async function openScene(id: string, mode: "offline" | "realtime" = "offline", middle?: OffscreenCanvas) {
  const family = FAMILIES.get(id)!;
  const contents = await family.load();
  const painter = openFamily(contents, { mode, repaint() {}, amongCards: () => middle ?? null });
  const prepared = preparePictures();
  const context = new OffscreenCanvas(SIDE, SIDE).getContext("2d")!;
  return {
    painter,
    async draw(
      pictures: readonly (ImageBitmap | OffscreenCanvas | HTMLImageElement | null)[],
      settings: TemplateParams = {},
      time = 0,
      { side = SIDE, zoom = 1 } = {},
    ) {
      const params = { ...family.defaults, ...settings };
      // Must be awaited before the frame is drawn, as drawing itself doesn't wait for anything.
      await painter.prepare?.(params, time);
      context.clearRect(0, 0, SIDE, SIDE);
      const coloured = applySlotTints(pictures, params, prepared, () => true);
      const shown = applySlotCrops(coloured, params, prepared);
      // Scales only the drawing: the canvas keeps its 400 pixels, and a side of 1 at a zoom of 0.3
      // covers less than a third of a pixel.
      context.setTransform(zoom, 0, 0, zoom, 0, 0);
      drawTemplateFrame(context, { family: contents, painter }, shown, params, time, side, side);
      // Otherwise the clearing at the start of the next draw would be scaled too and could leave
      // old pixels behind.
      context.resetTransform();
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
  // The corner is at the top left of the picture, so finding its blue there shows that the card
  // isn't upside down or mirrored.
  expect(topLeft[2]).toBeGreaterThan(250);
  // A precision of -1 allows a difference of less than 5, enough for the rounding of half opacity,
  // 127.5.
  expect(topLeft[3]).toBeCloseTo(128, -1);
  expect(seen(0.05, 0.05)[3]).toBe(0);
  painter.release?.();
});

test("a small drawing is sharp on a large card", async () => {
  const { painter, draw } = await openScene("globe01");
  const logo = new Image(6, 6);
  const svg =
    '<svg xmlns="http://www.w3.org/2000/svg" width="6" height="6"><path fill="red" d="M0 0h3v6H0z"/></svg>';
  logo.src = `data:image/svg+xml,${encodeURIComponent(svg)}`;
  await logo.decode();
  const seen = await draw([logo], { ...GLOBE, solo: "on" });
  // Only the left half of the drawing is filled. These points lie 8 pixels to either side of its
  // edge, where six pixels stretched over the card would blur into each other.
  expect([seen(0.48, 0.5), seen(0.52, 0.5)[3]]).toEqual([[255, 0, 0, 255], 0]);
  painter.release?.();
});

test("a changed crop shows at once", async () => {
  const { painter, draw } = await openScene("globe01");
  const photo = await picture("rgb(0 100 0)", "red");
  await draw([photo], { ...GLOBE, solo: "on" });
  // At scale 3 the window is 60 / 3 = 20 pixels wide, and a pan of 0 puts it at the top left: just
  // the red corner. The draw before it has already shown the same photo whole, so anything kept
  // from there would give green.
  const cropped = writeSlotCrops({}, [{ aspect: "1:1", scale: 3, panX: 0, panY: 0 }]);
  const seen = await draw([photo], { ...GLOBE, solo: "on", ...cropped });
  expect(seen(0.5, 0.5)).toEqual([255, 0, 0, 255]);
  painter.release?.();
});

test("a scene that rests is drawn once, and anew when anything changes", async () => {
  // Loads all that the canvas doesn't wait for.
  await (await openScene("globe01")).painter.prepare?.({}, 0);
  const { painter, draw } = await openScene("globe01", "realtime");
  const film = new OffscreenCanvas(64, 36).getContext("2d")!;
  const fill = (colour: string) => {
    film.fillStyle = colour;
    film.fillRect(0, 0, 64, 36);
  };
  const photo = await picture("rgb(0 0 255)");
  const settings = { ...GLOBE, solo: "on" };
  const middle = async (shown: ImageBitmap | OffscreenCanvas, more: TemplateParams = {}) =>
    (await draw([shown], { ...settings, ...more }))(0.5, 0.5).join();
  // The later rounds change nothing but the time, and the picture must still be there although the
  // canvas was cleared in between.
  for (let time = 0; time < 3; time++) expect(await middle(photo)).toBe("0,0,255,255");
  expect(await middle(photo, { offsetX: 100 })).toBe("0,0,0,0");
  fill("red");
  for (let time = 0; time < 3; time++) expect(await middle(film.canvas)).toBe("255,0,0,255");
  // The canvas remains the same object and only its pixels change, so comparing pictures by
  // identity wouldn't notice.
  fill("lime");
  expect(await middle(film.canvas)).toBe("0,255,0,255");
  // Also one that is smaller than a pixel.
  for (let time = 0; time < 3; time++) await draw([photo], settings, 0, { side: 1, zoom: 0.3 });
  painter.release?.();
});

test("scenes look the same after another one that had faded cards", async () => {
  const faded = await openScene("globe01");
  // Has to be drawn and released before the other scenes open, so that whatever it leaves behind
  // would show in them.
  await faded.draw([await picture("red")], { ...GLOBE, fade: 100 });
  faded.painter.release?.();
  const text = new OffscreenCanvas(SIDE, SIDE).getContext("2d")!;
  text.fillStyle = "rgb(250 200 0)";
  text.fillRect(0, 0, SIDE, SIDE);
  // These are promises, awaited once to draw and again to release; both times they give the same
  // two scenes.
  const scenes = [0, 1].map(() => openScene("globe01", "offline", text.canvas));
  for (const { draw } of await Promise.all(scenes)) {
    expect((await draw([null], GLOBE))(0.5, 0.5)).toEqual([250, 200, 0, 255]);
  }
  for (const { painter } of await Promise.all(scenes)) painter.release?.();
});

test("closed scenes leave nothing on the graphics card", async () => {
  const { heldByRenderer } = await import("./renderer");
  // Other tests may have left something there, so the end is compared with this count and not with
  // zero.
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
  const scenes = await Promise.all([...ids, "ring3d01", "stack3d01"].map((id) => openScene(id)));
  for (const { draw } of scenes) await draw(photos);
  // Makes sure that the scenes did hold textures; otherwise the last comparison would pass even if
  // nothing had been drawn.
  expect(heldByRenderer().textures).toBeGreaterThan(before.textures);
  for (const { painter } of scenes) painter.release?.();
  expect(heldByRenderer()).toEqual(before);
});

test("scenes come back with a graphics card that had stopped, and films wait for it", async () => {
  const { renderInto } = await import("./renderer");
  const photos = [await picture("rgb(200 100 50)")];
  const { painter, draw } = await openScene("globe01");
  const settings = { ...GLOBE, solo: "on" };
  await draw(photos, settings);
  const context = new OffscreenCanvas(1, 1).getContext("2d")!;
  let restore = () => {};
  renderInto(context, { width: 1, height: 1 }, 1, (renderer) => {
    // Fetched while the context still works, since a lost one gives out no extensions.
    const control = renderer.getContext().getExtension("WEBGL_lose_context")!;
    restore = () => control.restoreContext();
    control.loseContext();
  });
  // Set before the draw, which has to wait about 200 milliseconds for the context to return. The
  // callback above must have run by now, because the timer takes the function that restore holds
  // at this moment.
  setTimeout(restore, 200);
  expect((await draw(photos, settings))(0.5, 0.5)).toEqual([200, 100, 50, 255]);
  painter.release?.();
});
