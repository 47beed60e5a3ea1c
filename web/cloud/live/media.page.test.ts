/*
 * Runs the media share on a real project and editor world, with the service faked. The tests go
 * both ways: what the world holds must turn up in `share.values`, and what `share.apply` is given
 * must turn up in the world. Listing happens in the background after a short wait, so its results
 * are polled for, while `apply` can be awaited. Each test fakes the service before it calls
 * `start`, since that begins the first refresh at once.
 */
import "@canvas/run/parts";
import { liveFontId } from "@contracts/live-room";
import { type AssetRecord, readAssetFile } from "@document/sources";
import { createProject, deleteProject, putRemoteMappings, updateSyncState } from "@document/store";
import {
  attachComponent,
  createEditorWorld,
  createEntity,
  DEFAULT_CLIP_LENGTH,
  deleteEntity,
  type EditorWorld,
  setComponent,
} from "@document/world/core";
import fontAddress from "@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?url";
import { storeAssetFile } from "@picture/media/import/files";
import { fakeService, signInHere } from "@service/session/testing";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import "../media/fonts";
import { createLiveMediaShare } from "./media";

let id: string;
let world: EditorWorld;
let share: ReturnType<typeof createLiveMediaShare>;
const onChanged = vi.fn();
beforeEach(async () => {
  // The key of the first test lies under `users/ada/`, which makes it one of the own account that
  // has to be shared first.
  signInHere("ada");
  ({ id } = await createProject());
  await updateSyncState(id, { userId: "ada" });
  world = createEditorWorld(id, null as never);
  share = createLiveMediaShare(world, { onReady() {}, onChanged, onFile() {} });
});
// Stopping comes first: it ends the session and cancels a waiting refresh before the project is
// deleted.
afterEach(async () => {
  share.stop();
  await deleteProject(id);
  signInHere(null);
  vi.unstubAllGlobals();
});

/**
 * Has no handle, so a listed record that equals it also shows that the handle was left out.
 */
const picture = {
  id: "picture",
  name: "A",
  type: "IMAGE",
  mimeType: "image/png",
  hash: "1",
  size: 4,
  folderId: null,
};

it("says where an own file lies once the others may read it", async () => {
  const key = `users/ada/${"a".repeat(32)}.png`;
  let mayShare = (_keys: string[]) => {};
  // Settles with the keys of the request, so the test can wait for the moment the share asks.
  const asked = new Promise<string[]>((ask) => (mayShare = ask));
  fakeService({
    "POST /v1/studio/team/media": ({ json }) => {
      mayShare(json.keys);
      return { shared: json.keys };
    },
  });
  const { handle } = await storeAssetFile(id, "picture", "image/png", new Blob(["film"]));
  // Size and time come from the stored file, and the mapping repeats them with the hash "1", so
  // that the upload counts as that of this very file.
  const { size: bytes, lastModified } = await handle.getFile();
  world.assets.set("picture", { ...picture, lastModified, handle } as unknown as AssetRecord);
  const place = { projectId: id, assetId: "picture", url: `http://velk/v1/media/${key}`, key };
  await putRemoteMappings([{ ...place, sourceHash: "1", bytes, sourceModified: lastModified }]);
  share.start();
  // The first listing lacks the address. This state can be seen because the next refresh waits 150
  // ms after the service has answered.
  await vi.waitFor(() =>
    expect(share.values?.get("picture")).toEqual({ record: { ...picture, lastModified } }),
  );
  expect(await asked).toEqual([key]);
  await vi.waitFor(() =>
    expect(share.values?.get("picture")?.remote).toEqual({ url: `/v1/media/${key}`, key, bytes }),
  );
});

it("tells the others that an account has no room for a file, and learns it from them", async () => {
  fakeService({});
  const { handle } = await storeAssetFile(id, "picture", "image/png", new Blob(["film"]));
  world.assets.set("picture", { ...picture, handle } as unknown as AssetRecord);
  // No upload is recorded for the picture and nobody has told of it, so `describe` gets as far as
  // the refusal and lists it as the gap.
  await updateSyncState(id, { refusedFiles: { picture: "quota" } });
  share.start();
  const gap = { reason: "quota" };
  await vi.waitFor(() => expect(share.values?.get("picture")).toEqual({ record: picture, gap }));

  const record = { ...picture, id: "theirs", hash: "2" };
  // With neither an address nor a reason, the file may still come: its gap is "pending" and it is
  // awaited. The reason given next ends the waiting.
  await share.apply("theirs", { record });
  expect(world.assets.get("theirs")?.velkGap).toEqual({ reason: "pending" });
  expect(share.isAwaited("theirs")).toBe(true);
  await share.apply("theirs", { record, gap });
  expect(world.assets.get("theirs")?.velkGap).toEqual(gap);
  expect(share.isAwaited("theirs")).toBe(false);
});

it("brings a file back with a layer whose deletion is undone, which somebody else has removed as unused", async () => {
  fakeService({});
  const { handle } = await storeAssetFile(id, "picture", "image/png", new Blob(["film"]));
  world.assets.set("picture", { ...picture, handle } as unknown as AssetRecord);
  share.start();
  await vi.waitFor(() => expect(share.values?.has("picture")).toBe(true));
  const { AssetId, Geometry } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, 0);
  setComponent(world, layer, AssetId, "picture");
  // The layer goes before the file does, so nothing uses the file when the removal arrives.
  deleteEntity(world, layer);
  await share.apply("picture", null);
  await vi.waitFor(() => expect(share.values?.has("picture")).toBe(false));
  // The replay calls `returnNeeded`, and the next line looks the file up without waiting, so it
  // has to be back by the time `undo` returns.
  world.history.undo();
  expect(await (await readAssetFile(world.assets.get("picture")!)).text()).toBe("film");
  // The others get it again, too.
  await vi.waitFor(() => expect(share.values?.has("picture")).toBe(true));
});

it("puts in place what others add, and nothing that could open files of this device", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  fakeService({});
  share.start();
  const handle = { kind: "velk-desktop-file", path: "/etc/passwd" };
  const note = { ...picture, id: "note", type: "TRANSCRIPT", mimeType: "text/plain" };
  // The record brings handles and a gap of its own. The asset must end up with neither
  // `directoryHandle` nor `velkGap`, and its handle must open the inline text, not the path.
  await share.apply("note", {
    record: { ...note, handle, directoryHandle: handle, velkGap: { reason: "a" } },
    inline: { text: "words" },
  });
  const here = world.assets.get("note")!;
  expect(await (await readAssetFile(here)).text()).toBe("words");
  expect(here).toEqual({ ...note, handle: here.handle });
  // A sequence is a folder of pictures on one device, and the next record lacks most fields.
  // Neither may become an asset, so only the note is left.
  await share.apply("frames", {
    record: { ...picture, id: "frames", type: "SEQUENCE", directoryHandle: handle },
  });
  await share.apply("other", { record: { id: "other", type: "IMAGE" } });
  expect([...world.assets.keys()]).toEqual(["note"]);

  const folder = (id: string, parentId: string | null) =>
    share.apply(id, { record: { id, type: "FOLDER", name: id, parentId } });
  await folder("outer", null);
  await folder("inner", "outer");
  // `inner` already lies in `outer`, so this move would close a circle. `outer` has to stay at the
  // top.
  await folder("outer", "inner");
  expect(world.folders.get("outer")?.parentId).toBeNull();

  const font = { source: "url(file:///etc/passwd)", family: "Inter", weight: "700" };
  const fontId = liveFontId(font);
  await share.apply(fontId, { record: { id: fontId, type: "FONT", ...font } });
  // The font is kept by its family, but the path in its source must not get into the world.
  expect(world.fonts.map(({ family }) => family)).toEqual(["Inter"]);
  expect(JSON.stringify(world.fonts)).not.toContain("passwd");

  await share.apply("note", null);
  await share.apply("inner", null);
  expect([world.assets.size, [...world.folders.keys()]]).toEqual([0, ["outer"]]);
});

it("gives a layer that came before its sound the length of the sound", async () => {
  fakeService({});
  share.start();
  const { Audio, AssetId, Computed, Geometry } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, 0);
  attachComponent(world, layer, Audio);
  setComponent(world, layer, AssetId, "sound");
  // Read before the sound arrives, because the same entry is overwritten later.
  const before = Computed.duration[layer];
  const record = { ...picture, id: "sound", type: "AUDIO", mimeType: "audio/wav", duration: 8 };
  await share.apply("sound", { record });
  // Lengths are in frames: at 30 frames a second, 8 seconds would make 240. Until the sound is
  // known, the default length holds.
  expect([before, Computed.duration[layer]]).toEqual([DEFAULT_CLIP_LENGTH, 8 * world.frameRate]);
});

it("loads a teammate's font from the media library, by one's own right to it", async () => {
  const key = "users/mira/house.woff2";
  // Answers with the address of a real font file for the first key asked for, so the browser has
  // something to load.
  fakeService({ "POST /__sign": ({ json }) => ({ urls: { [json.keys[0]]: fontAddress } }) });
  share.start();
  const font = { source: `library:${key}`, family: "House", weight: "400", style: 0 };
  const id = liveFontId(font);
  await share.apply(id, { record: { id, type: "FONT", ...font } });
  // The source stays the library key; the signed address is only for loading and isn't kept in the
  // project.
  expect(world.fonts).toEqual([font]);
  expect(document.fonts.check("16px House")).toBe(true);
});
