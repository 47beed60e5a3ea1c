/*
 * Runs the cloud functions for projects and media against a running service, with a newly
 * signed-up account for each test. A project goes through registering, saving, a refused second
 * save, reading back, renaming and deleting. Files go up whole and in parts, come back through
 * signed addresses and are then recycled. The last test joins the device's project store with the
 * account: a local copy that maps the same file keeps that file from being recycled.
 */
import {
  createProject,
  duplicateProject,
  listRemoteMappings,
  newProjectId,
  openProjectDatabase,
  putRemoteMapping,
} from "@document/store";
import { signOutLocally } from "@service/session/session";
import { signUpWithService } from "@service/session/testing";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import {
  decodeDocumentBody,
  deleteCloudProject,
  downloadMediaFile,
  encodeDocumentBody,
  fetchCloudHead,
  fetchVersionBody,
  listCloudProjects,
  recycleUnusedProjectFiles,
  registerProjectInCloud,
  renameCloudProject,
  saveCloudProject,
  signMediaUrls,
  uploadAssetFile,
  uploadAssetMultipart,
} from ".";

// The real service, so that both sides keep to one contract.
beforeEach(() => signUpWithService(), 120_000);
afterEach(async () => {
  await signOutLocally();
  vi.unstubAllGlobals();
});

it("saves, meets another device's save, reads back, renames and deletes a project", async () => {
  const id = newProjectId();
  expect(await registerProjectInCloud(id, "Film")).toMatchObject({ version: 0, name: "Film" });
  const body = await encodeDocumentBody('{"words":"ä"}');
  // The base stays at 0 in both calls. The first save makes version 1, so the second, though
  // identical, is behind and rejects with the project as the service now has it.
  const save = () => saveCloudProject({ id, baseVersion: 0, sha256: "a", name: "Film & more", body });
  expect((await save()).project).toMatchObject({ version: 1, doc_sha256: "a" });
  await expect(save()).rejects.toMatchObject({ kind: "conflict", project: { version: 1 } });
  expect(await decodeDocumentBody(await fetchVersionBody(id, 1))).toBe('{"words":"ä"}');
  expect((await fetchCloudHead(id))?.name).toBe("Film & more");
  await renameCloudProject(id, "Other");
  expect((await listCloudProjects()).map(({ name }) => name)).toEqual(["Other"]);
  expect(await deleteCloudProject(id)).toBe(true);
  // A deleted id isn't free again: registering it is refused as deleted and doesn't begin a new
  // project.
  await expect(registerProjectInCloud(id, "Film")).rejects.toMatchObject({ kind: "deleted" });
});

it("uploads files whole and in parts, loads them again, and moves unused ones to the bin", async () => {
  const mimeType = "video/mp4";
  const small = await uploadAssetFile({ file: new Blob(["0123456789"]), name: "a.mp4", mimeType });
  const large = new Blob([new Uint8Array(20_000_000).fill(9)]);
  const parts = await uploadAssetMultipart({ file: large, name: "b.mp4", mimeType });
  // The third key lies outside this account. It is left out of the answer and doesn't fail the
  // whole request, so a caller has to look for each key.
  const urls = await signMediaUrls([small.key, parts.key, "users/somebody/else"]);
  expect([...urls.keys()].sort()).toEqual([small.key, parts.key].sort());
  const loaded = await downloadMediaFile(urls.get(parts.key)!);
  expect([loaded.size, loaded.type]).toEqual([large.size, mimeType]);
  // Both ends of a range count, so bytes 2 to 4 of "0123456789" are the three characters "234".
  expect(await (await fetch(urls.get(small.key)!, { headers: { Range: "bytes=2-4" } })).text()).toBe("234");

  const file = { path: small.key, name: "a.mp4" };
  expect((await recycleUnusedProjectFiles([file], newProjectId())).deleted).toEqual([file]);
  // A key the account doesn't have is reported as absent, not as deleted.
  const lost = { path: "users/somebody/else", name: "else" };
  expect((await recycleUnusedProjectFiles([lost], newProjectId())).absent).toEqual([lost]);
});

it("keeps the film of a deleted project that a copy on this device needs, and gives one again that is gone", async () => {
  const original = await createProject("Film");
  await openProjectDatabase(original.id);
  const film = await uploadAssetFile({ file: new Blob(["film"]), name: "a.mp4", mimeType: "video/mp4" });
  const mapping = { assetId: "a", ...film, sourceHash: "a", bytes: 4, sourceModified: 1 };
  await putRemoteMapping({ projectId: original.id, ...mapping });
  // The copy is made after the mapping is stored and takes it over, so two projects on this device
  // now lead to one key.
  const copy = (await duplicateProject(original.id))!;
  const row = { path: film.key, name: "a.mp4" };
  expect((await recycleUnusedProjectFiles([row], original.id)).kept).toEqual([
    { row, projects: ["Film (Copy)"] },
  ]);

  // This mapping names a key that the account has no file for. Registering the copy drops it and
  // keeps "a", whose file is there.
  await putRemoteMapping({ projectId: copy.id, ...mapping, assetId: "b", key: "users/somebody/gone" });
  await registerProjectInCloud(copy.id, copy.name);
  expect([...(await listRemoteMappings(copy.id)).keys()]).toEqual(["a"]);
  expect((await recycleUnusedProjectFiles([row], original.id)).deleted).toEqual([]);
});
