/*
 * Takes a made-up component through undo, copying, a three-way merge of documents and a live
 * exchange between two editors. The columns and the table entry are put in place first, and the
 * modules under test are imported after that. Each editor world starts from the same stored row,
 * tone "calm" with notes a 1 and b 1, so each expected value is that row plus the edits made in
 * the test.
 */
import { parseLiveEditOps } from "@contracts/live-room";
import type { ProjectDocument } from "@document/store";
import { STORED_COMPONENTS, type StoredComponent } from "@document/world/rows/stored";
import { expect, test, vi } from "vitest";

// Whoever adds a component declares its columns and gives it a line in the table of stored ones. This does the same for
// "Mood", before anything else reads the table.
vi.mock(import("@document/world/core/components"), async (load) => {
  const real = await load();
  const createComponentStores = () => ({ ...real.createComponentStores(), Mood: { tone: [], notes: [] } });
  return { ...real, createComponentStores };
});
// Extends the shared array in place, so modules that import it later get the same array with this
// entry in it.
(STORED_COMPONENTS as StoredComponent[]).push({
  name: "Mood" as never,
  holds: { tone: "text", notes: "record" },
  apart: "notes",
});

/**
 * Static imports would be evaluated before the push above, so these have to be awaited here.
 */
const core = await import("@document/world/core");
const { instantiateEntityRows, serializeEntityRow } = await import("@document/world/rows");
const { LiveEditsEngine } = await import("../live/engine");
const { mergeProjectDocuments } = await import("./documents");

type World = ReturnType<typeof core.createEditorWorld>;
const PROJECT = "P".repeat(21);
const ID = "1".padStart(21, "0");
const row = (Mood: object) => ({ id: "1", eid: 1, velkEntityId: ID, Geometry: 0, Mood });

function openWorld(): { world: World; layer: number } {
  const store = core.createInertStore();
  const listeners: ((eid: number) => void)[] = [];
  // Stores nothing: a scheduled write calls the listeners at once, with the entity it concerns.
  const schedule = (_world: World, eid: number) => {
    for (const listener of listeners) listener(eid);
  };
  const onScheduled = (listener: (eid: number) => void) => {
    listeners.push(listener);
    return () => {};
  };
  const journal = { read: async () => new Map(), forget: async () => {} };
  Object.assign(store.queue, { isEmpty: true, journal, scheduleWrite: schedule, onScheduled });
  Object.assign(store.worldState, { onScheduled: () => () => {} });
  const world = core.createEditorWorld(PROJECT, { currentTime: 0 } as AudioContext, store);
  // The row calls itself 1, and the map returned leads from that number to the entity created in
  // this world.
  const layer = instantiateEntityRows(world, [row({ tone: "calm", notes: { a: 1, b: 1 } })]).get(1)!;
  // Both pages give their layer this same id, so an edit from one can find its counterpart in the
  // other.
  world.durableIds.set(layer, ID);
  // Makes the loaded row the oldest state that undo can reach.
  world.history.clear();
  return { world, layer };
}
const moodOf = (world: World, eid: number) => serializeEntityRow(world, eid).Mood;
const setMood = (world: World, eid: number, mood: object) =>
  core.setComponent(world, eid, (world.components as unknown as Record<string, never>).Mood!, mood as never);

test("a new component needs its columns and its line in the table to be undone, copied, merged and sent", async () => {
  const { world, layer } = openWorld();
  // Only the tone is given; the notes are expected to stay as they were.
  setMood(world, layer, { tone: "wild" });
  const copy = instantiateEntityRows(world, [serializeEntityRow(world, layer)]).get(layer)!;
  const changed = { tone: "wild", notes: { a: 1, b: 1 } };
  expect([moodOf(world, layer), moodOf(world, copy)]).toEqual([changed, changed]);
  while (world.history.canUndo) world.history.undo();
  expect(moodOf(world, layer)).toEqual({ tone: "calm", notes: { a: 1, b: 1 } });

  const documentOf = async (mood: object) => {
    const { entities, index } = await core.bindDurableEntityIds(PROJECT, [row(mood)]);
    const rest = { format: 1, projectId: PROJECT, idbVersion: 8, folders: [], fonts: [], assets: [] };
    return {
      ...rest,
      entities,
      entityIdentity: index,
      world: { background: 0 },
    } as unknown as ProjectDocument;
  };
  // One side changes the tone and raises a to 2, the other raises b to 2. No value was changed by
  // both, so the result has all three changes whichever side is preferred.
  const { document } = await mergeProjectDocuments(
    await documentOf({ tone: "calm", notes: { a: 1, b: 1 } }),
    await documentOf({ tone: "wild", notes: { a: 2, b: 1 } }),
    await documentOf({ tone: "calm", notes: { a: 1, b: 2 } }),
    { prefer: "ours" },
  );
  expect(document.entities[0]!.Mood).toEqual({ tone: "wild", notes: { a: 2, b: 2 } });

  const engines: InstanceType<typeof LiveEditsEngine>[] = [];
  let seq = 0;
  const pages = [1, 2].map(() => {
    const page = openWorld();
    const engine = new LiveEditsEngine(page.world, {
      send(id, ops) {
        // One counter numbers the operations of both pages, and each batch goes to both engines,
        // its sender included.
        const at = ++seq;
        const text = JSON.stringify(ops);
        // The delay lets both edits below happen before either page hears of the other's.
        setTimeout(() => {
          for (const other of engines) other.receive(id, parseLiveEditOps(JSON.parse(text))!, at);
        }, 20);
      },
      askSync() {},
      readVersion: () => Promise.reject(new Error("None")),
      connected: () => true,
      canSend: () => true,
      onApplied() {},
      onMerged() {},
      onSynced() {},
      assets: { values: new Map(), apply: async () => {} },
    });
    engines.push(engine);
    return page;
  });
  await vi.waitFor(() => expect(engines.map(({ syncing }) => syncing)).toEqual([false, false]));
  // Both at the same moment.
  for (const [at, one] of pages.entries()) {
    // Each page writes the whole notes object but changes one key. Were the object exchanged as
    // one value, the later edit would set the other key back to 1 instead of leaving 5 and 5.
    setMood(one.world, one.layer, { notes: at === 0 ? { a: 5, b: 1 } : { a: 1, b: 5 } });
  }
  const together = { tone: "calm", notes: { a: 5, b: 5 } };
  await vi.waitFor(() =>
    expect(pages.map((one) => moodOf(one.world, one.layer))).toEqual([together, together]),
  );
  for (const engine of engines) engine.stop();
});
