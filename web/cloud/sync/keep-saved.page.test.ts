/*
 * Runs the sync controller on a real project store against a faked service, and checks when
 * documents and files are sent and which status is told meanwhile. Each test gets a new project
 * that belongs to "ada" and an editor world for it. A test names the answers by route, starts the
 * controller with `keepSaved` before or after it adds a film, and then drives passes through
 * `saveNow`. The list that `fakeService` returns tells which requests were made.
 */
import "@canvas/run/parts";
import { type AssetRecord, markAssetsChanged } from "@document/sources";
import {
  createProject,
  deleteProject,
  type ProjectStore,
  putRemoteMappings,
  updateSyncState,
} from "@document/store";
import { createEditorWorld, createEntity, type EditorWorld, setComponent } from "@document/world/core";
import { storeAssetFile } from "@picture/media/import/files";
import { answer, fakeService, signInHere } from "@service/session/testing";
import { encodeDocumentBody } from "@service/studio";
import { createRoot } from "solid-js";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { endLiveState, setLiveRoomInStep, setTeamReadOnly } from "../live/state";
import { SyncController } from "./keep-saved";
import { saveNow, syncStatus } from "./status";

let id: string;
let world: EditorWorld;
/**
 * Does nothing until a controller runs, so cleaning up also works after a test that failed before
 * that.
 */
let stop = () => {};
beforeEach(async () => {
  signInHere("ada");
  ({ id } = await createProject());
  // The controller fetches lacking files ahead of the first save only if this matches who is
  // signed in.
  await updateSyncState(id, { userId: "ada" });
  world = createEditorWorld(id, null as never);
});
afterEach(async () => {
  // Ends the controller first: its signal is aborted and its rounds are stopped before the project
  // is deleted under it.
  stop();
  endLiveState();
  setTeamReadOnly(null);
  await deleteProject(id);
  signInHere(null);
  vi.unstubAllGlobals();
});

/**
 * The root gives the controller an owner, whose disposal runs its `onCleanup`.
 */
const keepSaved = (isBusy = false) =>
  createRoot((dispose) => {
    stop = dispose;
    SyncController(world, { isBusy: () => isBusy, reopen() {} });
  });

/**
 * Size and hash are the same whatever the content is. "film" has the 4 bytes that the record
 * tells, while an empty content together with a `velkGap` stands for a file that has yet to come.
 * A download is accepted because it has 4 bytes again, and because the mapping's `sourceHash` is
 * "1" like the hash here.
 */
async function addFilm(content: string, more: object = {}) {
  const { handle } = await storeAssetFile(id, "film", "video/mp4", new Blob([content]));
  const facts = { id: "film", name: "film", hash: "1", type: "VIDEO", mimeType: "video/mp4", size: 4 };
  world.assets.set("film", { ...facts, ...more, handle } as unknown as AssetRecord);
  (world.store as ProjectStore).queue.scheduleMedia(world, "assets", "film");
  markAssetsChanged(world);
}

const project = () => ({
  project: { id, version: 0, doc_sha256: null as string | null, team_id: "nordlys", name: "Film" },
});
const full = () => answer(413, { error: "quota_exceeded" });

it("sends a file that waits for the connection also after somebody else had the project", async () => {
  // Each save raises the version and keeps the hash it was sent, so the next look finds the
  // account as this device left it.
  let { project: head } = project();
  const asked = fakeService({
    "GET /v1/studio/project": () => ({ project: head }),
    "POST /v1/studio/save": ({ query }) => {
      head = { ...head, version: head.version + 1, doc_sha256: query.get("sha256") };
      return { project: head };
    },
    "POST /v1/upload-presign": () => Promise.reject(new TypeError("Failed to fetch")),
  });
  keepSaved();
  await addFilm("film");
  // With what is to be tried again it waits for the files, too.
  await saveNow("film");
  expect(asked).toContain("POST /v1/upload-presign");

  // From here on somebody else has the project, and this device's own saves are not what brings
  // the file up.
  setTeamReadOnly({ kind: "teammate" } as never);
  await saveNow("film");
  // Forgets the earlier requests, or the last expectation would be met by the first attempt.
  asked.length = 0;
  setLiveRoomInStep(true);
  // Without an asset id `saveNow` doesn't wait for the files, hence the wait below.
  await saveNow();
  await vi.waitFor(() => expect(asked).toContain("POST /v1/upload-presign"));
});

it("forgets that there was no connection as soon as there is one, also with nothing to save", async () => {
  let { project: head } = project();
  let isOffline = false;
  fakeService({
    "GET /v1/studio/project": () =>
      isOffline ? Promise.reject(new TypeError("Failed to fetch")) : { project: head },
    "POST /v1/studio/save": ({ query }) => {
      head = { ...head, version: head.version + 1, doc_sha256: query.get("sha256") };
      return { project: head };
    },
  });
  // Gives the first round something to save. Nothing changes after it, so the third has to find
  // the connection again by looking alone.
  setComponent(world, createEntity(world), world.components.Geometry, 0);
  keepSaved();
  for (const told of ["saved", "offline", "saved"]) {
    isOffline = told === "offline";
    await saveNow();
    expect(syncStatus().kind).toBe(told);
  }
});

it("sends what the account refused again only when it has changed, or the person asks for it", async () => {
  const asked = fakeService({ "GET /v1/studio/project": project, "POST /v1/studio/save": full });
  const saves = () => asked.filter((request) => request === "POST /v1/studio/save").length;
  const looks = () => asked.filter((request) => request === "GET /v1/studio/project").length;
  setComponent(world, createEntity(world), world.components.Geometry, 0);
  keepSaved();
  await saveNow();
  expect(syncStatus().kind).toBe("failed");
  const [sent, before] = [saves(), looks()];
  // Focus starts a pass without forgetting the refusal: the project is looked up again, but the
  // same document isn't sent.
  dispatchEvent(new Event("focus"));
  await vi.waitFor(() => expect(looks()).toBeGreaterThan(before));
  await vi.waitFor(() => expect(syncStatus().kind).toBe("failed"));
  expect(saves()).toBe(sent);
  // Asking for it forgets the refusal first, which allows exactly one more attempt.
  await saveNow();
  expect(saves()).toBe(sent + 1);
});

it("sends a file whose save failed also when somebody else saves from then on", async () => {
  const asked = fakeService({
    "GET /v1/studio/project": project,
    "POST /v1/studio/save": () => Promise.reject(new TypeError("Failed to fetch")),
    "POST /v1/upload-presign": full,
  });
  keepSaved();
  await addFilm("film");
  await saveNow();
  expect(syncStatus()).toEqual({ kind: "offline" });

  // The document never got through, yet the file must be asked for once a teammate saves. That its
  // upload is then refused doesn't matter here.
  setTeamReadOnly({ kind: "teammate" } as never);
  setLiveRoomInStep(true);
  await saveNow();
  await vi.waitFor(() => expect(asked).toContain("POST /v1/upload-presign"));
});

it("asks again for a file that couldn't be had also while somebody else saves", async () => {
  let isBroken = true;
  const [key, url] = ["users/ada/film.mp4", `${location.origin}/film.mp4`];
  fakeService({
    "GET /v1/studio/project": project,
    "POST /__sign": () => ({ urls: { [key]: url } }),
    "GET /film.mp4": () => (isBroken ? answer(404, {}) : new Response("film")),
  });
  await addFilm("", { velkGap: { reason: "pending" } });
  // Tells that the account has the film. The key isn't a public one, so its address comes from the
  // signing route.
  await putRemoteMappings([
    { projectId: id, assetId: "film", url, key, sourceHash: "1", bytes: 0, sourceModified: 0 },
  ]);
  setTeamReadOnly({ kind: "teammate" } as never);
  setLiveRoomInStep(true);
  keepSaved();
  await saveNow();
  // Falls back to the status itself, so that a failing expectation shows what was told instead.
  const reason = () => {
    const status = syncStatus();
    return status.kind === "saved" ? status.missing.get("film") : status.kind;
  };
  await vi.waitFor(() => expect(reason()).toBe("download_failed"));
  isBroken = false;
  // With the asset id it tries the failed download again and waits until the files have settled,
  // so the record can be checked right away.
  await saveNow("film");
  expect(world.assets.get("film")?.velkGap).toBeUndefined();
});

it.each([
  { told: "failed", version: 0, isBusy: false },
  // Another device's changes come first, and the person is in the middle of something.
  { told: "waiting", version: 1, isBusy: true },
])("goes on telling that nothing could be saved while files come ($told)", async (of) => {
  // Holds the download open until the test calls it with the film.
  let bring = (_film: Response) => {};
  const [key, url] = ["users/ada/film.mp4", `${location.origin}/film.mp4`];
  const { project: head } = project();
  // A valid but empty document, which the account gives out as the other device's version.
  const theirs = JSON.stringify({
    format: 1,
    projectId: id,
    entities: [],
    folders: [],
    fonts: [],
    assets: [],
  });
  const asked = fakeService({
    "GET /v1/studio/project": () => ({ project: { ...head, version: of.version } }),
    "GET /v1/studio/version": async () => new Response(await encodeDocumentBody(theirs)),
    "POST /v1/studio/save": full,
    "POST /__sign": () => ({ urls: { [key]: url } }),
    "GET /film.mp4": () => new Promise((come) => (bring = come)),
  });
  await addFilm("", { velkGap: { reason: "pending" } });
  await putRemoteMappings([
    { projectId: id, assetId: "film", url, key, sourceHash: "1", bytes: 0, sourceModified: 0 },
  ]);
  keepSaved(of.isBusy);
  // The film has to be on its way before the save meets its obstacle.
  await vi.waitFor(() => expect(asked).toContain("GET /film.mp4"));
  await saveNow();
  expect(syncStatus().kind).toBe(of.told);
  bring(new Response("film"));
  await vi.waitFor(() => expect(world.assets.get("film")?.velkGap).toBeUndefined());
  // Lets what follows the download's end run too, since that is where the status could be
  // overwritten.
  await new Promise((go) => setTimeout(go));
  expect(syncStatus().kind).toBe(of.told);
});
