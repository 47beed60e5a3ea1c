/*
 * Exchanges the file behind an asset while its id stays the same, and checks how templates that
 * use it respond. The first test follows the colour on screen, both directly and through a
 * reference to another frame. The second follows the height of two posts, one left as placed and
 * one set by hand.
 */
import { addAsset, createStage } from "@canvas/offline/testing";
import { frameReference, getEntityPixelSize } from "@document/commands";
import { runFrameSystem } from "@document/loop";
import { type EditorWorld, setComponent } from "@document/world/core";
import { replaceMediaFile } from "@picture/media/import";
import { expect, test, vi } from "vitest";
import { FAMILIES } from "../families/index";
import { writeSlotTints } from "../slots/edits";
import { mountTemplatePreset } from ".";

async function picture(colour: string, width: number, height: number): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d")!;
  context.fillStyle = colour;
  context.fillRect(0, 0, width, height);
  return new File([await canvas.convertToBlob()], "photo.png", { type: "image/png" });
}

/**
 * Takes the place of the file dialog and of saving: the new record goes into world.assets under
 * the former id, so templates that name the asset find the new file there.
 */
const exchange = (world: EditorWorld, id: string, file: File) =>
  replaceMediaFile(world, world.assets.get(id)!, {
    pick: async () => [file],
    saveAsset: async (_world, record) => {
      world.assets.set(id, record);
      return record;
    },
  });

test("an exchanged picture shows in all templates that have it, also through other frames", async () => {
  const { world, draw, pixel } = await createStage(320, 400);
  const photo = addAsset(world, await picture("red", 300, 400), { width: 300, height: 400 });
  const flicker = FAMILIES.get("flicker01")!;
  const { presets } = await flicker.load();
  // Chosen for a drawing in one colour that was here before: a photo keeps its own.
  const params = writeSlotTints({ ...presets[0].params, planeSize: 100 }, [{ color: "#00ff00" }]);
  const place = (x: number, image: string) =>
    mountTemplatePreset(
      world,
      flicker,
      { ...presets[0], params },
      { images: [image], size: { width: 100, height: 100 }, position: { x, y: 0 } },
    );
  const first = await place(0, photo);
  await place(110, photo);
  // This one holds a reference to the first frame and not the photo's id, so it turns blue only if
  // the change reaches it through that frame.
  await place(220, frameReference(world.components.Key[first]!));
  // Systems and drawing run again on each try until the assertion holds. The frames are 100 wide
  // at 0, 110 and 220, which puts their centres at 50, 160 and 270.
  const seen = (colour: string) =>
    vi.waitFor(() => {
      for (const system of ["playback", "motion"] as const) runFrameSystem(world, system);
      draw();
      const colours = [50, 160, 270].map((x) => pixel(x, 50).slice(0, 3).join());
      expect(colours).toEqual([colour, colour, colour]);
    });
  await seen("255,0,0");
  expect(await exchange(world, photo, await picture("blue", 300, 400))).toBe(true);
  await seen("0,0,255");
});

test("a post is as high as its exchanged picture asks, unless somebody chose another height", async () => {
  const { world } = await createStage();
  const photo = addAsset(world, await picture("red", 300, 500), { width: 300, height: 500 });
  const mockup = FAMILIES.get("mockup01")!;
  const post = (await mockup.load()).presets.find(({ slug }) => slug === "instagram-post-01")!;
  const place = () => mountTemplatePreset(world, mockup, post, { images: [photo] });
  const [own, chosen] = [await place(), await place()];
  const { Size } = world.components;
  // Set before the exchange, because followFile notes which heights are fitted while the former
  // file is still in place.
  setComponent(world, chosen, Size, { height: 1500 });
  const heights = () => [own, chosen].map((frame) => getEntityPixelSize(world, frame).height);
  const [before] = heights();
  // The picture goes from 300 by 500 to 500 by 250, so a height that follows it must shrink.
  await exchange(world, photo, await picture("red", 500, 250));
  expect(heights()[0]).toBeLessThan(before!);
  expect(heights()[1]).toBe(1500);
});
