/*
 * Runs image edits and generation on a test stage, with a fake service that answers uploads,
 * requests and downloads. The tests follow a picture from the selection to the fill that ends up
 * on the layer, and check undo steps as well as looks. They also cover what happens in between: a
 * picture exchanged, a project closed, a project locked. `enlargingService` has to be called
 * before the work starts, as it signs the person in and sets up the answers.
 */
import { addAsset, addScene, createStage } from "@canvas/offline/testing";
import { appendFill, fillWithAsset, layerFillsOf, setFitMode } from "@document/paints";
import {
  hasComponent,
  noneOf,
  queryEntities,
  ScaleMode,
  selectEntitiesOnly,
  setComponent,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { createAssetLayer } from "@picture/media/import/insert";
import { fakeService, signInHere } from "@service/session/testing";
import { afterEach, expect, test, vi } from "vitest";
import { addPhoto } from "../assistant/tools/testing";
import { editSelectedImages, resumeImageEdits } from "./edits";
import { generateMedia } from "./flows";
import { uploadForGeneration } from "./service";
import { defaultGenerationSettings } from "./settings";

// Sign-in and stubbed globals outlive a test, so they are reset before the next one.
afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
});

/** A service that gives back a picture twice as large. */
function enlargingService() {
  // The name is part of the `localStorage` key that the test about reopening looks up.
  signInHere("ada");
  const id = crypto.randomUUID();
  const uploaded: File[] = [];
  /** The names of the requests: what is asked for again under one isn't made again. */
  const wanted = new Set<string>();
  // Collects the requests as texts such as "GET /made.png", which the tests search to see how far
  // the work has come.
  const asked = fakeService({
    "POST /v1/uploads": () => ({
      uploadUrl: `${location.origin}/v1/uploads/put`,
      fileRef: { object: "uploads/a" },
    }),
    "PUT /v1/uploads/put": ({ init }) => {
      uploaded.push(init.body as File);
      return {};
    },
    "POST /v1/generate": ({ json }) => {
      // A set, so asking again under the same id doesn't count twice.
      wanted.add(json.clientRequestId);
      return { generation_id: id };
    },
    // Completed at the first look, so no test has to sit through a generation in progress.
    [`GET /v1/generations/${id}`]: () => ({
      status: "completed",
      outputs: [{ url: `${location.origin}/made.png`, index: 0 }],
    }),
    "GET /made.png": async () => {
      // The tests recognise the new picture by this width of 160.
      const canvas = new OffscreenCanvas(160, 120);
      canvas.getContext("2d")!.fillRect(0, 0, 160, 120);
      return new Response(await canvas.convertToBlob(), { headers: { "Content-Type": "image/png" } });
    },
  });
  return { uploaded, wanted, asked, look: `GET /v1/generations/${id}` };
}

test("a cropped picture under a tint is enlarged without a change to how it looks, in one step", async () => {
  const { world } = await createStage();
  enlargingService();
  const { Appearance, AssetId, Computed, Hidden, ImageCrop } = world.components;
  const asset = world.assets.get(await addPhoto(world, "red"))!;
  const layer = world.history.transaction("add", () => createAssetLayer(world, asset, null));
  const [old] = layerFillsOf(world, layer) as [number];
  setFitMode(world, layer, old, ScaleMode.CROP);
  // Crop and opacity are set on the old fill only. The new fill is a copy of it and has to bring
  // both along.
  setComponent(world, old, ImageCrop, [0.5, 0, 0, 0.5, 0.25, 0.25]);
  setComponent(world, old, Appearance, { opacity: 0.5 });
  // With a second fill behind the picture in the list, the test can tell that the new one goes
  // right after the old one and not to the end.
  const tint = appendFill(world, layer);
  selectEntitiesOnly(world, [layer]);
  const size = () => [Computed.width[layer], Computed.height[layer]];
  const before = size();
  const steps = world.history.undoCount;

  await editSelectedImages(world, "upscaleImage");
  const [first, made, last] = layerFillsOf(world, layer) as [number, number, number];
  // The size stays although the file is larger: a cropped fill never counts as having its own
  // size, so the layer isn't resized.
  expect([first, last, size()]).toEqual([old, tint, before]);
  // The old picture is hidden, not removed, so it can be shown again.
  expect([hasComponent(world, old, Hidden), hasComponent(world, made, Hidden)]).toEqual([true, false]);
  expect(world.assets.get(AssetId[made]!)).toMatchObject({
    width: 160,
    name: expect.stringContaining("Upscaled"),
  });
  expect([ImageCrop[made], Appearance.opacity[made]]).toEqual([ImageCrop[old], 0.5]);
  // Copying, placing and hiding share one transaction, so a single undo takes back all three.
  expect(world.history.undoCount).toBe(steps + 1);

  world.history.undo();
  expect(layerFillsOf(world, layer)).toEqual([old, tint]);
  expect(hasComponent(world, old, Hidden)).toBe(false);
});

test("a picture that was exchanged while it was enlarged stays as the person chose it", async () => {
  const { world } = await createStage();
  const { look, asked } = enlargingService();
  const [red, blue] = await Promise.all(
    ["red", "blue"].map(async (colour) => world.assets.get(await addPhoto(world, colour))!),
  );
  const layer = world.history.transaction("add", () => createAssetLayer(world, red!, null));
  selectEntitiesOnly(world, [layer]);
  const editing = editSelectedImages(world, "upscaleImage");
  // Once the service has been asked how the work stands, the edit has already noted which fill and
  // picture it began with. Exchanging the picture earlier would test another path.
  await vi.waitFor(() => expect(JSON.stringify(asked)).toContain(look.split(" ")[1]));
  const fill = layerFillsOf(world, layer).at(-1)!;
  world.history.transaction("choose", () => fillWithAsset(world, layer, fill, blue!));
  // Resolves without an error: the result is dropped for this layer, as its picture is no longer
  // the one that was sent.
  await editing;
  expect(world.components.AssetId[layerFillsOf(world, layer).at(-1)!]).toBe(blue!.id);
});

test("one picture in three places is enlarged once, and grows only where it still had its own size", async () => {
  const { world } = await createStage();
  const { wanted } = enlargingService();
  const { AssetId, Computed } = world.components;
  const asset = world.assets.get(await addPhoto(world, "red"))!;
  // Each layer shows the same asset, and `editSelectedImages` gives one request name to each
  // asset, not to each layer.
  const add = () => world.history.transaction("add", () => createAssetLayer(world, asset, null));
  const [untouched, fitted] = [add(), add()];
  // 50 by 25 isn't the picture's own size, so this layer counts as fitted in and must keep it.
  resizeEntity(world, fitted, { width: 50, height: 25 });
  // A scene keeps its size whatever its fill shows.
  const film = addScene(world, { length: 30, width: 100, height: 50 });
  fillWithAsset(world, film, appendFill(world, film), asset);
  selectEntitiesOnly(world, [untouched, fitted, film]);
  await editSelectedImages(world, "upscaleImage");
  const all = [untouched, fitted, film];
  // The new fill is placed after the old one, and so is the last here.
  const shown = all.map((layer) => AssetId[layerFillsOf(world, layer).at(-1)!]!);
  // One request id, one new asset shared by three layers, and that asset is the enlarged one.
  expect([wanted.size, new Set(shown).size, world.assets.get(shown[0]!)?.width]).toEqual([1, 1, 160]);
  expect(all.map((layer) => [Computed.width[layer], Computed.height[layer]])).toEqual([
    [160, 120],
    [50, 25],
    [100, 50],
  ]);
});

test("pictures that were being changed when the project was closed are changed when it opens again, each once", async () => {
  const { world } = await createStage();
  const { asked, look } = enlargingService();
  const { AssetId } = world.components;
  const asset = world.assets.get(await addPhoto(world, "red"))!;
  const layers = [1, 2].map(() =>
    world.history.transaction("add", () => createAssetLayer(world, asset, null)),
  );
  const widths = () =>
    layers.map((layer) => world.assets.get(AssetId[layerFillsOf(world, layer).at(-1)!]!)?.width);
  const before = widths();
  selectEntitiesOnly(world, layers);
  // Makes the project look closed while the edit runs. The edit then stops and keeps its pending
  // record instead of failing, which is what a later resume starts from.
  const isClosed = vi.spyOn(world.store.queue, "isClosed", "get").mockReturnValue(true);
  await editSelectedImages(world, "upscaleImage");
  // The service was never asked for the result, and both layers still show the old picture.
  expect([asked.includes(look), widths()]).toEqual([false, before]);
  isClosed.mockRestore();
  resumeImageEdits(world);
  await vi.waitFor(() => expect(widths()).toEqual([160, 160]), 20_000);
  // Counted once both layers have changed, so any further step would come from the second resume.
  const steps = world.history.undoCount;
  resumeImageEdits(world);
  // The record is forgotten only after the store has drained, which may be later than the change
  // on the canvas. Waiting for that gives a repeated edit the time to show up as an extra step.
  await vi.waitFor(() =>
    expect(localStorage.getItem(`velk:editing-pictures:v1:ada:${world.projectId}`)).toBeNull(),
  );
  expect(world.history.undoCount).toBe(steps);
});

test("what comes while somebody may only look waits until the project can be changed again", async () => {
  const { world } = await createStage();
  const { asked, look } = enlargingService();
  const { AssetId, Deleted } = world.components;
  // Placeholders don't count here: while the room is merely kept, the list is expected to be
  // empty.
  const shown = () => queryEntities(world, [AssetId, noneOf(Deleted)]);
  let mayOnlyLook = true;
  // Takes a function, so changing the variable later is enough to unlock the project.
  world.history.lockWhile(() => mayOnlyLook);
  // Not awaited yet, as it can't finish before the lock is lifted.
  const making = generateMedia(world, defaultGenerationSettings("IMAGE", "A fox"));
  await vi.waitFor(() => expect(asked).toContain(look), 10_000);
  // That something doesn't happen can't be waited for, so the flow gets a moment in which it could
  // wrongly go on.
  await new Promise((go) => setTimeout(go, 200));
  // The wait comes before the import: even the finished file isn't fetched while the project is
  // locked.
  expect([asked.includes("GET /made.png"), shown()]).toEqual([false, []]);
  mayOnlyLook = false;
  await making;
  expect(shown()).toHaveLength(1);
  // One undo is enough to take the new picture off the canvas.
  world.history.undo();
  expect(shown()).toHaveLength(0);
});

test("a drawn logo goes to the service as a picture that models can read", async () => {
  const { world } = await createStage();
  const { uploaded } = enlargingService();
  // Has no width or height, only a view box of 20 by 10, so the shape of the upload has to come
  // from that.
  const logo = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 10"><circle r="5"/></svg>';
  const file = new File([logo], "logo.svg", { type: "image/svg+xml" });
  await uploadForGeneration(world.assets.get(addAsset(world, file, { mimeType: "image/svg+xml" }))!);
  // Decoding the upload shows that it really is a bitmap and not just labelled as one; 20 / 10
  // gives the expected ratio of 2.
  const { width, height } = await createImageBitmap(uploaded[0]!);
  expect([uploaded[0]!.type, width / height]).toEqual(["image/png", 2]);
});
