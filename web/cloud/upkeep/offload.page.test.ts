/*
 * Tests how local copies of projects go and come back, with the page's own databases and a faked
 * account service. `savedProject` brings a project to the point where device and account agree and
 * the last visit is long ago; each test then disturbs one side and looks at what is freed, kept or
 * restored. Everyone is signed in as the same user, because both freeing and restoring depend on
 * the session.
 */
import { copiesOfProject, prepareProjectOpen } from "@cloud/sync";
import {
  closeProjectDatabase,
  createProject,
  deleteProject,
  duplicateProject,
  getProjectEntry,
  isProjectOnDevice,
  listRecentProjects,
  noteProjectEdited,
  openProjectDatabase,
  projectDatabaseName,
  putProjectEntry,
  updateSyncState,
} from "@document/store";
import { answer, fakeService, signInHere } from "@service/session/testing";
import { encodeDocumentBody, reconcileProjectList } from "@service/studio";
import { deleteDB } from "idb";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { offloadOldProjects } from "./offload";

beforeEach(() => signInHere("ada"));
// Projects go before the sign-out and before the stubbed globals are restored, so the next test
// starts with an empty list.
afterEach(async () => {
  for (const { id } of await listRecentProjects(100)) await deleteProject(id);
  signInHere(null);
  vi.unstubAllGlobals();
});

/** A project that the account has as it is here, by what answers for it there. */
async function savedProject(name: string) {
  const entry = await createProject(name);
  const { id } = entry;
  await (await openProjectDatabase(id)).put("entities", { id: "1", eid: 1, Name: name });
  // The hash is taken after the entity was written and noted as the synced one. Any later change
  // to the entities makes the two differ, which is how a test makes unsaved changes.
  const { json, sha256 } = await copiesOfProject(id, "ada").readLocal();
  await updateSyncState(id, { userId: "ada", syncedVersion: 1, syncedHash: sha256 });
  // A date in 2020 is far beyond the 60 days after which a project counts as old.
  await putProjectEntry({ ...entry, lastAccessedAt: "2020-01-01T00:00:00Z" });
  return { id, name, version: 1, doc_sha256: sha256, updated_at: "2020-01-01T00:00:00Z", json };
}

it("brings a project back whose database the browser has cleared, instead of opening it empty", async () => {
  const saved = await savedProject("Cleared");
  fakeService({
    "GET /v1/studio/project": () => ({ project: saved }),
    "GET /v1/studio/version": async () => new Response(await encodeDocumentBody(saved.json)),
  });
  // An open connection could hold up the deletion of the database.
  await closeProjectDatabase(saved.id);
  await deleteDB(projectDatabaseName(saved.id));
  const read = async () => (await openProjectDatabase(saved.id)).get("entities", "1");
  await prepareProjectOpen(saved.id);
  expect(await read()).toMatchObject({ Name: "Cleared" });
  // A page may have made the database anew.
  await (await openProjectDatabase(saved.id)).delete("entities", "1");
  // This time the database exists but lacks its content, so its mere presence must not count as
  // having the project.
  await prepareProjectOpen(saved.id);
  expect(await read()).toMatchObject({ Name: "Cleared" });
});

it("frees old projects that are safe in the account, which come back when they are opened", async () => {
  const [safe, changed] = [await savedProject("Safe"), await savedProject("Changed")];
  // Written straight into the database: the synced version still equals the account's, and only
  // the comparison of hashes can tell that this project must stay.
  await (await openProjectDatabase(changed.id)).put("entities", { id: "1", eid: 1, Name: "Newer" });
  const find = (id: string | null) => [safe, changed].find((one) => one.id === id)!;
  fakeService({
    "GET /v1/studio/project": ({ query }) => ({ project: find(query.get("id")) }),
    "GET /v1/studio/version": async ({ query }) =>
      new Response(await encodeDocumentBody(find(query.get("id")).json)),
  });
  expect(await offloadOldProjects()).toEqual([safe.id]);
  expect([await isProjectOnDevice(safe.id), await isProjectOnDevice(changed.id)]).toEqual([false, true]);
  // Only the document left the device. The entry in the list stays, so there is still something to
  // open.
  expect((await getProjectEntry(safe.id))?.name).toBe("Safe");
  // An empty copy would pass for a whole one.
  expect(await duplicateProject(safe.id)).toBe(null);
  // The attempt to copy must not have created an empty database along the way.
  expect(await isProjectOnDevice(safe.id)).toBe(false);

  signInHere(null);
  await expect(prepareProjectOpen(safe.id)).rejects.toThrow("Sign in to open it.");
  signInHere("ada");
  await prepareProjectOpen(safe.id);
  expect(await (await openProjectDatabase(safe.id)).get("entities", "1")).toMatchObject({ Name: "Safe" });
});

it("frees what was deleted on another device, but for work that only this one has", async () => {
  const [deleted, changed] = [await savedProject("Deleted"), await savedProject("Changed")];
  // Marks an edit one second ahead of now, so it counts as later than anything saved before.
  await noteProjectEdited(changed.id, Date.now() + 1000);
  fakeService({
    "GET /v1/studio/projects": () => ({ projects: [] }),
    "POST /v1/studio/project": () => answer(410, { error: "project_deleted" }),
  });
  // The account lists neither project and answers 410 for them. The one without newer work is
  // removed; the other lives on as a copy under a new name.
  expect(await reconcileProjectList()).toMatchObject({ removed: ["Deleted"], kept: ["Changed (Copy)"] });
  // Both old ids are gone, since the kept work moved to a new project.
  expect([await isProjectOnDevice(deleted.id), await isProjectOnDevice(changed.id)]).toEqual([false, false]);
  const [copy, ...others] = await listRecentProjects(100);
  expect([copy?.name, others]).toEqual(["Changed (Copy)", []]);
  expect(await (await openProjectDatabase(copy!.id)).getAll("entities")).toHaveLength(1);
});
