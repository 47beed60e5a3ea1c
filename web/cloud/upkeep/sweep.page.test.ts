/*
 * Tests the sweep on real files and databases. Time is never waited for: each sweep gets a `now`
 * moved ahead by multiples of the grace period. When a file was first found unused is remembered
 * between sweeps, so their order within a test matters.
 */
import {
  createProject,
  deleteProject,
  duplicateProject,
  openProjectDatabase,
  projectTabLock,
} from "@document/store";
import { storeAssetFile } from "@picture/media/import/files";
import { afterEach, expect, it } from "vitest";
import { GRACE_MS, sweepLocalMedia } from "./sweep";

const made: string[] = [];
// It takes two sweeps: the first only notes files not seen unused before, and the second, ten
// grace periods later, finds them ripe.
afterEach(async () => {
  for (const id of made.splice(0)) await deleteProject(id);
  await sweepLocalMedia(new Set(), Date.now() + 10 * GRACE_MS);
  await sweepLocalMedia(new Set(), Date.now() + 20 * GRACE_MS);
});

async function projectWith(...assetIds: string[]) {
  const { id } = await createProject();
  made.push(id);
  const database = await openProjectDatabase(id);
  for (const assetId of assetIds) {
    const { handle } = await storeAssetFile(id, assetId, "image/png", new Blob([assetId]));
    await database.put("assets", { id: assetId, name: assetId, handle } as never);
  }
  return { id, database };
}

async function filesOf(id: string) {
  const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle("assets");
  const names: string[] = [];
  for await (const name of folder.keys()) names.push(name);
  return names
    .filter((name) => name.startsWith(id))
    .map((name) => name.slice(22, 23))
    .sort();
}

it("frees a deleted project's files at once, but for those that its copy shows", async () => {
  const { id } = await projectWith("a", "b");
  const copy = await duplicateProject(id);
  made.push(copy!.id);
  // From here on the copy names only "a", so "b" is the one file that nothing needs.
  await (await openProjectDatabase(copy!.id)).delete("assets", "b");
  await deleteProject(id);
  expect(await sweepLocalMedia(new Set([id]))).toMatchObject({ removed: 1 });
  expect(await filesOf(id)).toEqual(["a"]);
});

it("frees removed media when the project has been closed for a while, and an undo can't want it back", async () => {
  const { id, database } = await projectWith("a", "b");
  await database.delete("assets", "b");
  const later = (graces: number) => sweepLocalMedia(new Set(), Date.now() + graces * GRACE_MS);
  // Holding this lock makes the project look open in a tab. Both sweeps skip its files without
  // noting them as unused, so this time doesn't count towards the grace period.
  await navigator.locks.request(projectTabLock(id), async () => {
    await later(2);
    await later(4);
  });
  expect(await filesOf(id)).toEqual(["a", "b"]);
  // The first sweep after closing starts the clock for "b" at 6. At 8 two grace periods have
  // passed, and it goes.
  expect(await later(6)).toMatchObject({ removed: 0 });
  expect(await filesOf(id)).toEqual(["a", "b"]);
  await later(8);
  expect(await filesOf(id)).toEqual(["a"]);
});

it("removes nothing when a project can't be read", async () => {
  const { id, database } = await projectWith("a");
  // Shaped like the database name of a project, so the sweep tries to read it.
  const broken = `db-v2-${"x".repeat(21)}`;
  await new Promise<void>((done) => {
    const request = indexedDB.open(broken, 1);
    request.onupgradeneeded = () => request.result.createObjectStore("assets");
    request.onsuccess = () => {
      request.result.close();
      done();
    };
  });
  const { getAll } = IDBObjectStore.prototype;
  // A plain function, because it needs the store as `this` to tell which database is being read.
  // All others go on to the real method.
  IDBObjectStore.prototype.getAll = function (...options) {
    if (this.transaction.db.name === broken) throw new DOMException("Internal error.", "UnknownError");
    return getAll.apply(this, options);
  };
  try {
    await database.delete("assets", "a");
    // References are read before any file is removed, so the failure leaves even the unnamed "a"
    // in place.
    await expect(sweepLocalMedia(new Set([id]), Date.now() + 2 * GRACE_MS)).rejects.toThrow();
    expect(await filesOf(id)).toEqual(["a"]);
  } finally {
    IDBObjectStore.prototype.getAll = getAll;
    // Left behind, it would count as a project on this device in later sweeps.
    indexedDB.deleteDatabase(broken);
  }
});
