/*
 * Runs the studio functions against a faked service, while projects, sync states and files are
 * kept in the page's real storage. Each test names the routes it expects by method and path, calls
 * the public functions, and then compares what the service was asked with what the device
 * remembers. Several tests call `fakeService` again halfway, to bring a connection back or to
 * change an answer. The account set by `signInHere` decides whose projects may be sent, so its
 * place among the steps matters.
 */
import type { AssetRecord } from "@document/sources";
import {
  claimProjectForAccount,
  clearProjectSyncState,
  createProject,
  deleteProject,
  getProjectEntry,
  getSyncState,
  isProjectDeletePending,
  listRecentProjects,
  newProjectId,
  renameProject,
  updateSyncState,
  uploadMatchesAsset,
} from "@document/store";
import { answer, fakeService, signInHere } from "@service/session/testing";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import {
  type CloudProject,
  deleteCloudProject,
  describeRecycleResult,
  pullProjectMedia,
  pushProjectRename,
  reconcileProjectList,
  retryPendingProjectDeletes,
  saveCloudProject,
  startProjectDeletion,
  uploadAssetMultipart,
} from ".";

// Storage outlives a test, so projects left over are deleted first. The pending deletions are
// removed last, because `deleteProject` can itself leave one behind.
beforeEach(async () => {
  signInHere("ada");
  for (const { id } of await listRecentProjects(100)) await deleteProject(id);
  localStorage.removeItem("velk.pendingProjectDeletions");
});
afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
});

const inCloud = (id: string, name: string): CloudProject => ({
  id,
  name,
  created_at: "2026-01-01T00:00:00Z",
  updated_at: "2026-01-02T00:00:00Z",
  version: 1,
  doc_bytes: null,
  doc_sha256: null,
  provisional_since: null,
});
/**
 * Marks a project as saved in the cloud at version 1 by this user. `claimProjectForAccount` alone
 * isn't enough for a rename to be sent, as the test of new names shows.
 */
const ownedBy = (projectId: string, userId: string) =>
  updateSyncState(projectId, { userId, syncedVersion: 1 });
/**
 * A fetch without a connection rejects with a TypeError and has no status. `studioApiRequest`
 * turns that into the kind "offline".
 */
const offline = () => {
  throw new TypeError("Failed to fetch");
};

// The status alone doesn't decide. A 404 means "unavailable" only with the code "not_found", and
// without a body it becomes "failed" with "HTTP 404". A 423 with an unknown code fails with that
// code as its message. The 503 is sorted out earlier, by `serviceTrouble`, before the code is
// looked at.
it.each([
  [404, { error: "not_found" }, "unavailable", "Cloud projects are not available yet"],
  [404, null, "failed", "HTTP 404"],
  [401, { error: "unauthenticated" }, "unauthenticated", "Session expired"],
  [410, { error: "project_deleted" }, "deleted", "This project was deleted on another device"],
  [409, { error: "version_moved", project: { version: 7 } }, "conflict", "This project changed elsewhere"],
  [413, { error: "quota_exceeded" }, "too_large", "Too large to store"],
  [423, { error: "editing_elsewhere" }, "locked", "A teammate is editing this project"],
  [423, { error: "something" }, "failed", "something"],
  [503, { error: "service_down" }, "offline", "The service doesn’t answer"],
  [403, { error: "viewer_seat" }, "locked", "Viewers can look at team projects but not change them"],
])("tells a refusal %i %j apart as %s", async (status, json, kind, message) => {
  fakeService({ "POST /v1/studio/save": () => answer(status, json) });
  const save = { id: "p", baseVersion: 1, sha256: "", name: "", body: "" };
  // Only the row with "version_moved" carries a project; there the error has to hand it on as
  // well.
  const { project } = (json as { project?: object } | null) ?? {};
  await expect(saveCloudProject(save)).rejects.toMatchObject({ kind, message, ...(project && { project }) });
});

it("saves by a query that no imported text can change", async () => {
  let query: string[] = [];
  fakeService({ "POST /v1/studio/save": (request) => void (query = [...request.query].map(String)) });
  // Both values try to get in the way: `id` collides with the project's own, and `source_app`
  // contains what looks like another parameter. The query must keep "p" and base version 3, with
  // the whole text as one value.
  const provenance = { id: "another", source_app: "a&baseVersion=9" };
  const save = { id: "p", baseVersion: 3, sha256: "abc", name: "A & B", provisional: true, provenance };
  await saveCloudProject({ ...save, body: "" });
  expect(query).toEqual(
    [
      "id,p",
      "baseVersion,3",
      "sha256,abc",
      "format,1",
      "name,A & B",
      expect.stringMatching(/^device,/),
      "provisional,1",
    ].concat("source_app,a&baseVersion=9"),
  );
  // With a condition, the answer "not_provisional" is an expected outcome and gives false. The
  // same answer to an unconditional deletion is an error.
  fakeService({ "POST /v1/studio/delete": () => answer(409, { error: "not_provisional" }) });
  expect(await deleteCloudProject("p", { expectProvisionalSince: "now" })).toBe(false);
  await expect(deleteCloudProject("p")).rejects.toMatchObject({ kind: "failed" });
});

it("uploads a file in parts, and gives the upload up once one of them is refused", async () => {
  const MB = 1_000_000;
  const sizes: number[] = [];
  // Parts are numbered from 1, so 0 refuses none of them. The second upload sets this to 2.
  let refused = 0;
  const asked = fakeService({
    "POST /v1/upload-multipart-init": () => ({ key: "k", uploadId: "u", partSize: 10 * MB }),
    "POST /v1/upload-multipart-part": ({ query, init }) => {
      const part = Number(query.get("part"));
      if (part === refused) return answer(400, { error: "bad_part" });
      sizes.push((init.body as Blob).size);
      return { partNumber: part, etag: `e${part}` };
    },
    "POST /v1/upload-multipart-complete": ({ json }) => ({ publicUrl: `/${json.parts.length}`, key: "k" }),
    "POST /v1/upload-multipart-abort": () => ({}),
    "POST /v1/save-asset": () => answer(503, { error: "busy" }),
  });
  const upload = { file: new Blob([new Uint8Array(25 * MB)]), name: "a.mp4", mimeType: "video/mp4" };
  const shares: number[] = [];
  const onShare = (share: number) => void shares.push(share);
  // The file is there, though the library couldn't be told.
  expect(await uploadAssetMultipart({ ...upload, onShare })).toEqual({ url: "/3", key: "k" });
  // 25 MB in parts of 10 MB make three: 10, 10 and 5. The share counts the parts already done, so
  // it goes 0, 1/3, 2/3, and 1 is not reported.
  expect(shares).toEqual([0, 1 / 3, 2 / 3]);
  expect(sizes).toEqual([10 * MB, 10 * MB, 5 * MB]);

  // Emptied in place, because the fake goes on adding to this same array.
  asked.length = 0;
  refused = 2;
  await expect(uploadAssetMultipart(upload)).rejects.toMatchObject({ message: "bad_part" });
  // The upload may reject before the request to abort has gone out, so this waits for it.
  await vi.waitFor(() => expect(asked.filter((one) => one.endsWith("-abort"))).toHaveLength(1));
  expect(asked.some((one) => one.endsWith("-complete"))).toBe(false);
});

it("goes on with the part at which the connection broke", async () => {
  let isOnline = true;
  const parts: string[] = [];
  const asked = fakeService({
    "POST /v1/upload-multipart-init": () => ({ key: "k", uploadId: "u", partSize: 4 }),
    "POST /v1/upload-multipart-part": ({ query }) => {
      // Stands before the check, so that the third request is itself the one that fails, after
      // parts 1 and 2 were stored.
      if (parts.length === 2) isOnline = false;
      if (!isOnline) return offline();
      parts.push(query.get("part")!);
      return { partNumber: Number(query.get("part")), etag: "e" };
    },
    "POST /v1/upload-multipart-complete": ({ json }) => ({ publicUrl: `/${json.parts.length}`, key: "k" }),
    "POST /v1/save-asset": () => ({}),
  });
  // Each try opens a new File with equal name, size and date. The unfinished upload therefore has
  // to be recognised by such traits, not by the object.
  const open = () => new File(["0123456789ab"], "film.mp4", { lastModified: 1 });
  const send = () => uploadAssetMultipart({ file: open(), name: "film.mp4", mimeType: "video/mp4" });
  await expect(send()).rejects.toMatchObject({ kind: "offline" });
  // Also makes the list three long, so that the route doesn't cut the connection again at a length
  // of two.
  parts.push("(the connection is back)");
  isOnline = true;
  // Twelve bytes in parts of 4 make three parts. The second try sends only part 3, yet completes
  // with all three, so what the service answered for parts 1 and 2 must have been kept.
  expect(await send()).toEqual({ url: "/3", key: "k" });
  expect(parts).toEqual(["1", "2", "(the connection is back)", "3"]);
  expect(asked.filter((one) => one.endsWith("-init"))).toHaveLength(1);
});

it("keeps a project deleted offline away, until its own account can be told", async () => {
  const { id } = await createProject("Harbour");
  await ownedBy(id, "ada");
  const deleted: string[] = [];
  fakeService({ "POST /v1/studio/delete": offline });
  // The page may end before anybody has followed the deletion.
  await deleteProject(id);
  expect(isProjectDeletePending(id)).toBe(true);
  await startProjectDeletion(id);
  // The failed request neither rejects here nor clears the note, so the deletion can be tried
  // again later.
  expect(isProjectDeletePending(id)).toBe(true);

  const routes = {
    "GET /v1/studio/projects": () => ({ projects: [inCloud(id, "Harbour")] }),
    "POST /v1/studio/delete": ({ json }: { json: { id: string } }) => void deleted.push(json.id),
  };
  fakeService(routes);
  // The service still lists the project, because it hasn't heard of the deletion. Reconciling must
  // not add it again while the deletion is pending.
  expect(await reconcileProjectList()).toEqual({ added: [], pushed: [], removed: [], kept: [], left: [] });
  expect(await getProjectEntry(id)).toBeNull();

  signInHere("ben");
  await retryPendingProjectDeletes();
  // Ben is signed in, but the project was Ada's, so nothing is sent in his name. The empty list
  // also shows that reconciling sent no deletion.
  expect(deleted).toEqual([]);
  signInHere("ada");
  await retryPendingProjectDeletes();
  expect([deleted, isProjectDeletePending(id)]).toEqual([[id], false]);
});

it("knows a new name from the first moment, and tells the account of the newest last", async () => {
  const { id } = await createProject("Harbour");
  await ownedBy(id, "ada");
  const told: string[] = [];
  fakeService({ "POST /v1/studio/rename": ({ json }) => void told.push(json.name) });
  await renameProject(id, "Pier");
  // Nobody has followed it yet; lists and the next page know it.
  expect((await getSyncState(id))?.pendingName).toBe("Pier");
  await renameProject(id, "Quay");
  // Both pushes run at once. Only the last name told is checked, so "Pier" may be sent or skipped,
  // but it must not arrive after "Quay". The pending name goes once the newest is told.
  await Promise.all([pushProjectRename(id, "Pier"), pushProjectRename(id, "Quay")]);
  expect([told.at(-1), (await getSyncState(id))?.pendingName]).toEqual(["Quay", undefined]);

  const unsaved = await createProject("Ferry");
  // Claimed, but without the synced version that `ownedBy` sets: its new name stays on the device
  // and isn't sent as a rename.
  await claimProjectForAccount(unsaved.id, "ada");
  await renameProject(unsaved.id, "Boat");
  await pushProjectRename(unsaved.id, "Boat");
  expect(told).not.toContain("Boat");
});

it("brings the lists of device and account in step, and leaves other people's projects alone", async () => {
  const [mine, gone, teams, hers, nobodys] = [
    await createProject("Mine"),
    await createProject("Gone"),
    await createProject("Of a team that Ben has left"),
    await createProject("Hers"),
    await createProject("Nobody's"),
  ];
  // Three projects are Ben's and still unknown to his list, one is Ada's, and the fifth has no
  // account at all.
  for (const { id } of [mine, gone, teams]) await claimProjectForAccount(id, "ben");
  await ownedBy(hers.id, "ada");
  const elsewhere = newProjectId();
  const registered: string[] = [];
  const renamed: string[] = [];
  signInHere("ben");
  fakeService({
    "GET /v1/studio/projects": () => ({
      projects: [inCloud(elsewhere, "Elsewhere"), inCloud(hers.id, "Other")],
    }),
    "POST /v1/studio/rename": ({ json }) => void renamed.push(json.id),
    "POST /v1/studio/project": ({ json }) => {
      // Two refusals with different results: a project deleted elsewhere is removed here too,
      // while one the service doesn't know for Ben is reported in `left`.
      if (json.id === gone.id) return answer(410, { error: "project_deleted" });
      if (json.id === teams.id) return answer(404, { error: "no_such_project" });
      registered.push(json.id);
      return { project: inCloud(json.id, json.name) };
    },
  });
  const { added, pushed, removed, left } = await reconcileProjectList();
  expect(left).toEqual([teams.name]);
  expect(added.map(({ id }) => id)).toEqual([elsewhere]);
  // `added` and `pushed` hold project entries, but `removed` and `left` hold names, as a message
  // to the user would need them.
  expect([pushed.map(({ id }) => id), registered, removed, renamed]).toEqual([
    [mine.id],
    [mine.id],
    ["Gone"],
    [],
  ]);
  // Ben's list has this id as "Other", yet the sync state says Ada, so the local name stays and no
  // rename is sent.
  expect((await getProjectEntry(hers.id))?.name).toBe("Hers");
  // The next person to sign in must not take them for theirs.
  for (const id of [mine.id, elsewhere]) expect((await getSyncState(id))?.userId).toBe("ben");
  // Who made it without an account may be somebody else.
  expect((await getSyncState(nobodys.id))?.userId).toBeUndefined();
  for (const id of [mine.id, elsewhere, hers.id]) await clearProjectSyncState(id);
});

it("pulls what it can: a download that stands still leaves a gap", async () => {
  const projectId = newProjectId();
  // The id also serves as name and hash, while the key in the cloud is separate. Handles and gaps
  // are looked up by id, so "foreign" is the gap although its key is "no right".
  const entry = (id: string, key: string) => ({
    record: {
      id,
      name: id,
      mimeType: "image/png",
      type: "IMAGE",
      hash: id,
      size: 3,
      lastModified: 1,
    } as AssetRecord,
    remote: { key, url: "", bytes: 3 },
  });
  fakeService({
    "POST /__sign": () => ({ urls: { good: "/good", still: "/still" } }),
    "GET /good": () => new Response("abc", { headers: { "Content-Type": "image/png" } }),
    "GET /still": ({ init }) =>
      new Response(
        new ReadableStream({
          // Gives one byte of three and then stays silent without closing. A stream made by hand
          // doesn't follow the request's signal, so the listener passes the abort on; otherwise
          // the read would never end.
          start: (stream) => {
            stream.enqueue(new Uint8Array(1));
            init.signal?.addEventListener("abort", () => stream.error(init.signal?.reason));
          },
        }),
      ),
  });
  // The first id reads like a path out of its folder and must still lead to a readable file. The
  // third gets no address from the signing route, so it becomes a gap without a download.
  const assets = [entry("../good", "good"), entry("still", "still"), entry("foreign", "no right")];
  const request = {
    document: { projectId, assets },
    localAssets: new Map(),
    mappings: new Map(),
    stallMs: 2000,
  };
  const { handles, gaps, remotes } = await pullProjectMedia(request);
  expect([...gaps.keys()].sort()).toEqual(["foreign", "still"]);
  const file = await handles.get("../good")?.getFile();
  expect(await file?.text()).toBe("abc");

  // Next time it is there already, and a document made here still knows where it lies in the cloud.
  const local = { ...assets[0]!.record, handle: handles.get("../good")! };
  expect(await uploadMatchesAsset(local, remotes[0]!)).toBe(true);
  // There is no route for "/good" this time. With the local file and its mapping given, the pull
  // asks for signed addresses but downloads nothing.
  const asked = fakeService({ "POST /__sign": () => ({ urls: { good: "/good" } }) });
  const again = await pullProjectMedia({
    ...request,
    document: { projectId, assets: assets.slice(0, 1) },
    localAssets: new Map([["../good", local]]),
    mappings: new Map([["../good", remotes[0]!]]),
  });
  expect([again.gaps.size, asked]).toEqual([0, ["POST /__sign"]]);
});

it("says in a sentence what became of a deleted project's files", () => {
  const row = { path: "a", name: "a" };
  // A file that was already absent is not worth a sentence, so the result is null.
  const nothing = { deleted: [], kept: [], failed: [], absent: [row], unchecked: null };
  expect(describeRecycleResult(nothing)).toBeNull();
  // Two projects are named and the rest counted: of A, B and C, that leaves "1 more".
  expect(describeRecycleResult({ ...nothing, kept: [{ row, projects: ["A", "B", "C"] }] })).toBe(
    "Still used in A, B and 1 more.",
  );
  expect(describeRecycleResult({ ...nothing, deleted: [row, row], failed: [{ row, error: "" }] })).toBe(
    "2 files moved to Recently deleted. Could not be deleted from your library.",
  );
});
