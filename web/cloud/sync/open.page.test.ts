import { answer, fakeService, signInHere } from "@engine/cloud/testing";
import { createProject, newProjectId, updateSyncState } from "@engine/store";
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
