/*
 * Deletes, as a signed-in person, a project that this device has only seen listed, and expects a
 * pending deletion to remain for the account to hear of.
 */
import { isProjectDeletePending } from "@document/store/projects";
import { fakeService, signInHere } from "@service/session/testing";
import { afterEach, expect, it, vi } from "vitest";
import { deletePersonsProject } from "./delete-project";

afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
});

it("has the account hear of a project that a new device lists but hasn't taken in yet", async () => {
  signInHere("ada");
  fakeService({});
  await deletePersonsProject("listedonly1234567890a", false);
  expect(isProjectDeletePending("listedonly1234567890a")).toBe(true);
});
