/*
 * Checks through the command line's own procedures that a project claimed by one account is hidden
 * from another and can't be deleted by it.
 */
import { claimProjectForAccount, createProject, getProjectEntry } from "@document/store";
import { signInHere } from "@service/session/testing";
import { afterEach, expect, test } from "vitest";
import { cliCallerFor } from "./router";

// The sign-in outlasts a test, so it is taken back after each one.
afterEach(() => signInHere(null));

test("the projects of others on this device are neither told nor deleted", async () => {
  const [own, other] = [await createProject("Own"), await createProject("Other")];
  await claimProjectForAccount(other.id, "ben");
  signInHere("ada");
  const told = (await cliCallerFor("project.list")!({})) as { id: string }[];
  expect(told.map(({ id }) => id)).toContain(own.id);
  expect(told.map(({ id }) => id)).not.toContain(other.id);
  await expect(cliCallerFor("project.delete")!({ id: other.id })).rejects.toThrow(
    "belongs to another account",
  );
  // The refusal must come before anything is removed.
  expect(await getProjectEntry(other.id)).toBeTruthy();
  await cliCallerFor("project.delete")!({ id: own.id });
  expect(await getProjectEntry(own.id)).toBeFalsy();
});
