/*
 * Runs the project store against the browser's own IndexedDB, from a world's edits to the rows on
 * disk and back into a second world. Tests edit a world, save or flush its queue, then either read
 * the raw rows or close the database and restore a fresh world from it. Some put damaged rows or
 * failing IndexedDB methods in between, to see what is lost and what is reported. A new project
 * for each test keeps their rows apart.
 */
import "@canvas/run/parts";
import type { AssetRecord } from "@document/sources";
import {
  activateScene,
  appendChild,
  attachComponent,
  createEditorWorld,
  createEntity,
  deleteEntity,
  EditorTool,
  type EditorWorld,
  entityExists,
  GeometryKind,
  hasComponent,
  parentOf,
  saveWorldState,
  setComponent,
} from "@document/world/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  closeProjectDatabase,
  createProject,
  deleteProject,
  getProjectEntry,
  importProjectDocument,
  openProjectDatabase,
  type ProjectDatabase,
  parseProjectDocument,
  projectDatabaseName,
  readRows,
  restoreWorld,
  saveProjectNow,
  storageProblemOf,
  touchProject,
} from ".";
import { exportProjectDocument } from "./document";

const audio = new AudioContext();
/**
 * Set anew before each test. The helpers below read it when they are called, so they work on the
 * current test's project.
 */
let projectId: string;
const openWorld = () => createEditorWorld(projectId, audio);

beforeEach(async () => {
  projectId = (await createProject("Test")).id;
});
// Spies go first, so that the deletion runs on the real IndexedDB methods even when a test failed
// before restoring them.
afterEach(async () => {
  vi.restoreAllMocks();
  await deleteProject(projectId);
});

/**
 * One transaction makes the rectangle a single step of the history. Tests pass different x values
 * to tell their layers apart.
 */
function addRectangle(world: EditorWorld, x = 10): number {
  return world.history.transaction("Add", () => {
    const eid = createEntity(world);
    setComponent(world, eid, world.components.Geometry, GeometryKind.RECT);
    setComponent(world, eid, world.components.Position, { x, y: 20 });
    setComponent(world, eid, world.components.Size, { width: 40, height: 30 });
    return eid;
  });
}

/**
 * Closing first makes the new world read from a new connection. Nothing is saved here, so the
 * caller has to save or flush beforehand whatever it expects to find again.
 */
async function reopen(): Promise<EditorWorld> {
  await closeProjectDatabase(projectId);
  const world = openWorld();
  await restoreWorld(world);
  return world;
}

/**
 * As text, two states compare in one step, including values and the order of rows; "[]" means that
 * no layer is stored.
 */
const storedRows = async () =>
  JSON.stringify(await (await openProjectDatabase(projectId)).getAll("entities"));

test("a project comes back as it was left, with nothing to undo, and opening it writes nothing", async () => {
  const world = openWorld();
  const eid = addRectangle(world);
  await saveProjectNow(world);
  const rows = await storedRows();

  const again = await reopen();
  expect(again.components.Position.x[eid]).toBe(10);
  // The test sets no Computed value itself; 40 is the width that addRectangle gave to Size.
  expect(again.components.Computed.width[eid]).toBe(40);
  expect(again.history.canUndo).toBe(false);
  await saveProjectNow(again);
  expect(await storedRows()).toBe(rows);
});

test("a view comes back with the size of the canvas that it was for", async () => {
  const canvasOf = (width: number, height: number) => {
    // The size comes from CSS and layout, so the canvas has to be in the document: a detached one
    // measures 0 by 0.
    const canvas = document.createElement("canvas");
    Object.assign(canvas.style, { width: `${width}px`, height: `${height}px`, display: "block" });
    document.body.append(canvas);
    return canvas;
  };
  const world = openWorld();
  world.canvas = canvasOf(800, 600);
  Object.assign(world.camera, { a: 2, d: 2, e: 100, f: 50 });
  saveWorldState(world);
  await saveProjectNow(world);
  // The page saves once more when it has already left the project.
  world.canvas.remove();
  // The canvas is detached by now and has no size, yet this save must not replace the stored 800
  // by 600.
  await saveProjectNow(world);
  await closeProjectDatabase(projectId);
  const again = openWorld();
  // A canvas of another size shows that the 800 by 600 expected below comes from the stored view
  // and not from measuring this one.
  again.canvas = canvasOf(1200, 500);
  await restoreWorld(again);
  expect(again.camera).toMatchObject({ a: 2, e: 100, f: 50 });
  expect(again.restoredCanvasSize).toEqual({ width: 800, height: 600 });
  again.canvas.remove();
});

test("the frame that is opened is the one that the project opens with", async () => {
  const world = openWorld();
  // The second of two is activated, so that a fallback to the first frame can't pass for the
  // stored choice.
  const second = [addRectangle(world), addRectangle(world)][1]!;
  activateScene(world, second);
  // Nothing here saves explicitly. The write that activateScene sets off can't be awaited, so the
  // test polls for it.
  await expect
    .poll(async () => (await (await openProjectDatabase(projectId)).get("world", "world"))?.activeScene)
    .toBe(second);
});

test("a text that is being typed is on disk, letter by letter", async () => {
  const world = openWorld();
  const { Chars, Geometry, Selected } = world.components;
  // This transaction stays open until the rollback below, so whatever reaches the disk before then
  // is written in the middle of an edit.
  world.history.startTransaction("Edit text");
  world.selection.tool = EditorTool.TEXT_EDIT;
  const eid = createEntity(world);
  setComponent(world, eid, Geometry, GeometryKind.TEXT);
  setComponent(world, eid, Chars, "");
  attachComponent(world, eid, Selected, false);
  await world.store.queue.flush();
  // Left empty, it will be taken back.
  expect(await storedRows()).toBe("[]");
  setComponent(world, eid, Chars, "Hel");
  await world.store.queue.flush();
  expect((await reopen()).components.Chars[eid]).toBe("Hel");
  // The row with "Hel" is already on disk, so undoing the edit in memory isn't enough: the next
  // save has to remove that row as well.
  world.history.rollbackTransaction();
  await saveProjectNow(world);
  expect(await storedRows()).toBe("[]");
});

test("a deleted group is gone with its children after reopening", async () => {
  const world = openWorld();
  const group = createEntity(world);
  setComponent(world, group, world.components.Geometry, GeometryKind.RECT);
  // The children are full layers with rows of their own. Only the group is deleted below, and
  // their rows have to go with it.
  for (const x of [1, 2]) appendChild(world, addRectangle(world, x), group);
  await saveProjectNow(world);
  deleteEntity(world, group);
  await saveProjectNow(world);
  expect(await storedRows()).toBe("[]");
});

test("ids that a project once used are not handed out again", async () => {
  const world = openWorld();
  const [first, second, third] = [1, 2, 3].map((x) => addRectangle(world, x));
  // Deleting the middle one leaves a gap below the highest id. If the three were 1, 2 and 3, the
  // next entity must get 4 and not 2.
  deleteEntity(world, second as number);
  await saveProjectNow(world);
  const again = await reopen();
  expect([first, second, third].map((eid) => entityExists(again, eid as number))).toEqual([
    true,
    false,
    true,
  ]);
  expect(createEntity(again)).toBe((third as number) + 1);
});

test("an edit that is still going on is not written by half", async () => {
  const world = openWorld();
  const eid = addRectangle(world);
  await saveProjectNow(world);
  const rows = await storedRows();
  world.history.startTransaction("Move");
  setComponent(world, eid, world.components.Position, { x: 500 });
  // Lets microtasks that the change may have scheduled run first, so that the flush has a real
  // chance to write the unfinished move.
  await Promise.resolve();
  await world.store.queue.flush();
  expect(await storedRows()).toBe(rows);
  world.history.commitTransaction();
  await world.store.queue.flush();
  expect(await storedRows()).toContain('"x":500');
});

test("a write that fails is told at once, tried again, and loses nothing", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const world = openWorld();
  // Waits for the open connection before put is made to fail, so that the failure hits the saving
  // of the rectangle and not the opening.
  const database = (await world.store.db) as ProjectDatabase;
  const put = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  addRectangle(world);
  // toStorageError turns QuotaExceededError into the problem "full", and the sentence for that one
  // contains these words.
  await expect(world.store.queue.drain()).rejects.toThrow("out of space");
  expect(storageProblemOf(projectId)?.problem).toBe("full");
  // The test asks for no further save after this. The queue has to try again by itself, clear the
  // problem and write the one row.
  put.mockRestore();
  await expect.poll(() => storageProblemOf(projectId)).toBeNull();
  expect(await database.getAll("entities")).toHaveLength(1);
});

/**
 * The last value tells whether the damaged layer is still shown after reopening. A bad field or id
 * hides it, while a bad parent or an unknown component doesn't.
 */
const damages: [name: string, damage: (row: Record<string, unknown>) => void, stays: boolean][] = [
  ["cut text in place of a record", (row) => (row.Position = "{x:"), false],
  ["a number that is none", (row) => (row.Size = { width: "wide", height: 4 }), false],
  ["a record that is null", (row) => (row.TextStyle = null), false],
  ["a foreign id", (row) => (row.eid = "__proto__"), false],
  [
    "an id that is too high",
    (row) => Object.assign(row, { eid: 2 ** 32 - 1, id: String(2 ** 32 - 1), ChildOf: 1 }),
    true,
  ],
  ["a parent circle", (row) => (row.ChildOf = row.eid), true],
  ["a parent that is missing", (row) => (row.ChildOf = 4000), true],
  ["an unknown component", (row) => (row.Later = { any: "thing" }), true],
];
test.each(damages)("%s costs at most its own layer", async (_name, damage, stays) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const world = openWorld();
  const [damaged, good] = [addRectangle(world, 1), addRectangle(world, 2)];
  await saveProjectNow(world);
  const database = await openProjectDatabase(projectId);
  const row = (await database.get("entities", String(damaged))) as Record<string, unknown>;
  damage(row);
  // The row is stored under its own id and so replaces the intact one. The id that is too high is
  // the exception: 4294967295 is another key, so that row lands beside the intact one, which is
  // why the layer stays.
  await database.put("entities", row as never);
  const stored = await storedRows();

  const again = await reopen();
  // A layer that couldn't be read may still exist as an entity marked Deleted, which counts as not
  // shown.
  const isShown = (eid: number) =>
    entityExists(again, eid) && !hasComponent(again, eid, again.components.Deleted);
  expect([isShown(damaged), isShown(good)]).toEqual([stays, true]);
  expect(parentOf(again, damaged)).toBeNull();
  await saveProjectNow(again);
  // The rows were noted after the damage, so opening and saving must neither repair nor drop what
  // couldn't be read.
  expect(await storedRows()).toBe(stored);
});

test("a project of hundreds of layers comes back whole, also where a group is newer than its members", async () => {
  const database = await openProjectDatabase(projectId);
  const { store, done } = database.transaction("entities", "readwrite");
  for (let eid = 1; eid < 600; eid++) {
    // Keys are text, so "10" comes before "2", and many members come before their parent "600".
    // The puts aren't awaited one by one; waiting for done covers them all.
    void store.put({ id: String(eid), eid, Geometry: 0, ChildOf: 600, ItemIndex: eid });
  }
  void store.put({ id: "600", eid: 600, Group: {}, Name: "Group" });
  // Damaged ones are read, too, wherever their keys lie.
  for (const id of ["", "0", "99999999999", "x"]) void store.put({ id, eid: 601 });
  await done;
  // 599 members, the group and four damaged rows make 604: readRows hands over rows whose id
  // doesn't match their eid, too.
  expect((await readRows(database, "entities")).rows).toHaveLength(604);
  vi.spyOn(console, "error").mockImplementation(() => {});
  const world = await reopen();
  // Members must stand in numeric order from 1 to 599, whatever order their text keys were read
  // in.
  expect(world.components.Cache.children[600]).toEqual(Array.from({ length: 599 }, (_, at) => at + 1));
});

test("a value that the browser has lost costs only its own layer, whose id stays taken", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const world = openWorld();
  const [first, lost] = [addRectangle(world, 1), addRectangle(world, 2)];
  await saveProjectNow(world);
  // Taken before the spies replace them, so that the fakes can pass other calls on to the real
  // methods.
  const { get, getAll } = IDBObjectStore.prototype;
  const fail = () => {
    throw new DOMException("Data lost due to missing file.", "NotReadableError");
  };
  // Reading all entities at once fails, which leaves reading them one by one; other stores answer
  // as usual.
  vi.spyOn(IDBObjectStore.prototype, "getAll").mockImplementation(function (this: IDBObjectStore) {
    return this.name === "entities" ? fail() : getAll.call(this);
  });
  vi.spyOn(IDBObjectStore.prototype, "get").mockImplementation(function (this: IDBObjectStore, key) {
    return key === String(lost) ? fail() : get.call(this, key);
  });
  const again = await reopen();
  expect(again.components.Position.x[first]).toBe(1);
  expect(hasComponent(again, lost, again.components.Deleted)).toBe(true);
  // The lost layer had the highest id. Were it forgotten, its id would be given to a new layer
  // while its row is still stored.
  expect(createEntity(again)).toBe(lost + 1);
});

test("a project can be deleted while it is open, and a late save doesn't bring it back", async () => {
  const world = openWorld();
  addRectangle(world);
  await saveProjectNow(world);
  await deleteProject(projectId);
  // Stands for a save that finishes late: touching a deleted project must not create its entry
  // again.
  await touchProject(projectId, true);
  expect(await getProjectEntry(projectId)).toBeNull();
  const names = (await indexedDB.databases()).map(({ name }) => name);
  expect(names).not.toContain(projectDatabaseName(projectId));
});

test("a document replaces a project's content as a whole or not at all", async () => {
  const world = openWorld();
  addRectangle(world);
  await saveProjectNow(world);
  const source = { projectId, assets: [], remotes: new Map() };
  const snapshot = await exportProjectDocument(source);
  expect((await exportProjectDocument(source)).sha256).toBe(snapshot.sha256);

  // The project now has two layers and the snapshot one, so the row count tells which of them is
  // stored.
  addRectangle(world, 99);
  await saveProjectNow(world);
  const before = await storedRows();
  // Just the first put fails. Later ones would succeed, so an import that isn't a single
  // transaction would leave a mixture behind.
  const put = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementationOnce(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  const document = await parseProjectDocument(snapshot.json);
  await expect(importProjectDocument(projectId, document, new Map())).rejects.toThrow();
  put.mockRestore();
  expect(await storedRows()).toBe(before);
  await importProjectDocument(projectId, document, new Map());
  expect(JSON.parse(await storedRows())).toHaveLength(1);
});

test("an image sequence keeps its folder when another device's changes come in", async () => {
  const world = openWorld();
  await saveProjectNow(world);
  // The origin's private file system gives real handles without asking a person, and IndexedDB can
  // store them.
  const directoryHandle = await navigator.storage.getDirectory();
  const handle = await directoryHandle.getFileHandle("take 1.png", { create: true });
  const database = await openProjectDatabase(projectId);
  const facts = { id: "flight", name: "flight", hash: "seq:flight", mimeType: "image/png", size: 0 };
  const flight = { ...facts, type: "SEQUENCE", handle, directoryHandle } as unknown as AssetRecord;
  await database.put("assets", flight);
  // JSON can't carry a file handle, so after the import the folder can only come from the row
  // already on this device.
  const { json } = await exportProjectDocument({ projectId, assets: [flight], remotes: new Map() });
  await importProjectDocument(projectId, await parseProjectDocument(json), new Map());
  // A handle read from IndexedDB is a new object, so isSameEntry compares the folders themselves.
  expect(await (await database.get("assets", "flight"))?.directoryHandle?.isSameEntry(directoryHandle)).toBe(
    true,
  );
});
