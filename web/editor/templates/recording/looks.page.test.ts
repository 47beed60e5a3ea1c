/*
 * Follows one recording look from saving to deletion, with a picture as its background. The look
 * is saved in one stage, gets its account address afterwards, is applied to a frame in a second
 * stage and is then deleted. The steps build on each other: the cache of kept pictures can only be
 * expected empty at the end, when no look needs them.
 */
import { addAsset, createStage } from "@canvas/offline/testing";
import { fillWithAsset, listBackgroundFills, replaceBackgroundFills } from "@document/paints";
import { putRemoteMapping } from "@document/store/projects";
import { screenrec01 } from "@templates/families/recording/family";
import { mountTemplatePreset } from "@templates/programs";
import { expect, test } from "vitest";
import { applyRecordingLook, deleteLookPreset, recordingLooks, saveLookPreset } from "./looks";

test("a look has its background also where the project that it was made in is gone", async () => {
  const place = async () => {
    const { world } = await createStage();
    const preset = { slug: "screen-recording", name: "Screen recording", params: screenrec01.defaults };
    const frame = await mountTemplatePreset(world, screenrec01, preset, {
      size: { width: 320, height: 180 },
    });
    return { world, frame };
  };
  const { world, frame } = await place();
  const canvas = new OffscreenCanvas(8, 8);
  canvas.getContext("2d")!.fillRect(0, 0, 8, 8);
  const file = new File([await canvas.convertToBlob()], "beach.png", { type: "image/png" });
  const photo = addAsset(world, file, { width: 8, height: 8 });
  // Index 0 below needs a fill to be there, and this one is then filled with the photo.
  replaceBackgroundFills(world, frame, { kind: "color", color: "#000000" });
  fillWithAsset(world, frame, listBackgroundFills(world, frame)[0]!, world.assets.get(photo)!);
  const look = await saveLookPreset(world, frame);

  // It comes to the account only now, where other devices have it from.
  const { hash: sourceHash, size: bytes } = look.assets[0]!;
  // `sourceHash` has to equal the hash of the asset, or `noteLookUploads` passes over this
  // mapping. Without `cloudBytes`, `bytes` becomes the size in `remote`.
  const uploaded = { url: "/files/beach", key: "users/me/beach", sourceHash, bytes, sourceModified: 0 };
  await putRemoteMapping({ projectId: look.sourceProjectId, assetId: photo, content: "", ...uploaded });
  // Polled because the address is noted by an effect that `putRemoteMapping` doesn't wait for.
  await expect.poll(() => recordingLooks()[0]?.assets[0]?.remote?.key).toBe("users/me/beach");

  const other = await place();
  const backgrounds = () => {
    const { AssetId } = other.world.components;
    return listBackgroundFills(other.world, other.frame).map(
      (fill) => other.world.assets.get(AssetId[fill] ?? "")?.name,
    );
  };
  // `look` is still the object that saving returned, as the address went into a new entry of the
  // list. An empty answer also comes for a deleted frame, so the fills are checked too.
  expect(await applyRecordingLook(other.world, other.frame, look)).toEqual([]);
  expect(backgrounds()).toEqual(["beach.png"]);

  deleteLookPreset(look.id);
  const kept = await caches.open("velk-look-media");
  // `deleteLookPreset` returns before the cache is cleared.
  await expect.poll(async () => (await kept.keys()).length).toBe(0);
});
