/*
 * Exports real pictures in a browser page and checks saved pixels, file names, error messages and
 * frame numbers, along with what a selection yields for export. Each test builds its own stage and
 * world. Where files are saved, the pickers are replaced by stubs that lead into the browser's
 * private file storage, which outlives a test, so those tests remove what they made. The playhead
 * is moved by setting a scene's computed time directly.
 */
import { addAsset, addClip, addScene, createStage } from "@canvas/offline/testing";
import {
  appendChild,
  attachComponent,
  deleteEntity,
  PaintKind,
  queryEntities,
  selectOnly,
  setComponent,
} from "@document/world/core";
import { afterEach, expect, test, vi } from "vitest";
import { exportSceneImage, exportStills, renderStill, velkExportMembersOf, velkStillFrameOf } from ".";

type World = Awaited<ReturnType<typeof createStage>>["world"];
const PNG = { format: "png", scale: 1, transparent: false, quality: 92 } as const;

// The picker stubs sit on the global object; without this they would carry over into the next
// test.
afterEach(() => vi.unstubAllGlobals());

async function colourOf(file: Blob, x: number, y: number) {
  const bitmap = await createImageBitmap(file);
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext("2d")!;
  context.drawImage(bitmap, 0, 0);
  return [...context.getImageData(x, y, 1, 1).data].join();
}
const standAt = (world: World, scene: number, frame: number) => {
  world.components.Computed.localTime[scene] = frame;
};

test("the current frame of a scene is saved as the canvas shows it, in each format", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { fill: 0x00ff00 });
  addClip(world, scene, { width: 100, height: 100, fill: 0xff0000 }, 30, 80);
  addClip(world, scene, { width: 100, height: 100, fill: 0x0000ff }, 80, 120);
  // Frame 80 is where red ends and blue begins. Blue is expected, so a clip's end frame is no
  // longer part of it.
  standAt(world, scene, 80);
  const folder = await navigator.storage.getDirectory();
  vi.stubGlobal("showSaveFilePicker", ({ suggestedName }: { suggestedName: string }) =>
    folder.getFileHandle(suggestedName, { create: true }),
  );
  // Transparency is asked of all three. PNG and WebP leave out the green fill, so the spot beside
  // the clip is clear; JPEG has no alpha and keeps the green.
  for (const [format, type, blue, clear] of [
    ["png", "image/png", "0,0,255,255", "0,0,0,0"],
    ["webp", "image/webp", "0,0,255,255", "0,0,0,0"],
    ["jpg", "image/jpeg", "0,0,254,255", "0,255,1,255"],
  ] as const) {
    expect(await exportSceneImage(world, scene, { ...PNG, format, transparent: true, quality: 100 })).toBe(
      "done",
    );
    const file = await (await folder.getFileHandle(`Scene 1.${format}`)).getFile();
    expect(file.type).toBe(type);
    const near = (a: string, b: string) => {
      const other = b.split(",").map(Number);
      return a.split(",").every((value, i) => Math.abs(Number(value) - other[i]!) < 6);
    };
    expect([near(await colourOf(file, 50, 50), blue), near(await colourOf(file, 300, 200), clear)]).toEqual([
      true,
      true,
    ]);
    await folder.removeEntry(`Scene 1.${format}`);
  }
});

test("several stills go into one folder under free names; a broken one is left out", async () => {
  const { world } = await createStage();
  const { AssetId, Cache, Name, Paint } = world.components;
  const scenes = [0, 1, 2].map(() => addScene(world, { fill: 0xffffff, length: 5 }));
  for (const scene of scenes) setComponent(world, scene, Name, "Same");
  const torn = addClip(world, scenes[1]!, { fill: 0 }, 0, 5);
  const fill = Cache.fills[torn]![0]!;
  // The clip's fill becomes an image whose file holds plain text, so the middle scene can't be
  // rendered.
  setComponent(world, fill, Paint, PaintKind.IMAGE);
  setComponent(world, fill, AssetId, addAsset(world, new File(["no picture"], "torn.png"), {}));
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle("stills-test", { create: true });
  vi.stubGlobal("showDirectoryPicker", async () => folder);
  // The stub creates "Torn.png" before rendering fails. The list of names below lacks it, which
  // shows that the failed export removed its empty file.
  vi.stubGlobal("showSaveFilePicker", () => folder.getFileHandle("Torn.png", { create: true }));
  expect(await exportSceneImage(world, scenes[1]!, PNG)).toBe("failed");
  expect(
    await exportStills(
      world,
      scenes.map((eid) => ({ eid })),
      PNG,
    ),
  ).toBe("failed");
  const names: string[] = [];
  for await (const name of folder.keys()) names.push(name);
  // The first and third scene share a name, so the third gets " (2)". It sorts first because a
  // space comes before a dot.
  expect(names.sort()).toEqual(["Same (2).png", "Same.png"]);
  await root.removeEntry("stills-test", { recursive: true });
});

test("a picture that its format can't hold is refused, not cut off", async () => {
  const { world } = await createStage();
  const wide = addScene(world, { width: 8200, height: 4, fill: 0xff0000, length: 5 });
  const webp = { ...PNG, format: "webp" } as const;
  // 8200 × 4 at scale 2 is 16400 × 8, past WebP's limit of 16383 pixels a side. PNG takes the same
  // size.
  await expect(renderStill(world, wide, webp, { scale: 2 })).rejects.toThrow("16400 × 8 is more than");
  expect((await renderStill(world, wide, PNG, { scale: 2 })).width).toBe(16_400);
  const layer = addClip(world, wide, { fill: 0 }, 0, 5);
  setComponent(world, layer, world.components.Scale, { x: 0, y: 0 });
  await expect(renderStill(world, layer, PNG, { scale: 1 })).rejects.toThrow("Nothing of it can be seen");
});

test("the frame of a still is the one under the playhead, within the layer", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { length: 150 });
  const layer = addClip(world, scene, {}, 40, 70);
  const frames = [100, 45, 10].map((frame) => {
    standAt(world, scene, frame);
    return velkStillFrameOf(world, layer);
  });
  // The layer spans 40 to 70, so its frames run from 0 to 29: 100 − 40 = 60 is held at 29, 45 − 40
  // is 5, and 10 lies before the start, which gives 0.
  expect(frames).toEqual([29, 5, 0]);
  const late = addScene(world, { length: 60 });
  setComponent(world, late, world.components.Delay, 60);
  appendChild(world, late, scene);
  const within = addClip(world, late, {}, 5, 30);
  standAt(world, scene, 80);
  // Time is passed down through the nesting: 80 less the delay of 60 is 20 in `late`, and 20 less
  // the start of 5 is 15 in its layer.
  expect([late, within].map((eid) => velkStillFrameOf(world, eid))).toEqual([20, 15]);
  standAt(world, scene, 150);
  expect(velkStillFrameOf(world, scene)).toBe(149);
});

test("what is selected counts once, without what is deleted", async () => {
  const { world } = await createStage();
  const { AdjustmentLayer, Audio, AssetId, Selected } = world.components;
  const scene = addScene(world, { length: 150 });
  const sound = addClip(world, scene, {}, 0, 10);
  attachComponent(world, sound, Audio);
  setComponent(world, sound, AssetId, addAsset(world, new File([], "a.wav"), { type: "AUDIO" }));
  const gone = addClip(world, scene, {}, 0, 10);
  for (const eid of [scene, sound, gone]) attachComponent(world, eid, Selected, false);
  deleteEntity(world, gone);
  expect(velkExportMembersOf(world)).toEqual([
    { eid: scene, kind: "scene", generating: false, hasAsset: false },
    { eid: sound, kind: "audio", generating: false, hasAsset: true },
  ]);
  selectOnly(world, addClip(world, scene, {}, 0, 10));
  const [layer] = queryEntities(world, [Selected]);
  // A selected adjustment layer yields the scene that holds it in place of itself.
  attachComponent(world, layer!, AdjustmentLayer);
  expect(velkExportMembersOf(world).map(({ eid }) => eid)).toEqual([scene]);
});
