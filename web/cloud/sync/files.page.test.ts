/*
 * Runs the moving of a project's files against the browser's own files and databases, with fakes
 * only for the network. A test usually stores an asset file, puts a record with a `pending` gap
 * into a world or the project's database, and says where the account has the bytes. Then it
 * uploads, fills or restores, and checks both the bytes in the file and the gap that is left.
 * Several tests start the same work twice at once, because an exchange and somebody else's request
 * can meet over one file.
 */
import "@canvas/run/parts";
import { type AssetRecord, awaitedPictureOf } from "@document/sources";
import {
  createProject,
  deleteProject,
  listMediaOfProject,
  openBaseDatabase,
  openProjectDatabase,
  putRemoteMappings,
  updateSyncState,
} from "@document/store";
import { createEditorWorld } from "@document/world/core";
import { saveScriptAsset } from "@picture/media/import";
import { storeAssetFile, writeFile } from "@picture/media/import/files";
import { answer, fakeService, signInHere } from "@service/session/testing";
import { encodeDocumentBody } from "@service/studio";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { setRoomLink } from "../live/state";
import { copiesOfProject } from "./device";
import {
  fillFiles,
  learnFilePlace,
  restoreGeneratedFile,
  restoreGeneratedFiles,
  takeOverReasons,
  uploadFiles,
} from "./files";

let id: string;
// The project is made anew for each test, so records, mappings and bases stored under `id` can't
// reach the next one. Its sync state names the user who is signed in and whose copies the tests
// read.
beforeEach(async () => {
  signInHere("ada");
  ({ id } = await createProject());
  await updateSyncState(id, { userId: "ada" });
});
afterEach(async () => {
  await deleteProject(id);
  signInHere(null);
  vi.unstubAllGlobals();
});

// A refusal for quota is news although no byte was sent: the reason has to travel in the document.
// `left` stays 0, so `createFileTransfer` goes on at once and doesn't count the film as unsent.
it("tells other devices why the account has no file of a film", async () => {
  const { handle } = await storeAssetFile(id, "film", "video/mp4", new Blob(["film"]));
  const facts = { id: "film", name: "film", hash: "1", type: "VIDEO", mimeType: "video/mp4", size: 4 };
  const film = { ...facts, handle } as unknown as AssetRecord;
  await (await openProjectDatabase(id)).put("assets", film);
  const full = () => answer(413, { error: "quota_exceeded" });
  fakeService({ "POST /v1/upload-presign": full, "POST /__sign": () => ({ urls: {} }) });
  const copies = copiesOfProject(id, "ada");
  const read = await copies.readLocal();
  const never = new AbortController().signal;
  const uploaded = await uploadFiles(await listMediaOfProject(id), read, new Map(), () => {}, never);
  expect(uploaded).toEqual({ hasNews: true, left: 0 });
  // Read again, because the first snapshot was taken before the upload was refused and can't hold
  // the reason.
  const { document } = await copies.readLocal();
  expect(document.assets[0]?.gap).toEqual({ reason: "quota" });

  // On the other device the film has been waited for.
  const world = createEditorWorld(id, null as never);
  // Same film, but this device only knows that it is pending. The document's `quota` has to
  // replace that.
  world.assets.set("film", { ...film, velkGap: { reason: "pending" } });
  await takeOverReasons(world, document);
  expect(world.assets.get("film")?.velkGap).toEqual({ reason: "quota" });
});

it("saves a template's program also when its file was damaged on this device", async () => {
  const world = createEditorWorld(id, null as never);
  const { handle } = await saveScriptAsset(world, "// a program");
  // The copies are read by project id and not from this world, so what it has queued must be
  // written first.
  await world.store.queue.drain();
  const copies = copiesOfProject(id, "ada");
  const whole = await copies.readLocal();
  const body = await encodeDocumentBody(whole.json);
  // The base and the sync state have to agree on version 3 and on the hash, as after a finished
  // save.
  await (await openBaseDatabase()).put("bases", { projectId: id, version: 3, sha256: whole.sha256, body });
  await updateSyncState(id, { syncedVersion: 3, syncedHash: whole.sha256 });

  // Cuts the file from 12 characters to 4. The full text can then come only from the base, and the
  // equal hash shows that the damage doesn't count as a change to the project.
  await writeFile(handle as FileSystemFileHandle, new Blob(["// a"]));
  const { document, sha256 } = await copies.readLocal();
  expect(document.assets[0]?.inline).toEqual({ text: "// a program" });
  expect(sha256).toBe(whole.sha256);
});

it("writes a file once that two ask for at once", async () => {
  const { handle } = await storeAssetFile(id, "film", "video/mp4", new Blob([]));
  const world = createEditorWorld(id, null as never);
  const facts = { id: "film", name: "film", hash: "1", type: "VIDEO", mimeType: "video/mp4", size: 4 };
  world.assets.set("film", { ...facts, handle, velkGap: { reason: "pending" } } as unknown as AssetRecord);
  const [key, url] = ["users/ada/film.mp4", URL.createObjectURL(new Blob(["film"]))];
  await putRemoteMappings([
    { projectId: id, assetId: "film", url, key, sourceHash: "1", bytes: 0, sourceModified: 0 },
  ]);
  // Spied on only now, so that storing the empty file above isn't counted.
  const write = vi.spyOn(FileSystemFileHandle.prototype, "createWritable");
  const failed = new Map<string, string>();
  const fill = () =>
    fillFiles(
      world,
      new Set(),
      failed,
      () => {},
      new AbortController().signal,
      async () => new Map([[key, url]]),
    );
  // Both calls share `failed`: one write and an empty map mean that the second neither wrote again
  // nor noted a refusal.
  await Promise.all([fill(), fill()]);
  expect([write.mock.calls.length, failed.size]).toEqual([1, 0]);
  expect(await (await world.assets.get("film")!.handle.getFile()).text()).toBe("film");
  write.mockRestore();
});

it("shows the account's small picture of a film until that is here", async () => {
  const { handle } = await storeAssetFile(id, "film", "video/mp4", new Blob([]));
  const world = createEditorWorld(id, null as never);
  const film = new Blob(["film".repeat(1e5)]);
  const facts = {
    id: "film",
    name: "film",
    hash: "1",
    type: "VIDEO",
    mimeType: "video/mp4",
    size: film.size,
  };
  world.assets.set("film", { ...facts, handle, velkGap: { reason: "pending" } } as unknown as AssetRecord);
  const [key, url] = ["users/ada/film.mp4", "https://velk/film.mp4?signature=1"];
  await putRemoteMappings([
    { projectId: id, assetId: "film", url, key, sourceHash: "1", bytes: 0, sourceModified: 0 },
  ]);
  const canvas = new OffscreenCanvas(16, 9);
  // A canvas that never had a context may refuse to become a blob.
  canvas.getContext("2d");
  const small = await canvas.convertToBlob();
  const seen = () => vi.waitFor(() => expect(awaitedPictureOf(world, "film")?.width).toBe(16));
  let pictures = 0;
  vi.stubGlobal("fetch", async (address: string) => {
    if (address === `${url}&small=true`) {
      pictures++;
      return new Response(small);
    }
    // Holds the film back until the picture shows. If it never does, the wait runs out and the
    // film's request fails, so the order is really tested.
    await seen();
    return new Response(film);
  });
  const ends = new AbortController().signal;
  const fill = () =>
    fillFiles(
      world,
      new Set(),
      new Map(),
      () => {},
      ends,
      async () => new Map([[key, url]]),
    );
  // Whoever adds another file has all looked for that are lacking.
  await Promise.all([fill(), fill()]);
  expect(pictures).toBe(1);
  // With the film in place both the gap and the picture standing in for it must be gone.
  expect([world.assets.get("film")?.velkGap, awaitedPictureOf(world, "film")]).toEqual([
    undefined,
    undefined,
  ]);
});

it("never puts the former film in the place of one whose file is still on its way", async () => {
  const { handle } = await storeAssetFile(id, "film", "video/mp4", new Blob([]));
  const world = createEditorWorld(id, null as never);
  const facts = { id: "film", name: "film", hash: "new", type: "VIDEO", mimeType: "video/mp4", size: 8 };
  const film = { ...facts, handle, velkGap: { reason: "pending" } } as unknown as AssetRecord;
  world.assets.set("film", film);
  const place = (name: string) => ({ key: `users/ada/${name}.mp4`, url: `https://velk/${name}` });
  const bytes = { bytes: 3, sourceModified: 1 };
  // The known place belongs to hash `old` while the record asks for `new`. Both addresses are on
  // offer below, so only the hash can keep the old film out.
  await putRemoteMappings([{ projectId: id, assetId: "film", ...place("old"), sourceHash: "old", ...bytes }]);
  const files = new Map([
    [place("old").key, URL.createObjectURL(new Blob(["old"]))],
    [place("new").key, URL.createObjectURL(new Blob(["new film"]))],
  ]);
  const fill = () =>
    fillFiles(
      world,
      new Set(),
      new Map(),
      () => {},
      new AbortController().signal,
      async () => files,
    );
  await fill();
  // The very same record, not an equal one: the fill left it alone, with its gap.
  expect(world.assets.get("film")).toBe(film);
  await learnFilePlace(id, film, place("new"));
  await fill();
  expect(await (await world.assets.get("film")!.handle.getFile()).text()).toBe("new film");
});

it("brings a generated picture back that the account lacks, and none in the place of another file", async () => {
  const world = createEditorWorld(id, null as never);
  const facts = { hash: "1", type: "IMAGE", mimeType: "image/png", size: 4, generationId: "g" };
  for (const [at, name] of ["lake", "replaced"].entries()) {
    const { handle } = await storeAssetFile(id, name, "image/png", new Blob([]));
    // Both records name output 0 of one generation and differ in size: 4 bytes for `lake`, which
    // fits the answer, and 5 for `replaced`, which doesn't.
    const asset = { ...facts, id: name, name, size: 4 + at, generationOutputIndex: 0, handle };
    world.assets.set(name, { ...asset, velkGap: { reason: "pending" } } as unknown as AssetRecord);
  }
  const json = { headers: { "Content-Type": "application/json" } };
  const told = JSON.stringify({ status: "completed", r2_keys: ["generations/a/0.png"] });
  const asked = fakeService({
    "GET /v1/generations/g": () => new Response(told, json),
    "GET /v1/file/generations/a/0.png": () => new Response("lake"),
  });
  const tried = new Set<string>();
  // `tried` is kept between the runs, as `createFileTransfer` keeps `lost`.
  const restore = () => restoreGeneratedFiles(world, new Set(), tried, new AbortController().signal);
  // What a teammate has just made comes from them.
  setRoomLink({ noteSave() {}, async settle() {}, noteUpload() {}, isAwaited: () => true });
  await restore();
  expect(asked).toEqual([]);
  setRoomLink(null);
  await restore();
  expect([...world.assets.values()].map(({ velkGap }) => velkGap?.reason)).toEqual([undefined, "pending"]);
  expect(await (await world.assets.get("lake")!.handle.getFile()).text()).toBe("lake");
  const count = asked.length;
  // Nothing is asked again: `lake` has no gap any more, and `replaced` was tried in vain.
  await restore();
  expect(asked).toHaveLength(count);
});

it("tries to restore a picture again for whoever waited while that failed for somebody else", async () => {
  const world = createEditorWorld(id, null as never);
  const { handle } = await storeAssetFile(id, "lake", "image/png", new Blob([]));
  const facts = {
    id: "lake",
    name: "lake",
    type: "IMAGE",
    mimeType: "image/png",
    size: 4,
    generationId: "g",
  };
  const lake = { ...facts, handle, velkGap: { reason: "pending" } };
  world.assets.set("lake", lake as unknown as AssetRecord);
  // Handed out in order, so the first request fails and the next succeeds.
  const answers = [answer(503, {}), answer(200, { status: "completed", r2_keys: ["generations/a/0.png"] })];
  fakeService({
    "GET /v1/generations/g": () => answers.shift()!,
    "GET /v1/file/generations/a/0.png": () => new Response("lake"),
  });
  const restore = () => restoreGeneratedFile(world, "lake", new Set(), new AbortController().signal);
  // Settled rather than awaited together, since the first call is meant to reject. The second must
  // make its own attempt instead of inheriting that failure.
  const [first, second] = await Promise.allSettled([restore(), restore()]);
  expect([first.status, second.status]).toEqual(["rejected", "fulfilled"]);
  expect(await (await world.assets.get("lake")!.handle.getFile()).text()).toBe("lake");
});
