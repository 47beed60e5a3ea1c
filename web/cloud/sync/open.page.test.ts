import { answer, fakeService, signInHere } from "@engine/cloud/testing";
import { createProject, newProjectId, untilShowable, updateSyncState, whenLetGo } from "@engine/store";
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

it("gives up a project that comes when the person leaves, and lets nobody open it before that is over", async () => {
  signInHere("ada");
  const id = nanoid();
  const asked = fakeService({
    "GET /v1/studio/project": () => ({ project: { id, name: "Film", version: 1, doc_sha256: "a" } }),
    "GET /v1/studio/version": ({ init: { signal } }) =>
      new Promise((_come, end) => signal!.addEventListener("abort", () => end(signal!.reason))),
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
