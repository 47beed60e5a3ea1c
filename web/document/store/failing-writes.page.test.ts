/*
 * Makes IndexedDB writes fail on purpose and checks that a project's edits stay in memory and
 * reach the disk once writes work again. Before each test a project with three shapes and a folder
 * is saved, so that failures hit only what the test itself does. The tests then replace methods on
 * IndexedDB prototypes, do their work, put the methods back and read what was stored. A Solid
 * effect notes problems reported meanwhile in the shared `told`.
 */
import "@canvas/run/parts";
import {
  createEditorWorld,
  createEntity,
  deleteEntity,
  type EditorWorld,
  GeometryKind,
  noneOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { serializeEntityRow } from "@document/world/rows";
import { createEffect, createRoot } from "solid-js";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  closeProjectDatabase,
  createProject,
  deleteProject,
  duplicateProject,
  listRecentProjects,
  openProjectDatabase,
  restoreWorld,
  saveLeftProject,
  saveProjectNow,
  saveWorldState,
  storageProblemOf,
  unsavedProblem,
} from ".";

let projectId: string;
let world: EditorWorld;
let told: string | undefined;
let stopListening: () => void;

function addShape(name: string): number {
  return world.history.transaction("Add", () => {
    const eid = createEntity(world);
    setComponent(world, eid, world.components.Geometry, GeometryKind.RECT);
    setComponent(world, eid, world.components.Name, name);
    return eid;
  });
}

beforeEach(async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  projectId = (await createProject("Test")).id;
  world = createEditorWorld(projectId, null as unknown as AudioContext);
  for (const name of ["a", "b", "c"]) addShape(name);
  const folder = { id: "folder", name: "Folder", parentId: null, createdAt: new Date().toISOString() };
  world.folders.set(folder.id, folder);
  world.store.queue.scheduleMedia(world, "folders", folder.id);
  await saveProjectNow(world);
  stopListening = createRoot((dispose) => {
    createEffect(() => {
      // Falls back to the old value, so a problem that is gone before the test looks can still be
      // seen. A round therefore has to reset `told` itself.
      told = storageProblemOf(projectId)?.problem ?? told;
    });
    return dispose;
  });
});
afterEach(async () => {
  stopListening();
  // The real methods have to be back before the project is deleted, or a spy left by a failed test
  // could break the cleanup.
  vi.restoreAllMocks();
  await deleteProject(projectId);
});

const WAYS = {
  "can't be made": () => {
    throw new DOMException("full", "QuotaExceededError");
  },
  "is undone later": (store: IDBObjectStore) => {
    const { transaction } = store;
    transaction.abort();
    // A transaction aborted by script has a null `error`. An own property hides the prototype's
    // getter, and the abort event comes later, so its listeners find a full disk.
    Object.defineProperty(transaction, "error", { value: new DOMException("full", "QuotaExceededError") });
  },
};

/** Lets the n-th request that writes fail, and with `lasting` all that follow. */
function failWrite(nth: number, lasting: boolean, fail: (store: IDBObjectStore) => void) {
  let count = 0;
  for (const method of ["put", "delete", "clear"] as const) {
    const write = IDBObjectStore.prototype[method] as (...args: unknown[]) => IDBRequest;
    vi.spyOn(IDBObjectStore.prototype, method).mockImplementation(function (
      this: IDBObjectStore,
      ...args: unknown[]
    ) {
      count++;
      // The count runs over all three methods. With `nth` 2, writes 1 and 3 pass and write 2
      // fails; with `lasting`, write 3 fails as well.
      if (count < nth || (count > nth && !lasting)) return write.apply(this, args);
      // This way throws, so no request is made. The other way needs its request first, since an
      // aborted transaction takes no more.
      if (fail === WAYS["can't be made"]) fail(this);
      const request = write.apply(this, args);
      fail(this);
      return request;
    } as never);
  }
  return {
    wasReached: () => count >= nth,
    heal() {
      for (const method of ["put", "delete", "clear"] as const) {
        vi.mocked(IDBObjectStore.prototype[method]).mockRestore();
      }
    },
  };
}

/** Everything in the world that has to be on disk. */
const contentOf = (world: EditorWorld) => ({
  rows: queryEntities(world, [world.components.Geometry, noneOf(world.components.Deleted)]).map((eid) =>
    serializeEntityRow(world, eid),
  ),
  folders: [...world.folders.values()],
  background: world.background,
});

const edits: Record<string, () => void> = {
  "adding, changing and deleting layers": () => {
    addShape("d");
    world.history.transaction("Edit", () => {
      setComponent(world, 1, world.components.Name, "changed");
      deleteEntity(world, 2);
    });
  },
  "undoing a deletion": () => {
    deleteEntity(world, 3);
    world.history.undo();
  },
  "removing a folder and changing the background": () => {
    world.folders.clear();
    world.store.queue.scheduleMedia(world, "folders", "folder");
    world.background = 0x123456;
    saveWorldState(world);
  },
};

const cases = Object.keys(edits).flatMap((edit) =>
  Object.keys(WAYS).flatMap((way) => [false, true].map((lasting) => ({ edit, way, lasting }))),
);
test.each(cases)("$edit survives a write that $way (lasting: $lasting)", async ({ edit, way, lasting }) => {
  // Moves the failure one write further each round, on the same world. If an edit takes four
  // writes, rounds 1 to 4 fail; round 5 never reaches its failure, expects no problem and ends the
  // loop.
  for (let nth = 1; ; nth++) {
    const failing = failWrite(nth, lasting, WAYS[way as keyof typeof WAYS]);
    told = undefined;
    edits[edit]!();
    const content = contentOf(world);
    await Promise.resolve();
    await world.store.queue.flush();
    await world.store.worldState.flush();
    const wasReached = failing.wasReached();
    expect(told).toBe(wasReached ? "full" : undefined);
    expect(contentOf(world)).toEqual(content);
    failing.heal();
    await saveProjectNow(world);
    await closeProjectDatabase(projectId);
    // A new world shows what is on disk, while `world` still has everything in memory.
    const again = createEditorWorld(projectId, null as unknown as AudioContext);
    await restoreWorld(again);
    expect(contentOf(again)).toEqual(content);
    if (!wasReached) break;
  }
});

test("a project left on a full device opens again with its last changes, or not yet", async () => {
  const failing = failWrite(1, true, WAYS["can't be made"]);
  addShape("last");
  const left = contentOf(world);
  void saveLeftProject(world);
  // An edit that had been waiting for something.
  addShape("too late");
  const again = createEditorWorld(projectId, null as unknown as AudioContext);
  const opening = restoreWorld(again);
  // Writes fail until the problem is reported, so the project is being opened while its last
  // changes are still unsaved.
  await vi.waitUntil(unsavedProblem);
  failing.heal();
  await opening;
  expect(contentOf(again)).toEqual(left);
  expect(unsavedProblem()).toBeNull();
});

test("a copy that can't be written leaves nothing behind", async () => {
  const before = (await indexedDB.databases()).length;
  // The first write gets through, so the copy has begun when the rest fails.
  const failing = failWrite(2, true, WAYS["can't be made"]);
  await expect(duplicateProject(projectId)).rejects.toThrow();
  failing.heal();
  expect((await listRecentProjects()).filter(({ name }) => name === "Test (Copy)")).toEqual([]);
  expect((await indexedDB.databases()).length).toBe(before);
  const copy = await duplicateProject(projectId);
  expect(await (await openProjectDatabase(copy!.id)).getAll("entities")).toHaveLength(3);
  await deleteProject(copy!.id);
});

test("a write that the browser never answers is told, and made anew on another connection", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const first = await openProjectDatabase(projectId);
  const begin = IDBDatabase.prototype.transaction as (...args: unknown[]) => IDBTransaction;
  const losing = vi.spyOn(IDBDatabase.prototype, "transaction").mockImplementation(function (
    this: IDBDatabase,
    ...args: unknown[]
  ) {
    const transaction = begin.apply(this, args);
    // The transaction itself still runs, but listeners added to it this way are dropped, so its
    // end is never heard. Reads go on as usual.
    if (args[1] === "readwrite") transaction.addEventListener = () => {};
    return transaction;
  } as never);
  addShape("d");
  const content = contentOf(world);
  void world.store.queue.flush();
  await vi.waitFor(() => expect(losing).toHaveBeenCalled());
  // Later transactions are real again. One already begun stays mute, as its method was replaced on
  // the object itself.
  losing.mockRestore();
  await vi.advanceTimersByTimeAsync(31_000);
  expect(told).toBe("closed");
  // On the fake clock, a time limit in the save below would never run out.
  vi.useRealTimers();
  await saveProjectNow(world);
  // Asks directly, since `told` keeps the old problem.
  expect(storageProblemOf(projectId)).toBeNull();
  expect(await openProjectDatabase(projectId)).not.toBe(first);
  const again = createEditorWorld(projectId, null as unknown as AudioContext);
  await restoreWorld(again);
  expect(contentOf(again)).toEqual(content);
});
