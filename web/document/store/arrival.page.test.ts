/*
 * Checks what opens when a project is imported and its rows are still being written, or can't be.
 * `bring` builds a document with two layers and imports it, `untilShowable` returns once the
 * project can be lent, and `open` restores a world from it and reads the layers' names. Two tests
 * make each `put` throw: a new project must then fail to open, while one with an older copy opens
 * that copy.
 */
import "@canvas/run/parts";
import { createEditorWorld, queryEntities } from "@document/world/core";
import { afterEach, expect, test, vi } from "vitest";
import {
  importProjectDocument,
  newProjectId,
  openProjectDatabase,
  parseProjectDocument,
  restoreWorld,
  untilShowable,
} from ".";

// Puts the real `put` back even when a test fails before its own `mockRestore`.
afterEach(() => void vi.restoreAllMocks());

async function bring(projectId: string): Promise<void> {
  // From before letter spacing had a unit: such rows are written anew when they are read.
  const entities = ["a", "b"].map((Name, at) => ({
    ...{ id: `${at + 1}`, eid: at + 1, Geometry: 0, Name },
    TextStyle: { fontSize: 20, letterSpacing: 1 },
  }));
  const world = { camera: { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 }, background: 0 };
  const document = {
    format: 1,
    projectId,
    idbVersion: 8,
    entities,
    world,
    folders: [],
    fonts: [],
    assets: [],
  };
  await importProjectDocument(projectId, await parseProjectDocument(JSON.stringify(document)), new Map());
}

async function open(
  projectId: string,
  world = createEditorWorld(projectId, null as unknown as AudioContext),
): Promise<string[]> {
  await restoreWorld(world);
  await world.store.queue.drain();
  const { Name } = world.components;
  return queryEntities(world, [Name]).map((eid) => Name[eid]!);
}

test("a project that comes to this device can be shown before it is written, and is there once it is open", async () => {
  const projectId = newProjectId();
  let isWritten = false;
  const bringing = bring(projectId).then(() => void (isWritten = true));
  // `bring` has already begun, but it awaits parsing and database work before it reaches
  // `showArrival`, so the wait is registered in time.
  await untilShowable(projectId, bringing);
  expect(isWritten).toBe(false);
  expect(await open(projectId)).toEqual(["a", "b"]);
  expect(isWritten).toBe(true);
  expect(await (await openProjectDatabase(projectId)).getAllKeys("entities")).toEqual(["1", "2"]);
});

test("one that can’t be written fails to open, never looks empty, and can be had with the next try", async () => {
  const projectId = newProjectId();
  const full = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  await untilShowable(
    projectId,
    bring(projectId).catch(() => {}),
  );
  // Made outside `open`, so that its queue can still be drained after the opening has failed.
  const world = createEditorWorld(projectId, null as unknown as AudioContext);
  await expect(open(projectId, world)).rejects.toThrow("full");
  full.mockRestore();
  await world.store.queue.drain();
  expect(await (await openProjectDatabase(projectId)).getAllKeys("entities")).toEqual([]);
  await untilShowable(projectId, bring(projectId));
  expect(await open(projectId)).toEqual(["a", "b"]);
});

test("where there is a copy that was never opened, that one opens if this can’t be written", async () => {
  const projectId = newProjectId();
  const database = await openProjectDatabase(projectId);
  // One layer without a world row is enough to count as a copy: the import then lends nothing, and
  // its failed transaction leaves this row in place.
  await database.put("entities", { id: "7", eid: 7, Geometry: 0, Name: "mine" });
  const full = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  await untilShowable(
    projectId,
    bring(projectId).catch(() => {}),
  );
  full.mockRestore();
  expect(await open(projectId)).toEqual(["mine"]);
});
