/*
 * Drives worlds against a project database and compares what the journal still lists as untold
 * with what a second world, restored from the same database, finds on disk. Edits count only once
 * the queue has been drained. A checkpoint with the saved rows and the time of the save then takes
 * away what the account has. The last test needs no world and checks EarlierRows alone, with notes
 * that come at chosen moments.
 */
import "@canvas/run/parts";
import {
  appendChild,
  createEditorWorld,
  createEntity,
  deleteEntity,
  type EditorWorld,
  setComponent,
} from "@document/world/core";
import { expect, test } from "vitest";
import {
  checkpointEntityJournal,
  newProjectId,
  openProjectDatabase,
  type ProjectStore,
  restoreWorld,
} from "..";
import { CANVAS_COLOUR, diffEntityRecord, shareEntityRow } from ".";
import { EarlierRows } from "./earlier-rows";

const openWorld = (projectId: string) => createEditorWorld(projectId, null as unknown as AudioContext);
const storeOf = (world: EditorWorld) => world.store as ProjectStore;

/**
 * One transaction for the whole layer, so that a single undo takes it back with all its
 * components.
 */
function addLayer(world: EditorWorld, name: string, parent?: number) {
  const { Geometry, Name, Position } = world.components;
  return world.history.transaction(name, () => {
    const eid = createEntity(world);
    setComponent(world, eid, Geometry, 0);
    setComponent(world, eid, Name, name);
    setComponent(world, eid, Position, { x: 0, y: 0 });
    if (parent !== undefined) appendChild(world, eid, parent);
    return eid;
  });
}

/** What this device has yet to tell others, by the names of layers. */
async function pendingOf(projectId: string) {
  const world = openWorld(projectId);
  await restoreWorld(world);
  const rows = await (await openProjectDatabase(projectId)).getAll("entities");
  const here = new Map(
    rows.map((row) => [row.velkEntityId!, shareEntityRow(row, (eid) => world.durableIds.get(eid))]),
  );
  const listed = (await storeOf(world).queue.journal.read()) ?? new Map();
  return [...listed.values()].flatMap(({ id, known }) => {
    // Undefined and null differ here: an entry without `known` is left out, while null goes on to
    // the comparison.
    if (known === undefined) return [];
    const change = diffEntityRecord(id, known, here.get(id) ?? null);
    // A deleted entity has no row here any more, so its name comes from the record that others
    // know.
    if (change?.k !== "put") return change ? `-${known.properties.Name}` : [];
    const name = here.get(id)!.properties.Name;
    return change.n ? `+${name}` : `${name}: ${Object.keys(change.s ?? {})}${change.p ? " moved" : ""}`;
  });
}

test("tells after a crash exactly what neither the account nor anybody else has", async () => {
  const projectId = newProjectId();
  const world = openWorld(projectId);
  const { Position, Name } = world.components;
  // Saves in two steps: the time is taken before the queue drains and the rows are read, and the
  // checkpoint waits in the returned function. Between the two, a test can edit as somebody does
  // while the account answers.
  const save = async () => {
    const savedAt = Date.now();
    await storeOf(world).queue.drain();
    const rows = await (await openProjectDatabase(projectId)).getAll("entities");
    return () => checkpointEntityJournal(projectId, rows, savedAt);
  };
  const scene = addLayer(world, "Scene");
  const [moved, deleted, left] = ["moved", "deleted", "left"].map((name) => addLayer(world, name, scene));
  expect(await pendingOf(projectId)).toEqual([]);
  await (await save())();

  setComponent(world, moved!, Position, { x: 50 });
  deleteEntity(world, deleted!);
  const made = addLayer(world, "made");
  setComponent(world, left!, Name, "renamed");
  // Takes back the renaming, so "left" stands as others know it and is missing from the list
  // below.
  world.history.undo();
  addLayer(world, "taken back");
  world.history.undo();
  await storeOf(world).queue.drain();
  expect((await pendingOf(projectId)).sort()).toEqual(["+made", "-deleted", "moved: Position"]);

  const arrives = await save();
  // While the account answers, the person goes on.
  setComponent(world, moved!, Position, { y: 7 });
  // The rows that were saved hold this layer as "made", so after the checkpoint it counts as
  // changed and no longer as new: "named: Name", not "+named".
  setComponent(world, made, Name, "named");
  await arrives();
  await storeOf(world).queue.drain();
  expect((await pendingOf(projectId)).sort()).toEqual(["moved: Position", "named: Name"]);
  await (await save())();
  expect(await pendingOf(projectId)).toEqual([]);
});

test("keeps in mind that the canvas got another colour until the account has it", async () => {
  const projectId = newProjectId();
  const world = openWorld(projectId);
  const isKnown = async () => !(await storeOf(world).queue.journal.read())?.has(CANVAS_COLOUR);
  const { worldState } = storeOf(world);
  await worldState.write(world);
  await checkpointEntityJournal(projectId, [], Date.now());
  // The same colour written once more must not bring the entry back.
  await worldState.write(world);
  expect(await isKnown()).toBe(true);
  world.background = 0x336699;
  await worldState.write(world);
  expect(await isKnown()).toBe(false);
  expect(await (await openProjectDatabase(projectId)).get("journal", CANVAS_COLOUR)).toBeTruthy();
  // One millisecond more, so that the checkpoint is later than the write even when the clock gives
  // both the same time.
  await checkpointEntityJournal(projectId, [], Date.now() + 1);
  expect(await isKnown()).toBe(true);
});

test("knows how a layer stood on disk that changes in the moment when others were read", async () => {
  const database = await openProjectDatabase(newProjectId());
  for (const eid of [1, 2]) await database.put("entities", { id: `${eid}`, eid });
  // The note comes 0 to 9 microtasks after the reading transaction is done, since a row noted
  // around that moment could be missed.
  for (let steps = 0; steps < 10; steps++) {
    let noted = Promise.resolve();
    const watched = {
      transaction(store: "entities") {
        const transaction = database.transaction(store);
        noted = transaction.done.then(async () => {
          for (let step = 0; step < steps; step++) await null;
          rows.note(2);
        });
        return transaction;
      },
    };
    const rows = new EarlierRows(
      async () => watched as unknown as typeof database,
      async () => true,
    );
    rows.note(1);
    await rows.ready();
    await noted;
    await rows.ready();
    expect(rows.get(2), `${steps} steps later`).toMatchObject({ eid: 2 });
  }
});
