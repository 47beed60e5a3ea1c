import type { AssetRecord } from "@document/sources";
import {
  createProject,
  newProjectId,
  openProjectDatabase,
  untilShowable,
  updateSyncState,
  whenLetGo,
} from "@document/store";
import { storeAssetFile } from "@picture/media/import/files";
import { answer, fakeService, signInHere } from "@service/session/testing";
import { nanoid } from "nanoid";
import { afterEach, expect, it, vi } from "vitest";
import { prepareProjectOpen } from ".";

afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
});

it("opens nothing under an address that belongs to somebody else", async () => {
  signInHere("ada");
  fakeService({
    "GET /v1/studio/project": () => ({ project: null }),
    "POST /v1/studio/project": () => answer(404, { error: "no_such_project" }),
  });
  await expect(prepareProjectOpen(nanoid())).rejects.toThrow("It isn’t in your account.");
  await expect(prepareProjectOpen("wild dream")).rejects.toThrow("misspelt");
  await prepareProjectOpen(newProjectId());

  // What a team has on this device stays the team's.
  const { id } = await createProject("Film");
  await prepareProjectOpen(id);
  await updateSyncState(id, { userId: "ada", syncedVersion: 3, syncedHash: "a" });
  await expect(prepareProjectOpen(id)).rejects.toThrow("no longer in its team");

  signInHere(null);
  await expect(prepareProjectOpen(nanoid())).rejects.toThrow("Sign in to open it.");
});

const silent = ({ init: { signal } }: { init: RequestInit }) =>
  new Promise((_come, end) => signal?.addEventListener("abort", () => end(signal.reason)));

it("gives up a project that comes when the person leaves, and lets nobody open it before that is over", async () => {
  signInHere("ada");
  const id = nanoid();
  const asked = fakeService({
    "GET /v1/studio/project": () => ({ project: { id, name: "Film", version: 1, doc_sha256: "a" } }),
    "GET /v1/studio/version": silent,
  });
  const leaving = new AbortController();
  const opening = untilShowable(id, prepareProjectOpen(id, leaving.signal));
  await vi.waitFor(() => expect(asked).toContain("GET /v1/studio/version"));
  const isFree = vi.fn();
  const free = whenLetGo(id).then(isFree);
  await new Promise((go) => setTimeout(go));
  expect(isFree).not.toHaveBeenCalled();
  leaving.abort();
  await expect(opening).rejects.toThrow();
  await free;
});

it("lets go of a project that the person leaves while the account is silent about its damaged programs", async () => {
  signInHere("ada");
  const { id } = await createProject();
  const asked = fakeService({
    "GET /v1/studio/project": () => ({ project: { id, name: "Film", version: 1, doc_sha256: "a" } }),
    "GET /v1/studio/version": silent,
  });
  await updateSyncState(id, { userId: "ada", syncedVersion: 1, syncedHash: "a" });
  const { handle } = await storeAssetFile(id, "program", "text/javascript", new Blob(["damaged"]));
  const hash = `script:${"0".repeat(64)}`;
  const facts = { id: "program", name: "program", hash, type: "SCRIPT", mimeType: "text/javascript" };
  const program = { ...facts, size: 4, lastModified: 0, createdAt: new Date(0).toISOString(), handle };
  await (await openProjectDatabase(id)).put("assets", program as unknown as AssetRecord);
  const leaving = new AbortController();
  const opening = prepareProjectOpen(id, leaving.signal);
  await vi.waitFor(() => expect(asked).toContain("GET /v1/studio/version"));
  leaving.abort();
  await opening;
});
