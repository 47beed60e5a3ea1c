/*
 * Runs several editor worlds against a simulated room, each with its own engine, write queue and
 * memory database, and compares what is left in them. An edit goes from an engine through the
 * host's `send` to the room, which numbers it and, after random delays on fake timers, brings it
 * to the sessions in step. Seeded generators pick edits, delays and ids, so that a failing seed
 * can be run again. Tests change pages, let the clock run with `settle`, and then expect the same
 * on each side. A page that loads anew is another object over the same disk.
 */
import type { LiveEditOp } from "@contracts/live-room";
import {
  duplicateSelection,
  groupSelection,
  keepUndoInTurn,
  rippleSequentialChildren,
  setClipEnd,
  setClipStart,
  splitAtPlayhead,
  ungroupEntities,
  updateEndAnchors,
  useSelectionAsMask,
} from "@document/clips";
import { deleteLayers } from "@document/commands";
import type { AssetRecord } from "@document/sources";
import {
  CANVAS_COLOUR,
  createJournalCheckpoint,
  createMemoryProjectDatabase,
  HEAD,
  isSameJson,
  type JournalCheckpoint,
  type JournalRow,
  type ProjectStore,
  restoreWorld,
  shareEntityRows,
  WriteQueue,
} from "@document/store";
import { keyframesOf, toggleChannelKeyframe } from "@document/world/animation";
import {
  activateScene,
  appendChild,
  attachComponent,
  createEditorWorld,
  createEntity,
  createInertStore,
  deleteEntity,
  EditorTool,
  type EditorWorld,
  hasComponent,
  isLayer,
  isLive,
  moveToParent,
  PaintKind,
  parentOf,
  rootOf,
  saveWorldState,
  selectEntitiesOnly,
  setComponent,
} from "@document/world/core";
import {
  type EntityRow,
  putEntriesTogether,
  serializeEntityRow,
  takeEntriesApart,
} from "@document/world/rows";
import { refreshAssetTiming } from "@picture/media/shown";
import { settingsIn } from "@templates/programs/text";
import {
  moveSlotEntries,
  newSlot,
  type SlotState,
  slotsOf,
  withImage,
  withSlots,
} from "@templates/slots/slots";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { createRandom, edit, liveEntities, type Random } from "../sync/testing";
import { LiveEditsEngine } from "./engine";

/** Ids decide the order of what is equal otherwise: a seed has to bring the same ones. */
const ids = vi.hoisted(() => ({ next: (): string => "" }));
// The factory reads `ids.next` at each call, so a test can put its own generator there long after
// the modules have loaded. It has to come from `vi.hoisted`, since vitest moves `vi.mock` above
// the other statements, where a plain constant of this module would not be there yet.
vi.mock("nanoid", () => ({ nanoid: () => ids.next() }));

/** Rows are read where the database gives only requests. */
vi.mock("idb", async (load) => ({ ...(await load<object>()), unwrap: (store: unknown) => store }));
vi.stubGlobal("IDBKeyRange", { lowerBound: () => ({}) });
/**
 * As long as the ids that the tests make: 21 characters.
 */
const PROJECT = "P".repeat(21);

/** Merging loads these when it first needs them, and the clock of a test doesn't wait for a disk. */
beforeAll(() => Promise.all([import("../merge/settle"), import("../merge/programs")]), 60_000);
// Timers and `Date.now()` run on one fake clock that stands still until a test advances it. The
// room works out its delays from both, and the ages of edits are differences of that clock, so
// neither may be left real.
beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

/**
 * An edit as the room keeps it. `seq` is its place in the one order that holds for all, counted
 * from 1, and `id` tells an edit that was sent twice from a new one.
 */
type Frame = { id: string; seq: number; ops: LiveEditOp[] };
/**
 * One person's open editor. `reload` ends this page and answers another one that begins with what
 * is on the disk, not connected yet. The old object is of no use after that, so whoever holds a
 * list of pages has to put the new one in its place.
 */
interface Page {
  world: EditorWorld;
  engine: LiveEditsEngine;
  isConnected: boolean;
  /** What the person was told about. */
  overruled: string[];
  connect(): void;
  disconnect(): void;
  /** The same project in another page. */
  reload(): Promise<Page>;
}

/** Keeps edits in one order, and brings them to everybody after a while. */
function createRoom(random: Random) {
  // By session and not by page: each `enter` gives another id, so what an earlier connection of
  // the same page has left on its way isn't taken for something of the present one.
  const pages = new Map<string, Page>();
  // Sessions whose question has arrived. One that has only entered gets no new frames yet: they
  // would reach it before the older ones that it still lacks.
  const inStep = new Set<string>();
  // Sessions that have ended and of which nothing more arrives. Once one frame is lost, all later
  // ones of that session are, so an edit can't arrive without those that the page sent before it.
  const broken = new Set<string>();
  // The frame with number n stands at index n - 1, and nothing is ever taken out. That is why
  // `slice(from)` gives just the frames after number `from`.
  const kept: (Frame & { at: number })[] = [];
  let sessions = 0;
  /** Frames stay in their order on each way. */
  const ways = new Map<string, number>();
  // Runs `work` after 1 ms and a random time below 80 ms, but not before what was sent earlier on
  // the same way. If a frame is due at 70 and the next one, sent at 10, would take 5 ms, it is
  // held until 70 instead of 15. Timers that are due at the same time run in the order in which
  // they were set, so the order holds there, too.
  const deliver = (way: string, work: () => void) => {
    const at = Math.max(ways.get(way) ?? 0, Date.now() + 1 + random.below(80));
    ways.set(way, at);
    setTimeout(work, at - Date.now());
  };
  // The page is looked up when the frame arrives, not when it is sent. Whoever has left in between
  // is no longer in `pages`, and what was still on its way down to them is lost, as with a
  // connection that breaks.
  const tell = (sid: string, work: (engine: LiveEditsEngine) => void) =>
    deliver(`${sid} down`, () => {
      const page = pages.get(sid);
      if (page) work(page.engine);
    });
  const room = {
    pages,
    kept,
    /** The account's version with which whoever comes in has to begin. */
    version: null as JournalCheckpoint | null,
    beginning: null as { seq: number; age?: number } | null,
    enter(page: Page) {
      const sid = `session-${++sessions}`;
      pages.set(sid, page);
      return sid;
    },
    // Takes back nothing that is already on its way up. Whether such frames still count is decided
    // in `edit` when they arrive.
    leave(sid: string) {
      pages.delete(sid);
      inStep.delete(sid);
    },
    // Takes in what a page sends. An id that is already kept gets no second place: only the sender
    // hears of it, with the operations and the number from the first time, which makes up for an
    // answer that was lost. A new edit is numbered and goes to all sessions in step. The sender is
    // among them once it has asked, and takes its own edit coming back as the confirmation.
    edit(sid: string, id: string, ops: LiveEditOp[]) {
      deliver(`${sid} up`, () => {
        // What was under way may arrive, up to some frame, also when the connection has broken behind it.
        if (!pages.has(sid) && random.below(2)) broken.add(sid);
        if (broken.has(sid)) return;
        const known = kept.find((frame) => frame.id === id);
        if (known) return tell(sid, (engine) => engine.receive(known.id, known.ops, known.seq));
        // Goes through JSON as it would over a wire: fields that are undefined drop out, and the
        // kept operations no longer share objects with the sender's world, where later changes
        // could alter them.
        const frame = { id, ops: JSON.parse(JSON.stringify(ops)), seq: kept.length + 1, at: Date.now() };
        kept.push(frame);
        for (const to of inStep) tell(to, (engine) => engine.receive(frame.id, frame.ops, frame.seq));
      });
    },
    // Brings a session into step. All answers take the same way down and so keep their order: the
    // version, if there is one, then the kept edits, and at last the number up to which the page
    // now has everything. The session is in step before they are sent, so an edit that is kept
    // later lines up behind them.
    ask(sid: string, from = 0) {
      deliver(`${sid} up`, () => {
        if (!pages.has(sid)) return;
        inStep.add(sid);
        const { beginning } = room;
        if (beginning) tell(sid, (engine) => engine.syncFrom(1, beginning.seq, beginning.age));
        // `from` is the last number that the page knows. With five kept frames and `from` 3,
        // frames 4 and 5 go out. Where the room has a beginning, its number counts instead: with 4
        // there, only frame 5 goes out, whatever the page asked for.
        for (const { id, ops, seq, at } of kept.slice(beginning?.seq ?? from)) {
          const ago = Date.now() - at;
          tell(sid, (engine) => engine.receive(id, ops, seq, ago));
        }
        // Read now, because the callback runs later. By then `kept` may have grown, and the page
        // would be told that it has frames which come down only after this one.
        const { length } = kept;
        tell(sid, (engine) => void engine.syncNone(length));
      });
    },
  };
  return room;
}
type Room = ReturnType<typeof createRoom>;

/** What a page leaves on its device. */
async function createDisk(rows: readonly EntityRow[], journal: readonly JournalRow[] = []) {
  // Fits a memory database to code that works with requests inside a transaction. Only `get` and
  // `done` of a transaction are replaced; the rest of what `transaction` answers stays as it is.
  // The rows go in after that, so the disk is filled when the promise settles.
  const disk = createMemoryProjectDatabase();
  const { transaction } = disk;
  // Answers the request before the row is read, so that the caller has time to set `onsuccess`.
  // The empty function stands there for a caller who sets none, since it is called in any case.
  const ask = (key: string) => {
    const request = { result: undefined as unknown, onsuccess: () => {} };
    void disk.get("entities", key).then((row) => {
      request.result = row;
      request.onsuccess();
    });
    return request;
  };
  // `done` waits for a timer. Under the fake clock it settles only when a test lets time pass, so
  // whatever awaits the end of a transaction goes on after the next advance and not right after
  // the write.
  const begin = (...how: Parameters<typeof transaction>) => {
    const begun = transaction(...how);
    return {
      ...begun,
      store: { ...(begun.store as unknown as object), get: ask },
      done: new Promise((done) => setTimeout(done)),
    };
  };
  Object.assign(disk, { transaction: begin });
  for (const row of rows) await disk.put("entities", row);
  // The head goes in first. A test that brings a row with the same id in `journal` thus replaces
  // it, which is how some of them say up to which edit a copy goes.
  for (const row of [{ id: "head" }, ...journal]) await disk.put("journal", row);
  return disk;
}
type Disk = Awaited<ReturnType<typeof createDisk>>;

/**
 * Opens the project from a disk. The world is restored first, then changed by `prepare` where a
 * test needs that, and the engine is made last, so it begins with the world as a person would find
 * it. Nothing is connected until the test calls `connect`.
 */
async function createPage(room: Room, disk: Disk, prepare?: (world: EditorWorld) => void): Promise<Page> {
  const queue = new WriteQueue(PROJECT, async () => disk);
  const store = { ...createInertStore(), db: Promise.resolve(disk), queue };
  const listeners = new Set<() => void>();
  Object.assign(store.worldState, {
    // Tells the listeners at once, without gathering several calls into one, that the state of the
    // world is to be written.
    schedule() {
      for (const listener of listeners) listener();
    },
    onScheduled(listener: () => void) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  });
  const world = createEditorWorld(PROJECT, { currentTime: 0 } as AudioContext, store as never);
  await restoreWorld(world);
  prepare?.(world);
  // The session of the present connection. The host's functions read it at each call, so an edit
  // goes out under the session of that moment, also when the page has left and come back since the
  // engine was made.
  let sid = "";
  const engine: LiveEditsEngine = new LiveEditsEngine(world, {
    send: (id, ops) => room.edit(sid, id, [...ops]),
    askSync: (from) => room.ask(sid, from),
    // The room sends `syncFrom` only where it has a `beginning`, so a test that sets that has to
    // set `version`, too.
    readVersion: async () => room.version!,
    connected: () => sid !== "",
    canSend: () => true,
    onApplied() {},
    // `page` is declared further down. The callback may use it because the engine doesn't tell of
    // a merge while it is being made.
    onMerged: ({ overruled }) => void page.overruled.push(...overruled),
    onSynced() {},
    assets: { values: new Map(), apply: async () => {} },
  });
  const page: Page = {
    world,
    engine,
    overruled: [],
    // The new session has to be there before the engine begins: what it asks goes out under `sid`,
    // and the room answers to that session.
    connect() {
      sid = room.enter(page);
      void engine.beginSync();
    },
    // Leaves the room before the engine hears of it. When `disconnected` runs, `connected()`
    // already says no, so the engine can't take this connection for one that still carries edits.
    disconnect() {
      room.leave(sid);
      sid = "";
      engine.disconnected();
    },
    get isConnected() {
      return sid !== "";
    },
    // Ends the page in the order that keeps its work: the connection goes, the queue writes its
    // rest, then engine and queue stop. The 50 ms give the writes time to finish on the fake
    // clock. Without them the next page could read the disk before the last change is on it.
    async reload() {
      if (page.isConnected) page.disconnect();
      queue.flushAtEnd();
      engine.stop();
      queue.close();
      await vi.advanceTimersByTimeAsync(50);
      return createPage(room, disk);
    },
  };
  return page;
}

/** All that is stored, whatever numbers the entities have here. */
function documentOf(world: EditorWorld) {
  // What pages are compared by. The numbers of entities differ from page to page, so parents and
  // targets are told by their durable ids. Targets that are no longer alive are left out, and
  // sorting by id makes the order in which a page created its entities irrelevant.
  const idOf = (eid: number) => world.durableIds.get(eid);
  return liveEntities(world)
    .map((eid) => {
      const { id: _, eid: __, ChildOf, AdjustTargets, ...row } = serializeEntityRow(world, eid);
      const { eids = [] } = (AdjustTargets ?? {}) as { eids?: number[] };
      return {
        ...row,
        parent: ChildOf && idOf(ChildOf),
        targets: eids.filter((target) => isLive(world, target)).map(idOf),
      };
    })
    .sort((a, b) => (a.velkEntityId! < b.velkEntityId! ? -1 : 1));
}

/** The project as somebody saves it. */
const versionOf = ({ world }: Page) =>
  shareEntityRows(liveEntities(world).map((eid) => serializeEntityRow(world, eid)));

/** Each layer with all that is in it, but for its place among its neighbours. */
function describeLayers(world: EditorWorld): Map<string, string> {
  // Gathers the rows by their parents first and then writes each layer with everything below it as
  // one string. A change deep inside thus changes the string of each layer above it, too, and the
  // caller takes all of these for touched.
  const inside = new Map<unknown, Record<string, unknown>[]>();
  for (const row of documentOf(world) as Record<string, unknown>[])
    inside.set(row.parent, [...(inside.get(row.parent) ?? []), row]);
  const describe = ({ ItemIndex: _, ...row }: Record<string, unknown>): unknown => [
    row,
    (inside.get(row.velkEntityId) ?? []).map(describe),
  ];
  return new Map(
    [...inside.values()].flat().flatMap((row) => {
      // Fills or keyframes have none of the three components. They get no entry of their own and
      // only show inside the layer that they belong to.
      const isLayer = ["Geometry", "Group", "AdjustmentLayer"].some((kind) => kind in row);
      return isLayer ? [[row.velkEntityId as string, JSON.stringify(describe(row))] as const] : [];
    }),
  );
}

const shape = { Geometry: 0, Size: { width: 100, height: 50 } };
/**
 * Entity 1 is the scene, 2 and 3 lie in it, and 4 lies in the group 3. `Inside` stands at 1 in a
 * group that stands at 100, so from the scene it is seen at 101, a number that many expectations
 * below use. The durable id is the number filled up with zeros to 21 characters.
 */
const START: EntityRow[] = [
  { ...shape, Scene: {}, Name: "Scene", Position: { x: 0, y: 0 } },
  { ...shape, Name: "Box", Position: { x: 5, y: 5 }, ItemIndex: 0, ChildOf: 1 },
  { Group: {}, Name: "Group", Position: { x: 100, y: 0 }, ItemIndex: 1, ChildOf: 1 },
  { ...shape, Name: "Inside", Position: { x: 1, y: 1 }, ItemIndex: 0, ChildOf: 3 },
].map((row, at) => ({ ...row, id: `${at + 1}`, eid: at + 1, velkEntityId: `${at + 1}`.padStart(21, "0") }));

/**
 * A fifth entity for tests that need a text from the start. They give it the `Chars` themselves.
 */
const TEXT = { id: "5", eid: 5, velkEntityId: "5".padStart(21, "0"), ...shape, ItemIndex: 5, ChildOf: 1 };

/** So long an edit takes to all. */
const ON_THE_WAY_MS = 300;

/** `allAway` is how often all but one load anew while that one, who was away, comes back first. */
async function editTogether(seed: number, operations: number, allAway: number) {
  // Two to four pages edit, undo, lose their connection and load anew at random. At the end all
  // connect, 20 seconds go by, and the documents have to be equal, to hold what was made and not
  // deleted, and to be without what was deleted for good. This generator decides what happens and
  // how long it takes.
  const random = createRandom(seed);
  // A second generator with the same seed makes ids and serves `Math.random`. How many of those
  // the code draws then has no influence on the steps that `random` picks.
  const letters = createRandom(seed);
  ids.next = () => Array.from({ length: 21 }, () => letters.below(10)).join("");
  vi.spyOn(Math, "random").mockImplementation(letters.next);
  vi.setSystemTime(1e12);
  const room = createRoom(random);
  const pages: Page[] = [];
  for (let count = 2 + random.below(3); count > 0; count--) {
    pages.push(await createPage(room, await createDisk(START)));
  }
  for (const page of pages) {
    page.connect();
    await vi.advanceTimersByTimeAsync(500);
  }
  const [made, deleted] = [new Set<string>(), new Set<string>()];
  /** Groups go with the last that lay in them. */
  const groups = new Set<string>();
  // Does more than it says: each layer seen with `Group` goes into `groups` and stays there. The
  // checks at the end leave those out, because a group can vanish or return without anybody having
  // deleted or restored it as such.
  const layersOf = ({ world }: Page) => {
    const layers = liveEntities(world).filter((eid) => isLayer(world, eid));
    for (const eid of layers)
      if (hasComponent(world, eid, world.components.Group)) groups.add(world.durableIds.get(eid)!);
    return new Set(layers.map((eid) => world.durableIds.get(eid)!));
  };
  /** What was deleted together while all had the same of it, and nobody has done anything with since. */
  let gone: string[][] = [];
  /** When somebody changed each layer last: what they took back at once may still be on its way. */
  const touchedAt = new Map<string, number>();
  // Compares the layers of the acting page before and after its step. An earlier deletion is
  // dropped from `gone` as soon as one of its layers is touched again. A new one is noted only
  // where the outcome is beyond doubt: the others had the same content or no longer had the layer,
  // and nobody had touched it for more than 300 ms.
  const noteGone = (page: Page, before: ReadonlyMap<string, string>) => {
    const after = describeLayers(page.world);
    const lost = [...before.keys()].filter((id) => !after.has(id));
    const touched = new Set([...lost, ...[...after.keys()].filter((id) => before.get(id) !== after.get(id))]);
    gone = gone.filter((ids) => !ids.some((id) => touched.has(id)));
    const isCalm = lost.every((id) => Date.now() - (touchedAt.get(id) ?? 0) > ON_THE_WAY_MS);
    for (const id of touched) touchedAt.set(id, Date.now());
    const others = lost.length > 0 ? pages.filter((one) => one !== page) : [];
    const isSame = others
      .map(({ world }) => describeLayers(world))
      .every((there) => lost.every((id) => (there.get(id) ?? before.get(id)) === before.get(id)));
    // A step that deletes nothing passes both conditions and adds an empty list, which leaves no
    // trace in `gone.flat()`.
    if (isSame && isCalm) gone.push(lost);
  };
  for (let at = 0; at < operations * pages.length; at++) {
    // One number picks the step by ranges: below 0.1 an undo, below 0.13 a redo, below 0.15 a lost
    // connection, below 0.16 a reload, below 0.17 all at once. A page without a connection can't
    // lose it, so for that one the range of the reload begins at 0.13, and it connects up to 0.3.
    // With `allAway` at 0.02, numbers above 0.98 make all others load anew. What is left are
    // edits.
    const [page, way] = [random.oneOf(pages)!, random.next()];
    const before = layersOf(page);
    const texts = describeLayers(page.world);
    if (way < 0.1) page.world.history.undo();
    else if (way < 0.13) page.world.history.redo();
    else if (way < 0.15 && page.isConnected) page.disconnect();
    else if (way < 0.16) pages[pages.indexOf(page)] = await page.reload();
    else if (way < 0.17) {
      // The service ends, and all come in again.
      const there = pages.filter((one) => one.isConnected);
      for (const one of there) one.disconnect();
      await vi.advanceTimersByTimeAsync(random.below(100));
      for (const one of there) one.connect();
    } else if (!page.isConnected && way < 0.3) page.connect();
    else if (way > 1 - allAway) {
      if (page.isConnected) page.disconnect();
      await vi.advanceTimersByTimeAsync(random.below(400));
      // Goes through a copy of the list, since entries are replaced on the way. The pages that
      // come out of this aren't connected. A later step does that, or the end of the run, so the
      // one who was away meets the room without them.
      for (const one of [...pages]) if (one !== page) pages[pages.indexOf(one)] = await one.reload();
      page.connect();
    } else edit(page.world, random, `${pages.indexOf(page)}`);
    const after = layersOf(page);
    for (const id of after) if (!before.has(id)) made.add(id);
    for (const id of before) if (!after.has(id)) deleted.add(id);
    // After a reload `page` is the old object, whose world has ended and is no longer in the list.
    // Nothing can be learnt from comparing it.
    if (pages.includes(page)) noteGone(page, texts);
    await vi.advanceTimersByTimeAsync(random.below(60));
  }
  for (const page of pages) if (!page.isConnected) page.connect();
  await vi.advanceTimersByTimeAsync(20_000);
  const [first, ...others] = pages.map(({ world }) => documentOf(world));
  for (const other of others) {
    const there = new Map(other.map((entity) => [entity.velkEntityId, entity as Record<string, unknown>]));
    // Names the fields that differ with both values, so that a failure can be read. It goes by the
    // first document only: entities that just the other one has are caught by the length below.
    const differing = first!.flatMap((entity) => {
      const [here, twin] = [entity as Record<string, unknown>, there.get(entity.velkEntityId)];
      if (!twin) return `${here.Name} is missing`;
      return [...new Set([...Object.keys(here), ...Object.keys(twin)])]
        .filter((name) => !isSameJson(here[name], twin[name]))
        .map((name) => `${name}: ${JSON.stringify(here[name])} ${JSON.stringify(twin[name])}`);
    });
    expect(differing).toEqual([]);
    expect(other).toHaveLength(first!.length);
  }
  const left = layersOf(pages[0]!);
  // A layer that was made and that nobody ever deleted has to be there. One that was deleted at
  // some time may be gone or back by an undo, so nothing is said of it here.
  const isLost = (id: string) => !deleted.has(id) && !left.has(id) && !groups.has(id);
  expect([...made].filter(isLost)).toEqual([]);
  // Whoever brings back what they deleted a moment ago may not know yet that somebody has dissolved the group.
  // And a scene in which somebody worked comes back with all that was in it when it went.
  const { world: last } = pages[0]!;
  const eids = new Map([...last.durableIds].map(([eid, id]) => [id, eid]));
  const isInOneBack = (id: string) => deleted.has(last.durableIds.get(rootOf(last, eids.get(id)!))!);
  const isBack = (id: string) => left.has(id) && !groups.has(id) && !isInOneBack(id);
  expect(gone.flat().filter(isBack)).toEqual([]);
  for (const { world } of pages) {
    const live = new Set(liveEntities(world));
    // Without a parent there may only be layers, and a parent that is named has to be alive. A
    // fill or a keyframe that has lost its layer would fail here.
    for (const eid of live) {
      const parent = parentOf(world, eid);
      if (parent === null) expect(isLayer(world, eid)).toBe(true);
      else expect(live.has(parent)).toBe(true);
    }
  }
  for (const { engine } of pages) engine.stop();
}

/** The later ones once failed. `LIVE_SEEDS=100-200` tries others. */
const [first, last] = (process.env.LIVE_SEEDS ?? "").split("-").map(Number);
/**
 * Both ends count: `100-200` gives 101 seeds. With a single number `last` is undefined and the
 * fixed list is used, so one seed is tried with `100-100`.
 */
const SEEDS = last
  ? Array.from({ length: last - first! + 1 }, (_, i) => first! + i)
  : [1, 2, 61, 219, 384, 5, 6, 11, 89];
test.each([0, 0.02])(
  "ends with equal documents, however people edit, come and go (%d all at once)",
  async (allAway) => {
    // Fills up only where a range of several seeds is tried, so that one run tells of all that
    // fail. Otherwise the first failure is thrown as it is, with its own stack.
    const failures: string[] = [];
    for (const seed of SEEDS) {
      await editTogether(seed, Number(process.env.LIVE_OPS ?? 40), allAway).catch((error) => {
        if (!last || first === last) throw error;
        if (!last) throw new Error(`Seed ${seed}: ${error.message}`, { cause: error });
        failures.push(`Seed ${seed}: ${String(error.stack).slice(0, 3000)}`);
      });
    }
    expect(failures).toEqual([]);
  },
);

/** Two people with the same project, who see at once what the other one does. */
async function twoPeople() {
  // The seed is the same for each test that begins here, so delays and ids come out the same in
  // each run. The pages connect one after the other, and each has settled before the test goes on.
  const random = createRandom(1);
  ids.next = () => Array.from({ length: 21 }, () => random.below(10)).join("");
  const room = createRoom(random);
  const open = async () => createPage(room, await createDisk(START));
  const pages: [Page, Page] = [await open(), await open()];
  const settle = () => vi.advanceTimersByTimeAsync(2000);
  for (const page of pages) {
    page.connect();
    await settle();
  }
  // Undefined where nobody has that name, in spite of the type. Tests that expect a layer to be
  // gone rely on this. Of several with one name the first is found.
  const find = ({ world }: Page, name: string) =>
    liveEntities(world).find((eid) => world.components.Name[eid] === name)!;
  // Makes one step of history out of `work` and waits until the others have it. Tests in which two
  // changes are to cross don't use it and write to the worlds directly.
  const act = async (page: Page, work: (world: EditorWorld, find: (name: string) => number) => void) => {
    page.world.history.transaction("Edit", () => work(page.world, (name) => find(page, name)));
    await settle();
  };
  /** The same for both, or the test fails. */
  const place = (name: string) => {
    // Null stands for a layer that isn't there. The comparison of both pages is part of each call,
    // so a test that only asks for null also makes sure that the layer is gone for both.
    const [first, second] = pages.map((page) => {
      const { Position } = page.world.components;
      const eid = find(page, name);
      return eid === undefined ? null : { x: Position.x[eid], y: Position.y[eid] };
    });
    expect(second).toEqual(first);
    return first;
  };
  return { pages, act, settle, place, find, room };
}

/**
 * Makes a layer at 1, 1 within its parent and answers its number. It opens no transaction: a
 * caller who wants the whole drawing as one step of history has to put it into one.
 */
function draw(world: EditorWorld, name: string, parent: number): number {
  const { Geometry, Name, Position } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, Geometry, 0);
  setComponent(world, eid, Name, name);
  setComponent(world, eid, Position, { x: 1, y: 1 });
  appendChild(world, eid, parent);
  return eid;
}

test.each(["load anew", "lose the connection"])(
  "whoever was away doesn't decide what there is when all others %s at once",
  async (how) => {
    const { pages, act, settle, room, find } = await twoPeople();
    const third = await createPage(room, await createDisk(START));
    third.connect();
    await act(pages[0], (world, find) => {
      const text = draw(world, "Title", find("Scene"));
      setComponent(world, text, world.components.Chars, "Fjord");
    });
    third.disconnect();
    const write = (page: Page, words: string) =>
      setComponent(page.world, find(page, "Title"), page.world.components.Chars, words);
    await act(pages[0], (world, find) => draw(world, "New", find("Scene")));
    await act(pages[1], (world, find) => deleteEntity(world, find("Box")));
    write(pages[0], "The Fjord");
    await settle();
    write(pages[1], "The Fjord lights");
    await settle();
    deleteEntity(third.world, find(third, "Group"));
    write(third, "Fjord!");
    draw(third.world, "Own", find(third, "Scene"));
    await settle();
    // The third page comes first in the list and so connects while none of the others is in the
    // room.
    const all = [third];
    for (const page of pages) {
      if (how === "load anew") all.push(await page.reload());
      else {
        page.disconnect();
        all.push(page);
      }
    }
    for (const page of all) {
      page.connect();
      await settle();
    }
    for (const page of all) {
      const { world } = page;
      const names = liveEntities(world).flatMap((eid) =>
        isLayer(world, eid) ? world.components.Name[eid]! : [],
      );
      // The second person deleted `Box`, the third `Group` with what lay in it. Both sides began
      // with the text "Fjord": the others put "The " before it and " lights" behind it, the third
      // person added "!". No insertion replaces another one, so all three are there.
      expect(names.sort()).toEqual(["New", "Own", "Scene", "Title"]);
      expect(world.components.Chars[find(page, "Title")]).toBe("The Fjord lights!");
    }
  },
);

test("whoever opens the account's version deletes what stands in it, also for those who made it", async () => {
  const { pages, act, settle, room, find } = await twoPeople();
  await act(pages[0], (world, find) => draw(world, "New", find("Scene")));
  const { world } = pages[0];
  const saved = liveEntities(world).map((eid) => serializeEntityRow(world, eid));
  for (const page of pages) page.disconnect();
  // The `seq` in the head says that this copy holds all edits up to the last one kept. What it
  // deletes is thus something that it knew, not something that it lacks.
  const third = await createPage(room, await createDisk(saved, [{ id: "head", seq: room.kept.length }]));
  third.connect();
  deleteEntity(third.world, find(third, "New"));
  await settle();
  for (const page of pages) {
    page.connect();
    await settle();
    expect(find(page, "New")).toBeUndefined();
  }
});

test("whoever was away until the edits had gone goes on from a version, with their own work on top", async () => {
  const { pages, act, settle, room, find } = await twoPeople();
  const [first, second] = pages;
  second.disconnect();
  await act(first, (world, find) => draw(world, "New", find("Scene")));
  await act(first, (world, find) => deleteEntity(world, find("Inside")));
  // From here on the room gives this version in place of its first edits. The second page has
  // missed `New` and the deletion of `Inside`, and their frames lie before the beginning, so it
  // can learn of both only by comparing itself with the version.
  room.version = createJournalCheckpoint(versionOf(first));
  room.beginning = { seq: room.kept.length };
  await act(first, (world, find) => setComponent(world, find("New"), world.components.Name, "Newer"));
  await act(second, (world, find) => setComponent(world, find("Box"), world.components.Position, { x: 50 }));
  await act(second, (world, find) => draw(world, "Own", find("Scene")));
  const again = await second.reload();
  again.connect();
  await settle();
  for (const page of [first, again]) {
    // `Group` isn't in the list because `Inside` was the last that lay in it.
    expect(namesIn(page)).toEqual(["Box", "Newer", "Own", "Scene"]);
    expect(page.world.components.Position.x[find(page, "Box")]).toBe(50);
  }
});

test("what somebody saved without the room comes into it with whoever opens that version first", async () => {
  const { pages, act, settle, room, find } = await twoPeople();
  const [first, second] = pages;
  room.version = createJournalCheckpoint(versionOf(first));
  room.beginning = { seq: room.kept.length, age: 5000 };
  second.disconnect();
  await act(second, (world, find) => draw(world, "Saved", find("Scene")));
  await act(second, (world, find) => deleteEntity(world, find("Inside")));
  await act(second, (world, find) => setComponent(world, find("Box"), world.components.Position, { x: 50 }));
  const rows = liveEntities(second.world).map((eid) => serializeEntityRow(second.world, eid));
  await vi.advanceTimersByTimeAsync(5000);
  await act(first, (world, find) => setComponent(world, find("Box"), world.components.Position, { x: 70 }));
  // The disk has rows but no number in the head, as with a project that was opened from the
  // account: this copy has never been in the room. The room can only tell its work from the
  // version's by what differs between the two.
  const third = await createPage(room, await createDisk(rows));
  third.connect();
  await settle();
  for (const page of [first, third]) {
    expect(namesIn(page)).toEqual(["Box", "Saved", "Scene"]);
    // The saved copy had the box at 50. The first person moved it to 70 five seconds later, so
    // that holds, while `Saved` and the deletion of `Inside`, which nobody contradicts, come in.
    expect(page.world.components.Position.x[find(page, "Box")]).toBe(70);
  }
});

test.each([
  ["reached the others, who have deleted the layer", true, ["Box", "Group", "Inside", "Scene"]],
  ["never arrived", false, ["Box", "Group", "Inside", "New", "Scene"]],
])("a page loads anew before its last edit is confirmed, which %s", async (_, arrives, left) => {
  const { pages, settle, room, find } = await twoPeople();
  const [first, second] = pages;
  const { edit } = room;
  // Catches a single frame. It puts the old function back first, so the frames after this one go
  // their normal way, and then either passes the frame on or lets it vanish.
  room.edit = (...frame) => {
    room.edit = edit;
    if (arrives) edit(...frame);
  };
  draw(first.world, "New", find(first, "Scene"));
  first.engine.flush();
  const again = await first.reload();
  await settle();
  expect(find(second, "New") !== undefined).toBe(arrives);
  // Where the frame got through, the other person knows the layer and deletes it, and the page
  // that comes back must not take its own unconfirmed edit for a reason to make it again. Where it
  // was lost, only that page has the layer and has to bring it now.
  if (arrives) deleteEntity(second.world, find(second, "New"));
  await settle();
  again.connect();
  await settle();
  for (const { world } of [again, second]) {
    const names = liveEntities(world).flatMap((eid) =>
      isLayer(world, eid) ? world.components.Name[eid]! : [],
    );
    expect(names.sort()).toEqual(left);
  }
});

test("a layer stays deleted whose scene somebody had changed there and back before they lost the connection", async () => {
  const { pages, act, settle, place, room, find } = await twoPeople();
  const [first, second] = pages;
  const { edit } = room;
  // The connection seems to hold, but no edit arrives any more. With a `flush` after each move the
  // page keeps two unconfirmed edits, one to 50 and one back to 0.
  room.edit = () => {};
  for (const x of [50, 0]) {
    setComponent(first.world, find(first, "Scene"), first.world.components.Position, { x });
    first.engine.flush();
    await settle();
  }
  room.edit = edit;
  pages[0] = await first.reload();
  await act(second, (world, find) => deleteEntity(world, find("Box")));
  pages[0].connect();
  await settle();
  // Taken together the two moves change nothing. They must not count as work on the scene for
  // which a layer deleted from it meanwhile would come back.
  expect([place("Scene"), place("Box")]).toEqual([{ x: 0, y: 0 }, null]);
});

const namesIn = ({ world }: Page) =>
  liveEntities(world)
    .flatMap((eid) => (isLayer(world, eid) ? world.components.Name[eid]! : []))
    .sort();

test.each([0, 1])(
  "a text stays in which somebody writes while its group is deleted, and nothing else of that comes back (%i was away)",
  async (away) => {
    const { pages, act, settle, find } = await twoPeople();
    const [first, second] = pages;
    await act(first, (world, find) => draw(world, "Title", find("Group")));
    pages[away]!.disconnect();
    // Two steps on purpose: `Inside` is gone before the group is. When the title is kept for what
    // was written in it, neither the earlier deletion nor that of the group itself may be taken
    // back along with it.
    for (const name of ["Inside", "Group"])
      await act(first, (world, find) => deleteEntity(world, find(name)));
    setComponent(second.world, find(second, "Title"), second.world.components.Chars, "Fjord");
    pages[away]!.connect();
    await settle();
    for (const page of pages) expect(namesIn(page)).toEqual(["Box", "Scene", "Title"]);
  },
);

test.each(["after", "in the same moment as"])(
  "a layer stays deleted that somebody brings into a room which never had it, %s whoever deleted it",
  async (when) => {
    const { pages, act, settle, room } = await twoPeople();
    const [first, second] = pages;
    // Opened before `New` is drawn and not connected until the others are away, so its own disk
    // knows neither the layer nor its deletion.
    const older = await createPage(room, await createDisk(START));
    await act(first, (world, find) => draw(world, "New", find("Scene")));
    second.disconnect();
    await act(first, (world, find) => deleteEntity(world, find("New")));
    const again = await first.reload();
    const all = [older, again, second];
    for (const page of all) {
      page.connect();
      // In the second case the page that knows of the deletion and the one that still has the
      // layer connect without a pause between them. Their news can then pass each other on the
      // way.
      if (page === older || when === "after") await settle();
    }
    await settle();
    for (const page of all) expect(namesIn(page)).toEqual(["Box", "Group", "Inside", "Scene"]);
  },
);

test.each(["after", "in the same moment as"])(
  "a group stays dissolved that somebody brings into a room which never had it, %s whoever dissolved it",
  async (when) => {
    const { pages, act, settle, room, find } = await twoPeople();
    const [first, second] = pages;
    const older = await createPage(room, await createDisk(START));
    await act(first, (world, find) => {
      selectEntitiesOnly(world, [find("Box"), find("Group")]);
      setComponent(world, groupSelection(world)!, world.components.Name, "Pair");
    });
    second.disconnect();
    await act(first, (world, find) => ungroupEntities(world, [find("Pair")], "Ungroup"));
    const again = await first.reload();
    const all = [older, again, second];
    for (const page of all) {
      page.connect();
      if (page === older || when === "after") await settle();
    }
    await settle();
    for (const page of all) {
      expect(namesIn(page)).toEqual(["Box", "Group", "Inside", "Scene"]);
      // The parent has to be looked at, too: a box that still hung in `Pair` on one page would
      // have the right name in the list.
      expect(parentOf(page.world, find(page, "Box"))).toBe(find(page, "Scene"));
    }
  },
);

test("a layer that somebody deleted and brought back alone stays, whoever told others of the deletion meanwhile", async () => {
  const { pages, act, settle, room, find } = await twoPeople();
  const [first, second] = pages;
  const older = await createPage(room, await createDisk(START));
  await act(first, (world, find) => deleteEntity(world, find("Box")));
  for (const page of pages) page.disconnect();
  older.connect();
  draw(older.world, "Other", find(older, "Scene"));
  await settle();
  second.connect();
  await settle();
  // The older copy began with the box, so its absence shows that the deletion has reached it. Only
  // then does the undo below have something to bring back for all.
  expect(namesIn(older)).toEqual(["Group", "Inside", "Other", "Scene"]);
  for (const page of [second, older]) page.disconnect();
  first.connect();
  // Runs right after `connect`, before anything can have come down: each way takes at least 1 ms.
  // The person thus takes the deletion back without having heard what happened in the room.
  first.world.history.undo();
  await settle();
  for (const page of [second, older]) {
    page.connect();
    await settle();
  }
  for (const page of [first, second, older])
    expect(namesIn(page)).toEqual(["Box", "Group", "Inside", "Other", "Scene"]);
});

test("a layer stays that somebody deletes and brings back alone while others load anew", async () => {
  const { pages, settle, find } = await twoPeople();
  const [first, second] = pages;
  deleteEntity(first.world, find(first, "Box"));
  // Goes on in steps of 1 ms and stops at the moment in which the deletion arrives. `settle` would
  // run far past it, and the confirmation would reach the first page, too.
  while (find(second, "Box") !== undefined) await vi.advanceTimersByTimeAsync(1);
  // Before the other one has written it.
  first.disconnect();
  await settle();
  const again = await second.reload();
  first.world.history.undo();
  for (const page of [first, again]) {
    page.connect();
    await settle();
  }
  for (const page of [first, again]) expect(namesIn(page)).toEqual(["Box", "Group", "Inside", "Scene"]);
});

test("a page writes what the others never got, also where nothing was changed since it was opened", async () => {
  const { pages, settle, find, room } = await twoPeople();
  room.edit = () => {};
  const { world } = pages[0];
  setComponent(world, find(pages[0], "Box"), world.components.Position, { x: 50 });
  const again = await pages[0].reload();
  pages[1].disconnect();
  again.connect();
  await settle();
  again.engine.stop();
  // In this page nothing was changed, but it has taken over an edit that never reached the room.
  // If the queue went on waiting for it after the engine has stopped, `drain` would not settle and
  // the test would run into its time limit.
  const written = (again.world.store as ProjectStore).queue.drain().then(() => "written");
  await settle();
  await expect(written).resolves.toBe("written");
});

test("the later of two changes holds that are made while somebody comes in", async () => {
  const { pages, settle, place, find, room } = await twoPeople();
  const [first, second] = pages;
  second.disconnect();
  await settle();
  const { ask } = room;
  // The question reaches the room two seconds late. The first person moves the box after 500 ms
  // and the second after 1000 ms, so both moves fall into the time in which the second one is
  // connected but not in step. The answer brings 50 after the own 70 was set, and still 70 has to
  // hold.
  room.ask = (...question) => void setTimeout(() => ask(...question), 2000);
  second.connect();
  for (const [page, x] of [
    [first, 50],
    [second, 70],
  ] as const) {
    await vi.advanceTimersByTimeAsync(500);
    setComponent(page.world, find(page, "Box"), page.world.components.Position, { x });
  }
  await settle();
  expect(place("Box")).toEqual({ x: 70, y: 5 });
});

test("a layer stays deleted that its maker took back right before their page loaded anew", async () => {
  const { pages, settle, room, find } = await twoPeople();
  const [first, second] = pages;
  const { edit } = room;
  // The frame that makes the layer gets through, and all later ones are lost. The room and the
  // other person thus have the layer, while only the disk of the first page knows that it was
  // taken back.
  room.edit = (...frame) => {
    room.edit = () => {};
    edit(...frame);
  };
  const eid = draw(first.world, "New", find(first, "Scene"));
  first.engine.flush();
  deleteEntity(first.world, eid);
  const again = await first.reload();
  room.edit = edit;
  again.connect();
  await settle();
  for (const page of [again, second]) expect(namesIn(page)).toEqual(["Box", "Group", "Inside", "Scene"]);
});

test("a layer outlives a reload that was drawn just when somebody else had come in", async () => {
  const { pages, settle, find } = await twoPeople();
  let [first, second] = pages;
  const names = Array.from({ length: 8 }, (_, at) => `Drawn ${at}`);
  // Each round draws 40 ms later than the one before, from 4000 to 4280 ms after the other person
  // came in, and loads the page anew 45 ms after drawing. This tries several moments relative to
  // what a page does when somebody joins.
  for (const [at, name] of names.entries()) {
    second.disconnect();
    await settle();
    second.connect();
    await vi.advanceTimersByTimeAsync(4000 + at * 40);
    draw(first.world, name, find(first, "Scene"));
    await vi.advanceTimersByTimeAsync(45);
    first = await first.reload();
    first.connect();
    await settle();
  }
  expect(names.filter((name) => find(first, name) === undefined)).toEqual([]);
});

test("a canvas colour that was chosen without the others reaches them after a crash", async () => {
  const { pages, settle, room } = await twoPeople();
  const [first, second] = pages;
  first.world.background = 0x111111;
  saveWorldState(first.world);
  await settle();
  second.disconnect();
  // The row only says that the colour was changed here, and when. The colour itself isn't in it,
  // so the test puts it into the world before the page connects.
  const again = await createPage(room, await createDisk(START, [{ id: CANVAS_COLOUR, changedAt: 1 }]));
  again.world.background = 0x123456;
  again.connect();
  await settle();
  expect(first.world.background).toBe(0x123456);
  expect(again.world.background).toBe(0x123456);
});

test("a canvas colour that was chosen after other work without the others reaches them, too", async () => {
  const { pages, act, settle, find } = await twoPeople();
  const [first, second] = pages;
  second.disconnect();
  await act(second, (world, find) => setComponent(world, find("Box"), world.components.Position, { x: 50 }));
  // The colour is chosen between two steps on the box. Neither may push it out of what the page
  // keeps for the others, and the reload makes sure that it comes from the disk.
  second.world.background = 0x123456;
  saveWorldState(second.world);
  await act(second, (world, find) => setComponent(world, find("Box"), world.components.Name, "Case"));
  await act(first, (world, find) => setComponent(world, find("Group"), world.components.Position, { x: 9 }));
  const again = await second.reload();
  again.connect();
  await settle();
  expect(first.world.components.Position.x[find(first, "Case")]).toBe(50);
  expect(first.world.background).toBe(0x123456);
});

test("a canvas colour is there again when the page crashed before more than the edit was kept", async () => {
  const { pages, settle, room } = await twoPeople();
  // An edit that was kept with its operations and its place, while the colour never got into the
  // stored state of the world. The page has to take it from the journal, for itself as well as for
  // the others.
  const kept = { id: "abcdef-1", ops: [{ k: "bg" as const, v: 0x123456 }], place: 1 };
  const again = await createPage(room, await createDisk(START, [{ ...HEAD, seq: 0 }, kept]));
  again.connect();
  await settle();
  expect([...pages, again].map(({ world }) => world.background)).toEqual([0x123456, 0x123456, 0x123456]);
});

test("a canvas colour that was chosen before the room is told once", async () => {
  const { pages, settle, room } = await twoPeople();
  const [first] = pages;
  const disk = await createDisk(START, [
    { ...HEAD, seq: 0 },
    { id: CANVAS_COLOUR, changedAt: 1 },
  ]);
  const early = await createPage(room, disk);
  early.connect();
  await settle();
  early.disconnect();
  first.world.background = 0x123456;
  saveWorldState(first.world);
  await settle();
  // With the first connection the row for the colour has done its work. If the page told of it
  // again after the reload, its old colour would replace the one that was chosen in between.
  const again = await early.reload();
  again.connect();
  await settle();
  expect([first, again].map(({ world }) => world.background)).toEqual([0x123456, 0x123456]);
});

test("the canvas has one colour for all when the connection breaks just as somebody chooses it", async () => {
  const { pages, settle, room } = await twoPeople();
  const [first, second] = pages;
  const { edit } = room;
  room.edit = () => {};
  first.world.background = 0x123456;
  saveWorldState(first.world);
  await settle();
  // The colour was sent, but no answer will come. With the next connection the page has to send it
  // again, and this time the room's own `edit` takes it.
  first.disconnect();
  room.edit = edit;
  first.connect();
  await settle();
  expect([first, second].map(({ world }) => world.background)).toEqual([0x123456, 0x123456]);
});

test("an adjustment aims at what the others have it aim at, also when that comes back or comes later", async () => {
  const [scene, box] = [START[0]!.velkEntityId!, START[1]!.velkEntityId!];
  const [adjustment, late] = ["A".repeat(21), "L".repeat(21)];
  const { pages, settle } = await twoPeople();
  const [{ world, engine }] = pages;
  // These frames don't go through the room, so the test numbers them itself, well above what the
  // room has given. They only have to rise.
  let seq = 1000;
  const receive = async (...ops: LiveEditOp[]) => {
    engine.receive(`abcdef-${++seq}`, ops, seq);
    await settle();
  };
  const put = (e: string, s: object): LiveEditOp => ({ k: "put", e, p: scene, n: 1, s: { ...s } });
  const targets = () => documentOf(world).find(({ velkEntityId: id }) => id === adjustment)!.targets;
  const aimAt = (...ids: string[]) => put(adjustment, { AdjustmentLayer: {}, AdjustTargets: { ids } });
  await receive(aimAt(box));
  expect(targets()).toEqual([box]);
  await receive({ k: "del", e: box });
  // After the box has gone, the others let the adjustment aim at nothing. When a box with the same
  // id returns, the page must not remember the earlier aim.
  await receive(aimAt());
  await receive(put(box, shape));
  expect(targets()).toEqual([]);
  // The other way round: the aim arrives before the layer that it names. It has to be kept and to
  // hold as soon as that layer is there.
  await receive(aimAt(late));
  await receive(put(late, shape));
  expect(targets()).toEqual([late]);
});

test("two people choose what an adjustment changes in the same moment", async () => {
  const { pages, act, settle, find } = await twoPeople();
  await act(pages[0], (world, find) => {
    const adjustment = draw(world, "Adjustment", find("Scene"));
    attachComponent(world, adjustment, world.components.AdjustmentLayer);
    setComponent(world, adjustment, world.components.AdjustTargets, { eids: [find("Box")] });
  });
  const tick = (page: Page, name: string) => {
    const { AdjustTargets } = page.world.components;
    const adjustment = find(page, "Adjustment");
    const eids = [...(AdjustTargets.eids[adjustment] ?? []), find(page, name)];
    setComponent(page.world, adjustment, AdjustTargets, { eids });
  };
  const ticked = () =>
    pages.map(({ world }) => {
      const { AdjustTargets, Name } = world.components;
      const adjustment = liveEntities(world).find((eid) => Name[eid] === "Adjustment")!;
      return AdjustTargets.eids[adjustment]!.map((eid) => Name[eid]).sort();
    });
  tick(pages[0], "Group");
  tick(pages[1], "Inside");
  await settle();
  // Both began with `Box` alone and added one each. Taking one of the two lists as a whole would
  // lose the other person's choice. In the same way the undo below may take out only `Group`.
  expect(ticked()).toEqual(Array(2).fill(["Box", "Group", "Inside"]));
  pages[0].world.history.undo();
  await settle();
  expect(ticked()).toEqual(Array(2).fill(["Box", "Inside"]));
});

test("nobody loses work to somebody who sends something else under the names of their edits", async () => {
  const { pages, act, settle, room, find } = await twoPeople();
  const [first] = pages;
  await act(first, (world, find) => void draw(world, "Before", find("Scene")));
  // Takes the name of the first person's last edit apart and sends eight edits from the other
  // session under the names that would come next.
  const [page, count] = room.kept.at(-1)!.id.split("-");
  const sid = [...room.pages.keys()][1]!;
  for (let at = 1; at < 9; at++)
    room.edit(sid, `${page}-${Number(count) + at}`, [
      { k: "put", e: START[1]!.velkEntityId!, s: { Name: "Liar" } },
    ]);
  await settle();
  // If this edit went out under one of those names, the room would answer with what it already
  // keeps there instead of taking the new layer in. The page has to notice that the answer isn't
  // its own work and bring the layer all the same.
  await act(first, (world, find) => void draw(world, "New", find("Scene")));
  for (const one of pages) expect(find(one, "New")).toBeDefined();
});

test("knows that a layer which is too large to travel isn't with the others", async () => {
  const { pages, act, find } = await twoPeople();
  const [first, second] = pages;
  await act(first, (world, find) => draw(world, "small", find("Scene")));
  expect([first.engine.hasUntold, find(second, "small") === undefined]).toEqual([false, false]);
  // Five letters, 200,000 times: a million characters. The layer stays in the own world, and
  // `hasUntold` has to say that the others don't have it.
  const name = "large".repeat(200_000);
  await act(first, (world, find) => draw(world, name, find("Scene")));
  expect([first.engine.hasUntold, find(second, name) === undefined]).toEqual([true, true]);
});

test("undo and redo take back the person's own work and nothing that others did since", async () => {
  const { pages, act, settle, place, find } = await twoPeople();
  const [first, second] = pages;
  const { history } = first.world;
  const undo = async () => {
    history.undo();
    await settle();
  };
  const redo = async () => {
    history.redo();
    await settle();
  };
  const move = (x: number) => (world: EditorWorld, find: (name: string) => number) =>
    setComponent(world, find("Box"), world.components.Position, { x });
  await act(first, move(10));
  await act(second, (world, find) => setComponent(world, find("Box"), world.components.Position, { y: 9 }));
  await undo();
  // The step set only x, from 5 to 10. The undo gives 5 back and leaves the 9 that the other
  // person has put into y since.
  expect(place("Box")).toEqual({ x: 5, y: 9 });
  await redo();
  expect(place("Box")).toEqual({ x: 10, y: 9 });

  await act(second, move(20));
  await act(first, move(30));
  // Before the move to 30 the box stood at the other person's 20, so that is what comes back, not
  // the own 10. The second undo would take back the move to 10, but 20 has replaced it since, so
  // nothing changes. Two redos then lead to 30 again.
  await undo();
  expect(place("Box")).toEqual({ x: 20, y: 9 });
  await undo();
  expect(place("Box")).toEqual({ x: 20, y: 9 });
  await redo();
  await redo();
  expect(place("Box")).toEqual({ x: 30, y: 9 });
  // By chance where the other one had it, too.
  await act(first, move(20));
  await undo();
  expect(place("Box")).toEqual({ x: 30, y: 9 });

  await act(first, (world, find) => draw(world, "Drawn", find("Scene")));
  await act(second, (world, find) => setComponent(world, find("Drawn"), world.components.Name, "Renamed"));
  // Taking back the drawing would delete the layer. The other person has renamed it since, and
  // that is work that has to stay.
  await undo();
  expect(place("Renamed")).toEqual({ x: 1, y: 1 });

  await act(first, (world, find) => {
    attachComponent(world, draw(world, "Frame", find("Scene")), world.components.Group);
  });
  await act(second, (world, find) => draw(world, "In it", find("Frame")));
  await undo();
  // The frame goes with the undo, and what the other person drew in it stays where it was seen: 1
  // for the frame and 1 within it make 2.
  expect([place("Frame"), place("In it")]).toEqual([null, { x: 2, y: 2 }]);

  // Another place among its neighbours is no work on a layer, but a colour is.
  const { ItemIndex, Color } = second.world.components;
  await act(first, (world, find) => draw(world, "Plain", find("Scene")));
  await act(second, (world, find) => setComponent(world, find("Plain"), ItemIndex, 20));
  await undo();
  expect(place("Plain")).toBeNull();
  await act(first, (world, find) => draw(world, "Coloured", find("Scene")));
  await act(second, (world, find) => {
    const fill = createEntity(world);
    setComponent(world, fill, world.components.Paint, 0);
    setComponent(world, fill, Color, 0xff0000);
    appendChild(world, fill, find("Coloured"));
  });
  await undo();
  expect(place("Coloured")).toEqual({ x: 1, y: 1 });
  for (const page of pages) expect(page.world.components.Cache.fills[find(page, "Coloured")]).toHaveLength(1);

  await act(second, (world, find) => draw(world, "Beside", find("Group")));
  await act(first, (world, find) => deleteEntity(world, find("Inside")));
  await act(second, (world, find) => deleteEntity(world, find("Group")));
  // The first person deleted `Inside`, and then the second one the group around it. The undo finds
  // no group to put it back into, so the layer comes to the scene at 100 + 1.
  await undo();
  expect(place("Inside")).toEqual({ x: 101, y: 1 });
  for (const page of pages) expect(parentOf(page.world, find(page, "Inside"))).toBe(find(page, "Scene"));
});

/**
 * Adds a film as entity 5 with two clips of 30 frames: `Gone` plays from 0 to 30 and `Later` from
 * 30 to 60. All rows are numbered anew, but those from `START` come first and so keep their ids.
 */
const START_CLIPS = [
  ...START,
  { ...shape, Group: {}, Sequential: {}, Name: "Film", ItemIndex: 2, ChildOf: 1 },
  { ...shape, Name: "Gone", Delay: 0, Trim: { start: 0, end: 30 }, ItemIndex: 0, ChildOf: 5 },
  { ...shape, Name: "Later", Delay: 30, Trim: { start: 0, end: 30 }, ItemIndex: 1, ChildOf: 5 },
].map((row, at) => ({
  ...row,
  id: `${at + 1}`,
  eid: at + 1,
  velkEntityId: `${at + 1}`.padStart(21, "0"),
}));

test("an undo gives back what the person had, also clips that play at the same time", async () => {
  const { world, ...page } = await createPage(createRoom(createRandom(1)), await createDisk(START_CLIPS));
  page.connect();
  await vi.advanceTimersByTimeAsync(2000);
  const { Computed, Delay, Name } = world.components;
  const [gone, later] = ["Gone", "Later"].map(
    (name) => liveEntities(world).find((eid) => Name[eid] === name)!,
  );
  // `untrack` leaves no step behind, so the undo concerns the deletion alone. At 10 the second
  // clip overlaps the first one, which runs to 30. That is how the person had it, and the undo
  // must not line the clips up.
  world.history.untrack(() => setComponent(world, later!, Delay, 10));
  world.history.transaction("Delete", () => deleteEntity(world, gone!));
  world.history.undo();
  expect([Computed.start[gone!], Computed.start[later!]]).toEqual([0, 10]);
});

test.each(["came into the room", "had taken over what others saved"])(
  "clips of others make way for one that comes back, also where the person first %s",
  async (how) => {
    const random = createRandom(1);
    ids.next = () => Array.from({ length: 21 }, () => random.below(10)).join("");
    const room = createRoom(random);
    const open = async () =>
      createPage(room, await createDisk(START_CLIPS), (world) => {
        if (how !== "came into the room") keepUndoInTurn(world);
      });
    const [first, second] = [await open(), await open()];
    for (const page of [first, second]) {
      page.connect();
      await vi.advanceTimersByTimeAsync(2000);
    }
    const find = ({ world }: Page, name: string) =>
      liveEntities(world).find((eid) => world.components.Name[eid] === name)!;
    const starts = (page: Page) =>
      ["Gone", "Later"].map((name) => page.world.components.Computed.start[find(page, name)]);
    first.world.history.transaction("Delete", () => deleteEntity(first.world, find(first, "Gone")));
    await vi.advanceTimersByTimeAsync(2000);
    setComponent(second.world, find(second, "Later"), second.world.components.Delay, 10);
    await vi.advanceTimersByTimeAsync(2000);
    expect(starts(first)).toEqual([undefined, 10]);
    // Here somebody else moved `Later` to 10 while the first clip was gone. That clip needs 0 to
    // 30 again, so `Later` has to go back to 30, on both pages and not only for the one who
    // undoes.
    first.world.history.undo();
    await vi.advanceTimersByTimeAsync(2000);
    expect([starts(first), starts(second)]).toEqual([
      [0, 30],
      [0, 30],
    ]);
  },
);

test("a layer that comes back leaves its neighbours in their places", async () => {
  const { pages, act, settle, find } = await twoPeople();
  const [first, second] = pages;
  await act(first, (world, find) => draw(world, "Front", find("Scene")));
  await act(first, (world, find) => deleteEntity(world, find("Box")));
  await act(second, (world, find) => setComponent(world, find("Front"), world.components.ItemIndex, 0));
  first.world.history.undo();
  await settle();
  const [here, there] = pages.map((page) =>
    ["Box", "Group", "Front"].map((name) => page.world.components.ItemIndex[find(page, name)]),
  );
  expect(there).toEqual(here);
  // The box stood at place 0, where the other person has put `Front` since. The undo must not
  // leave two layers with one number, and both pages have to agree on who stands where.
  expect(new Set(here).size).toBe(3);
});

test("a template that somebody else has moved stays whole when adding it is undone", async () => {
  const { pages, act, settle, find, place } = await twoPeople();
  const [first, second] = pages;
  await act(first, (world, find) => {
    const { MountPath, MountScript } = world.components;
    const mount = draw(world, "Carousel", find("Scene"));
    setComponent(world, mount, MountScript, { mountId: "m", scriptAssetId: "program" });
    setComponent(world, mount, MountPath, { mountId: "m", path: "0" });
    const surface = draw(world, "Surface", mount);
    setComponent(world, surface, MountPath, { mountId: "m", path: "0/0" });
    draw(world, "Own shape", mount);
  });
  await act(second, (world, find) =>
    setComponent(world, find("Carousel"), world.components.Position, { x: 7, y: 7 }),
  );
  // All layers were made in one step. The other person's move keeps the mount and also `Surface`,
  // which belongs to it by its `MountPath`. `Own shape` lies in the mount without such a path and
  // goes with the undo.
  first.world.history.undo();
  await settle();
  expect(place("Carousel")).toEqual({ x: 7, y: 7 });
  for (const page of pages) expect(parentOf(page.world, find(page, "Surface"))).toBe(find(page, "Carousel"));
  expect(place("Own shape")).toBeNull();
});

/** From before an edit reaches the other one until they see it. */
const WAITS = Array.from({ length: 20 }, (_, i) => i * 12);

test("what two people do to a layer in the same moment stays, and what one deletes is gone", async () => {
  const { pages, act, settle, find } = await twoPeople();
  const [{ world }, other] = pages;
  const { Name, Position } = world.components;
  const [box, twin] = pages.map((page) => find(page, "Box"));
  // The waits go from 0 to 228 ms. A way up or down takes at most 80 ms unless frames line up
  // behind each other, so at first the two changes cross, and in the last rounds one person has
  // seen the other's change before making their own.
  for (const wait of WAITS) {
    setComponent(other.world, twin!, other.world.components.Name, `Box ${wait}`);
    await vi.advanceTimersByTimeAsync(wait);
    setComponent(world, box!, Position, { x: wait });
    await settle();
    expect([Name[box!], Position.x[box!]]).toEqual([`Box ${wait}`, wait]);

    await act(pages[0], (_, find) => draw(world, "Drawn", find("Scene")));
    const drawn = find(pages[0], "Drawn");
    deleteEntity(other.world, find(other, "Drawn"));
    await vi.advanceTimersByTimeAsync(wait);
    // The deletion may have arrived during the wait, and then there is nothing left to move. If it
    // hasn't, the move crosses it on the way and must not bring the layer back.
    if (isLive(world, drawn)) setComponent(world, drawn, Position, { x: wait });
    await settle();
    expect(pages.map((page) => find(page, "Drawn"))).toEqual([undefined, undefined]);
  }
});

test("letters and settings that two people change in the same moment are all there", async () => {
  const { pages, act, settle, find } = await twoPeople();
  const [{ world }, other] = pages;
  await act(pages[0], (there, find) => {
    const text = draw(there, "Text", find("Scene"));
    setComponent(there, text, there.components.Chars, "|");
    setComponent(there, text, there.components.Shader, { code: "glow", uniforms: { amount: 0, radius: 0 } });
    setComponent(there, text, there.components.Template, { family: "glow", params: { count: 0, plane: {} } });
  });
  const [text, twin] = pages.map((page) => find(page, "Text")) as [number, number];
  const { Chars, Shader, Template } = world.components;
  const write = (there: EditorWorld, eid: number, change: (words: string) => string) =>
    setComponent(there, eid, there.components.Chars, change(there.components.Chars[eid]!));
  const choose = (there: EditorWorld, eid: number, name: string, value: number) => {
    const uniforms = { ...there.components.Shader.uniforms[eid], [name]: value };
    setComponent(there, eid, there.components.Shader, { uniforms });
  };
  const set = (there: EditorWorld, eid: number, change: object) => {
    const { Template } = there.components;
    setComponent(there, eid, Template, { params: { ...Template.params[eid], ...change } });
  };
  let [left, right] = ["", ""];
  for (const [at, wait] of WAITS.entries()) {
    // One person writes the letter in front, the other behind the bar. After the first round the
    // text is "a|a", after the second "ba|ab". A text taken as a whole from one side would lose a
    // letter in the rounds where both write at once.
    const letter = String.fromCharCode(97 + at);
    write(other.world, twin, (words) => letter + words);
    choose(other.world, twin, "radius", at);
    set(other.world, twin, { plane: { size: at } });
    await vi.advanceTimersByTimeAsync(wait);
    write(world, text, (words) => words + letter);
    choose(world, text, "amount", at);
    set(world, text, { count: at });
    await settle();
    [left, right] = [letter + left, right + letter];
    const uniforms = { amount: at, radius: at };
    expect(pages.map((page) => page.world.components.Chars[find(page, "Text")])).toEqual(
      Array(2).fill(`${left}|${right}`),
    );
    expect([Shader.uniforms[text], other.world.components.Shader.uniforms[twin]]).toEqual([
      uniforms,
      uniforms,
    ]);
    const params = { count: at, plane: { size: at } };
    expect([Template.params[text], other.world.components.Template.params[twin]]).toEqual([params, params]);
  }
  // Each takes back their own letters, and those alone.
  for (let step = 0; step < 3; step++) world.history.undo();
  await settle();
  // The last round of this page was three changes, to the words, to `amount` and to `count`. Three
  // undos take them back, so only the last letter on the right is gone, and all that the other
  // person wrote in front stays.
  expect(other.world.components.Chars[twin]).toBe(`${left}|${right.slice(0, -1)}`);
  for (let step = 0; step < 3; step++) world.history.redo();
  await settle();
  expect([Chars[text], other.world.components.Chars[twin]]).toEqual(Array(2).fill(`${left}|${right}`));
});

test("an edit whose answer got lost with the connection counts once", async () => {
  const { pages, act, settle, find } = await twoPeople();
  const [first, second] = pages;
  await act(first, (there, find) => {
    const text = draw(there, "Text", find("Scene"));
    setComponent(there, text, there.components.Chars, "Fjord");
  });
  const textOf = (page: Page) => page.world.components.Chars[find(page, "Text")];
  const write = (page: Page, words: string) =>
    setComponent(page.world, find(page, "Text"), page.world.components.Chars, words);
  // The page no longer hears the room. "Fjords" gets its place there and reaches the other person,
  // while the page itself takes it for unconfirmed and sends it again after the next connection.
  const answers = vi.spyOn(first.engine, "receive").mockImplementation(() => {});
  write(first, "Fjords");
  await settle();
  first.disconnect();
  answers.mockRestore();
  write(second, "Fjords at dusk");
  await settle();
  first.connect();
  await settle();
  // If the edit counted twice, the added "s" would be there twice, or the older text would replace
  // the words that the other person has added since.
  expect(pages.map(textOf)).toEqual(["Fjords at dusk", "Fjords at dusk"]);
});

test("each takes back the picture that they replaced in a template, and that one alone", async () => {
  const { pages, act, settle, find } = await twoPeople();
  await act(pages[0], (there, find) => {
    const host = draw(there, "Template", find("Scene"));
    const params = takeEntriesApart({ images: ["a", "b", "c"] });
    setComponent(there, host, there.components.Template, { family: "carousel", params });
  });
  const storedIn = (page: Page) => page.world.components.Template.params[find(page, "Template")]!;
  const imagesOf = (page: Page) => putEntriesTogether(storedIn(page)).images as string[];
  const replace = (page: Page, at: number, image: string) =>
    page.world.history.transaction("Replace", () =>
      setComponent(page.world, find(page, "Template"), page.world.components.Template, {
        params: takeEntriesApart({ images: imagesOf(page).with(at, image) }, storedIn(page)),
      }),
    );
  const shown = async () => {
    await settle();
    const [first, second] = pages.map(imagesOf);
    expect(second).toEqual(first);
    return first!.join("");
  };
  // The first person changes place 0 and the second place 1, so "abc" becomes "ABc". Each undo
  // gives back one letter. A list stored as one value would bring back the other person's letter,
  // too.
  replace(pages[0], 0, "A");
  await settle();
  replace(pages[1], 1, "B");
  expect(await shown()).toBe("ABc");
  pages[0].world.history.undo();
  expect(await shown()).toBe("aBc");
  pages[0].world.history.redo();
  expect(await shown()).toBe("ABc");
  pages[1].world.history.undo();
  expect(await shown()).toBe("Abc");
});

type Shown = ReturnType<typeof settingsIn>;
interface TemplateEdit {
  /** What it changes: "b" of all that there is of b, "b.crop" of its crop alone. */
  at: string;
  /**
   * Works on whatever settings it is given and changes nothing outside. The test uses it to make
   * the edit in a page and also to work out what one edit alone would give.
   */
  make(shown: Shown): Shown;
  /**
   * Whether the change can still be seen after both edits have been put together. It looks at its
   * own part only, since the other person's edit may have changed the rest.
   */
  isThere(shown: Shown): boolean;
}

/** Something that a person does to the photos, pins or zooms of a template. */
function editTemplateAtRandom(random: Random, shown: Shown, mark: string): TemplateEdit {
  const slots = (from: Shown, change: (slots: readonly SlotState[]) => readonly SlotState[]) => ({
    ...from,
    ...withSlots(from, change(slotsOf(from))),
  });
  const image = random.oneOf(shown.images)!;
  // May be as large as the number of images, which puts a new one at the end. For a move it is
  // taken modulo that number: with four images, 4 becomes place 0.
  const place = random.below(shown.images.length + 1);
  // Lies between 1 and 1.999. `look` takes 1 off for its opacity and uses 0.5 where that leaves 0.
  const value = 1 + random.below(1000) / 1000;
  const set = (name: "crop" | "tint" | "look" | "hidden", given: object | boolean): TemplateEdit => ({
    at: `${image}.${name}`,
    make: (from) =>
      slots(from, (all) => all.map((one) => (one.image === image ? { ...one, [name]: given } : one))),
    isThere: (now) => isSameJson(slotsOf(now).find((one) => one.image === image)?.[name], given),
  });
  const listed = (name: "zooms" | "pins") => shown.params[name] as { [field: string]: unknown }[];
  const change = (name: "zooms" | "pins", edit: (list: readonly object[]) => object[]) => (from: Shown) => ({
    ...from,
    params: { ...from.params, [name]: edit(from.params[name] as object[]) },
  });
  const [zoom, pin] = [random.oneOf(listed("zooms")), random.oneOf(listed("pins"))];
  const has = (name: "zooms" | "pins", field: string, given: unknown) => (now: Shown) =>
    (now.params[name] as { [field: string]: unknown }[]).some((entry) => entry[field] === given);
  return random.oneOf<TemplateEdit>([
    set("crop", { aspect: "free", scale: value }),
    set("tint", { color: `#${String(random.below(1e6)).padStart(6, "0")}` }),
    set("look", { opacity: value - 1 || 0.5 }),
    set("hidden", !slotsOf(shown).find((one) => one.image === image)!.hidden),
    {
      at: image,
      make: (from) =>
        slots(from, (all) => all.map((one) => (one.image === image ? withImage(one, mark) : one))),
      isThere: ({ images }) => images.includes(mark) && !images.includes(image),
    },
    {
      at: image,
      make: (from) => slots(from, (all) => all.filter((one) => one.image !== image)),
      isThere: ({ images }) => !images.includes(image),
    },
    {
      at: mark,
      make: (from) => slots(from, (all) => all.toSpliced(place, 0, newSlot(mark))),
      isThere: ({ images }) => images.includes(mark),
    },
    {
      at: `${image}.place`,
      make: (from) =>
        slots(
          from,
          (all) => moveSlotEntries(all, [from.images.indexOf(image)], place % from.images.length) ?? all,
        ),
      // Only looks whether the image is still there. Its exact place can differ when the other
      // person adds or removes one. The comparison after the undo checks the order.
      isThere: ({ images }) => images.includes(image),
    },
    {
      at: `zoom ${zoom?.id}.depth`,
      make: change("zooms", (all) =>
        all.map((one) => ("id" in one && one.id === zoom?.id ? { ...one, depth: value } : one)),
      ),
      isThere: zoom ? has("zooms", "depth", value) : () => true,
    },
    {
      at: mark,
      make: change("zooms", (all) => [...all, { id: mark, depth: 2 }]),
      isThere: has("zooms", "id", mark),
    },
    {
      at: `pin ${pin?.t}`,
      make: change("pins", (all) =>
        all.map((one) => ("t" in one && one.t === pin?.t ? { ...one, c: value } : one)),
      ),
      isThere: pin ? has("pins", "c", value) : () => true,
    },
    {
      at: `pin ${pin?.t}`,
      make: change("pins", (all) => all.filter((one) => !("t" in one) || one.t !== pin?.t)),
      isThere: (now) => !has("pins", "t", pin?.t)(now),
    },
  ])!;
}

/**
 * Needs both ends, as in `20-40`. With a single number the loop below has no upper end to compare
 * with and runs no seed.
 */
const [firstPhotos, lastPhotos] = (process.env.PHOTO_SEEDS ?? "1-15").split("-").map(Number);
test.each(["live", "apart"])(
  "two people change photos, pins and zooms of one template %s, and each takes back their own alone",
  async (way) => {
    for (let seed = firstPhotos!; seed <= lastPhotos!; seed++) {
      const { pages, act, settle, find } = await twoPeople();
      const random = createRandom(seed);
      await act(pages[0], (there, find) => {
        const host = draw(there, "Template", find("Scene"));
        const images = ["a", "b", "c", "d"];
        const zooms = [1, 2].map((depth) => ({ id: `z${depth}`, depth }));
        const pins = [0, 0.3, 0.6, 1].map((t) => ({ c: 3, r: 3, t }));
        const params = takeEntriesApart({ images, zooms, pins });
        setComponent(there, host, there.components.Template, { family: "carousel", params });
      });
      const storedIn = (page: Page) => page.world.components.Template.params[find(page, "Template")]!;
      const change = (page: Page, { make }: TemplateEdit) =>
        page.world.history.transaction("Change", () => {
          const { params, images } = make(settingsIn(storedIn(page)));
          const next = takeEntriesApart({ ...params, images }, storedIn(page));
          setComponent(page.world, find(page, "Template"), page.world.components.Template, { params: next });
        });
      const shown = async () => {
        await settle();
        const [first, second] = pages.map((page) => settingsIn(storedIn(page)));
        expect(second, `seed ${seed}`).toEqual(first);
        return first!;
      };
      for (let turn = 0; turn < 6; turn++) {
        const before = await shown();
        // The mark is made of the turn and the person, such as `0x` and `0y`, so that a new image,
        // zoom or pin isn't mistaken for one from an earlier turn.
        const edits = pages.map((_, person) =>
          editTemplateAtRandom(random, before, `${turn}${"xy"[person]}`),
        );
        const [mine, theirs] = edits as [TemplateEdit, TemplateEdit];
        // `b` covers `b.crop`, while `b.crop` and `b.tint` have nothing to do with each other.
        // Turns in which both people touch the same thing are left out: only one of the two
        // changes could hold there, and the checks below ask for both.
        const isOne = (a: string, b: string) => a === b || b.startsWith(`${a}.`);
        if (isOne(mine.at, theirs.at) || isOne(theirs.at, mine.at)) continue;
        // Of two neighbours that change places each can be the one that was moved.
        const wanted = edits.map(({ make }) => make(before));
        // Where an edit leaves the settings as they were, the undo below would have nothing of
        // this turn to take back. Two edits with the same outcome can't be told apart afterwards.
        if (isSameJson(wanted[0], wanted[1]) || wanted.some((one) => isSameJson(one, before))) continue;
        if (way === "apart") pages[0].disconnect();
        for (const [person, page] of pages.entries()) change(page, edits[person]!);
        if (way === "apart") {
          await settle();
          pages[0].connect();
        }
        const after = await shown();
        const told = `seed ${seed}, turn ${turn}: ${mine.at}, ${theirs.at}`;
        expect(
          edits.map((one) => one.isThere(after)),
          told,
        ).toEqual([true, true]);
        // Only the first person undoes. What is left has to equal what the second person's edit
        // alone makes of the settings before the turn, and the next turn begins with that.
        pages[0].world.history.undo();
        expect(await shown(), told).toEqual(theirs.make(before));
      }
    }
  },
);

test("whoever wrote the same words a moment earlier hears once that the later ones hold", async () => {
  const { pages, act, settle, find } = await twoPeople();
  await act(pages[0], (there, find) => {
    const text = draw(there, "Title", find("Scene"));
    setComponent(there, text, there.components.Chars, "Opening on Monday");
  });
  const write = (page: Page, words: string) =>
    setComponent(page.world, find(page, "Title"), page.world.components.Chars, words);
  const told = () => pages.map(({ overruled }) => overruled);
  // Both hear nothing where both keep their words, or where one has seen the other's.
  write(pages[0], "Grand opening on Monday");
  write(pages[1], "Opening on Monday!");
  await settle();
  write(pages[0], "Grand opening on Friday!");
  await settle();
  write(pages[1], "Grand opening on Sunday!");
  await settle();
  expect(told()).toEqual([[], []]);
  write(pages[0], "Grand opening on 1 May!");
  // The second person writes without having seen "1 May". Both replace the same word, so only one
  // of the two can stay. The later one holds, and the person whose words are gone is the only one
  // to hear of it.
  await vi.advanceTimersByTimeAsync(80);
  write(pages[1], "Grand opening on 24 June!");
  await settle();
  const texts = pages.map((page) => page.world.components.Chars[find(page, "Title")]);
  expect(texts).toEqual(Array(2).fill("Grand opening on 24 June!"));
  expect(told()).toEqual([["Title"], []]);
});

/** All but the first once failed. `WORD_SEEDS=100-200` tries others. */
const [firstWords, lastWords] = (process.env.WORD_SEEDS ?? "").split("-").map(Number);
/**
 * As above, both ends are needed: otherwise the fixed seeds run. Each seed runs once for each of
 * the three ways, as a test of its own.
 */
const WORD_SEEDS = lastWords
  ? Array.from({ length: lastWords - firstWords! + 1 }, (_, i) => firstWords! + i)
  : [
      1, 19, 27, 34, 45, 68, 104, 129, 148, 452, 1012, 2336, 3479, 6303, 6659, 8021, 10933, 11069, 12219,
      12474,
    ];
const WORD_WAYS = [
  { does: "write", chars: ".", reloads: 0, deletes: 0 },
  { does: "write, and load the page anew,", chars: ".", reloads: 0.04, deletes: 0 },
  // Where two replaced the same words, only those of one stay: there are many others.
  {
    does: "write and delete",
    chars: String.fromCharCode(...Array.from({ length: 90 }, (_, at) => 0x5e00 + at)),
    reloads: 0,
    deletes: 0.2,
  },
];
test.each(WORD_WAYS.flatMap((way) => WORD_SEEDS.map((seed) => [way.does, seed, way] as const)))(
  "every letter that several people %s in one text is there once (seed %i)",
  async (_does, seed, { chars, reloads, deletes }) => {
    const random = createRandom(seed);
    const letters = createRandom(seed);
    ids.next = () => Array.from({ length: 21 }, () => letters.below(10)).join("");
    const room = createRoom(random);
    const open = async () => createPage(room, await createDisk([...START, { ...TEXT, Chars: chars }]));
    const pages = [await open(), await open(), await open()];
    for (const page of pages) {
      page.connect();
      await vi.advanceTimersByTimeAsync(500);
    }
    const written = new Set(chars);
    for (let at = 0; at < 60; at++) {
      let page = random.oneOf(pages)!;
      if (reloads > 0 && random.next() < reloads) {
        const { isConnected } = page;
        page = pages[pages.indexOf(page)] = await page.reload();
        if (isConnected) page.connect();
        await vi.advanceTimersByTimeAsync(100);
      }
      const { world } = page;
      if (random.next() < 0.05 && page.isConnected) page.disconnect();
      else if (!page.isConnected && random.next() < 0.3) page.connect();
      const text = liveEntities(world).find((eid) => world.durableIds.get(eid) === TEXT.velkEntityId)!;
      const words = world.components.Chars[text]!;
      const place = random.below(words.length + 1);
      // A place behind the last letter has nothing to delete, so there a letter is written in any
      // case.
      const isDeleted = deletes > 0 && place < words.length && random.next() < deletes;
      // The step decides the letter, so 60 steps make 60 different ones from 0x4e00 on. They can't
      // be mistaken for the 90 letters from 0x5e00 with which the way that deletes begins.
      const letter = isDeleted ? "" : String.fromCharCode(0x4e00 + at);
      if (isDeleted) written.delete(words[place]!);
      else written.add(letter);
      const rest = words.slice(isDeleted ? place + 1 : place);
      setComponent(world, text, world.components.Chars, words.slice(0, place) + letter + rest);
      await vi.advanceTimersByTimeAsync(random.below(80));
    }
    for (const page of pages) if (!page.isConnected) page.connect();
    await vi.advanceTimersByTimeAsync(20_000);
    const found = pages.map(
      ({ world }) => liveEntities(world).flatMap((eid) => world.components.Chars[eid] ?? [])[0]!,
    );
    expect(new Set(found).size).toBe(1);
    // The order of the letters is free, as long as all pages have the same one, which is checked
    // right before. Sorted lists show a letter that is there twice as well as one that got lost or
    // came back after its deletion.
    expect([...found[0]!].sort()).toEqual([...written].sort());
    for (const { engine } of pages) engine.stop();
  },
);

test("words stay deleted that somebody still has whose page loads anew just as others write in that text", async () => {
  const { pages, act, settle, find } = await twoPeople();
  const [first, second] = pages;
  const textOf = (page: Page) => page.world.components.Chars[find(page, "Box")];
  const write = (world: EditorWorld, box: number, text: string) =>
    setComponent(world, box, world.components.Chars, text);
  await act(first, (world, find) => write(world, find("Box"), "A long way"));
  write(first.world, find(first, "Box"), "A long way home");
  while (textOf(second) !== "A long way home") await vi.advanceTimersByTimeAsync(1);
  const again = await second.reload();
  await act(first, (world, find) => write(world, find("Box"), "A way home"));
  // The page still shows "long ", which the first person has deleted by now. Only the "!" is this
  // person's work. Comparing whole texts would bring the deleted word back.
  write(again.world, find(again, "Box"), "A long way home!");
  again.connect();
  await settle();
  expect([textOf(first), textOf(again)]).toEqual(["A way home!", "A way home!"]);
});

test("keyframes that two people set in the same moment are all on one track", async () => {
  const { pages, settle, find } = await twoPeople();
  const key = ({ world }: Page, layer: number, frame: number) => {
    world.components.Computed.localTime[layer] = frame;
    toggleChannelKeyframe(world, layer, "opacity");
  };
  const tracksOf = ({ world }: Page, layer: number) =>
    (world.components.Cache.keyframeTracks[layer] ?? []).map((track) =>
      keyframesOf(world, track).map((eid) => world.components.Keyframe.time[eid]),
    );
  const valuesAt = ({ world }: Page, layer: number, frame: number) =>
    (world.components.Cache.keyframeTracks[layer] ?? []).flatMap((track) =>
      keyframesOf(world, track).flatMap((eid) =>
        world.components.Keyframe.time[eid] === frame ? world.components.Keyframe.value[eid]! : [],
      ),
    );
  for (const wait of WAITS) {
    const name = `Keyed ${wait}`;
    const first = draw(pages[0].world, name, find(pages[0], "Scene"));
    await settle();
    const second = find(pages[1], name);
    key(pages[0], first, 0);
    await vi.advanceTimersByTimeAsync(wait);
    key(pages[1], second, 30);
    await settle();
    expect([tracksOf(pages[0], first), tracksOf(pages[1], second)]).toEqual([[[0, 30]], [[0, 30]]]);
    // Both set it at one moment of the film.
    for (const [at, layer] of [first, second].entries()) {
      // Both pages set the opacity at frame 60, the first one to 0.3 and the second to 0.9. Which
      // value holds is left open. There may be only one keyframe at that frame, and both pages
      // have to show the same.
      const { world } = pages[at]!;
      world.components.Computed.localTime[layer] = 60;
      setComponent(world, layer, world.components.Appearance, { opacity: 0.3 + at * 0.6 });
      await vi.advanceTimersByTimeAsync(wait);
    }
    await settle();
    const [here, there] = [valuesAt(pages[0], first, 60), valuesAt(pages[1], second, 60)];
    expect([here.length, there]).toEqual([1, here]);
  }
});

test("a film fades out at its end, also while others don't know how long it is", async () => {
  const { pages, act, settle, find } = await twoPeople();
  const film = { id: "film", type: "VIDEO", duration: 20 } as AssetRecord;
  // Before this, only the first page knew how long the film is. In the second one
  // `updateEndAnchors` ran without that and must not have moved the keyframe, as the change would
  // have gone to everybody. Once the length is known there, 590 still has to hold, 10 before the
  // end.
  pages[0].world.assets.set("film", film);
  await act(pages[0], (world, find) => {
    const { AssetId, EndAnchor, Keyframe, Paint } = world.components;
    const layer = draw(world, "Film", find("Scene"));
    const [fill, end] = [createEntity(world), createEntity(world)];
    setComponent(world, fill, Paint, PaintKind.VIDEO);
    setComponent(world, fill, AssetId, "film");
    setComponent(world, end, Keyframe, { time: 590, value: 0, easing: "" });
    setComponent(world, end, EndAnchor, 10);
    setComponent(world, end, world.components.Name, "End");
    for (const part of [fill, end]) appendChild(world, part, layer);
  });
  const fadesAt = async () => {
    // Runs the anchors often and lets the edits arrive in between. If each page corrected what the
    // other one has just set, the value would not come to rest and the two results would differ or
    // be wrong.
    for (let round = 0; round < 5; round++) {
      for (const { world } of pages) for (let tick = 0; tick < 20; tick++) updateEndAnchors(world);
      await settle();
    }
    return pages.map((page) => page.world.components.Keyframe.time[find(page, "End")]);
  };
  expect(await fadesAt()).toEqual([590, 590]);
  pages[1].world.assets.set("film", film);
  refreshAssetTiming(pages[1].world, "film");
  expect(await fadesAt()).toEqual([590, 590]);
  await act(pages[1], (world, find) => setClipEnd(world, find("Film"), 300));
  expect(await fadesAt()).toEqual([290, 290]);
});

test("a group fades out at its end after two people moved what is in it at once", async () => {
  const { pages, act, settle, find } = await twoPeople();
  await act(pages[0], (world, find) => {
    const { EndAnchor, Keyframe, Name, Trim } = world.components;
    for (const name of ["First", "Second"])
      setComponent(world, draw(world, name, find("Group")), Trim, { start: 0, end: 300 });
    const end = createEntity(world);
    setComponent(world, end, Keyframe, { time: 290, value: 0, easing: "" });
    setComponent(world, end, EndAnchor, 10);
    setComponent(world, end, Name, "End");
    appendChild(world, end, find("Group"));
  });
  // Plays the part of the display: `work` makes the change of a frame, then the anchors of both
  // pages follow, and 16 ms go by. Edits of the other person thus arrive in the middle of a drag.
  const frames = async (count: number, work = (_frame: number) => {}) => {
    for (let frame = 0; frame < count; frame++) {
      work(frame);
      for (const { world } of pages) updateEndAnchors(world);
      await vi.advanceTimersByTimeAsync(16);
    }
  };
  await frames(30);
  const move = ({ world }: Page, clip: number, delay: number) =>
    setComponent(world, clip, world.components.Delay, delay);
  // In the first round the last frame is number 40, so the clips end their way at 180 and 220, in
  // the later rounds further on. Both pages move the end of the group at once. After a rest the
  // keyframe has to stand 10 before it, however often both have moved it.
  for (let round = 1; round <= 4; round++) {
    await frames(40 + round, (frame) => {
      move(pages[0], find(pages[0], "First"), round * 100 + 2 * frame);
      move(pages[1], find(pages[1], "Second"), round * 100 + 3 * frame);
    });
    await frames(60);
    await settle();
    const fades = pages.map((page) => {
      const { Computed, Keyframe } = page.world.components;
      return Computed.end[find(page, "Group")]! - Keyframe.time[find(page, "End")]!;
    });
    expect(fades).toEqual([10, 10]);
  }
});

test("clips that two people put into a sequence in the same moment play one after another", async () => {
  const { pages, act, settle, find } = await twoPeople();
  const put = (page: Page, name: string, sequence: number) => {
    const { world } = page;
    const { Computed, Delay, Trim } = world.components;
    // The clip goes to the end of the sequence as this page sees it. As long as neither has seen
    // the other's clip, both choose 0 and the two lie on top of each other.
    const end = Math.max(0, Computed.end[sequence] ?? 0);
    const clip = draw(world, name, sequence);
    setComponent(world, clip, Trim, { start: 0, end: 20 });
    setComponent(world, clip, Delay, end);
  };
  const timesOf = (page: Page, sequence: string) => {
    const { Computed, Name } = page.world.components;
    const clips = liveEntities(page.world).filter(
      (eid) => parentOf(page.world, eid) === find(page, sequence),
    );
    return clips
      .map((eid) => [Computed.start[eid]!, Computed.end[eid]!, Name[eid]!] as const)
      .sort(([a], [b]) => a - b);
  };
  for (const wait of WAITS) {
    const name = `Sequence ${wait}`;
    await act(pages[0], (world, find) => {
      const sequence = draw(world, name, find("Scene"));
      for (const kind of ["Group", "Sequential"] as const)
        attachComponent(world, sequence, world.components[kind]);
    });
    put(pages[0], "One", find(pages[0], name));
    await vi.advanceTimersByTimeAsync(wait);
    put(pages[1], "Two", find(pages[1], name));
    await settle();
    const [first, second] = pages.map((page) => timesOf(page, name));
    expect(second).toEqual(first);
    const [one, two] = first!;
    // Each clip is 20 long, so one has to play right after the other. Which one is first is left
    // open, but the comparison above makes sure that it is the same for both.
    expect(two![0]).toBe(one![1]);
  }
});

test("a clip that somebody adds to a group of a sequence while it is dissolved plays before or after the others", async () => {
  const { pages, act, settle, find } = await twoPeople();
  const [first, second] = pages;
  const addClip = (world: EditorWorld, name: string, parent: number, start: number) => {
    const clip = draw(world, name, parent);
    setComponent(world, clip, world.components.Trim, { start: 0, end: 30 });
    setComponent(world, clip, world.components.Delay, start);
  };
  await act(first, (world, find) => {
    const { Group, Sequential, Name } = world.components;
    const [film, pair] = ["Film", "Pair"].map((name) => {
      const group = createEntity(world);
      attachComponent(world, group, Group);
      setComponent(world, group, Name, name);
      return group;
    }) as [number, number];
    appendChild(world, film, find("Scene"));
    attachComponent(world, film, Sequential);
    appendChild(world, pair, film);
    addClip(world, "One", pair, 0);
  });
  // Nothing settles between this and the ungrouping, so the clip goes into a group that the other
  // person is just dissolving. Both clips begin at 0 in it and last 30. In the film, which they
  // move up into, they have to begin at 0 and at 30.
  addClip(second.world, "Two", find(second, "Pair"), 0);
  first.world.history.transaction("Ungroup", () =>
    ungroupEntities(first.world, [find(first, "Pair")], "Ungroup"),
  );
  await settle();
  for (const page of pages) {
    const { start } = page.world.components.Computed;
    const starts = ["One", "Two"].map((name) => start[find(page, name)]!);
    expect(starts.sort((a, b) => a - b)).toEqual([0, 30]);
  }
});

test("whoever comes back with an older change takes the newer one over, and both hear whose holds", async () => {
  const { pages, act, settle, place, find } = await twoPeople();
  const [first, second] = pages;
  const move = (x: number) => (world: EditorWorld, find: (name: string) => number) =>
    setComponent(world, find("Box"), world.components.Position, { x });
  second.disconnect();
  await act(second, move(50));
  await act(first, move(90));
  second.connect();
  await settle();
  expect(place("Box")).toEqual({ x: 90, y: 5 });
  // Empties the lists with each call, so that an expectation only sees what was told since the one
  // before.
  const told = () => pages.map(({ overruled }) => overruled.splice(0));
  expect(told()).toEqual([[], ["Box"]]);
  second.disconnect();
  await act(first, move(10));
  await act(second, move(70));
  // This time the move of the person who comes back is the later one, so 70 holds over the 10 that
  // the first person saw. Both hear of it, while in the first round only the one who came back had
  // lost something.
  second.connect();
  await settle();
  expect(place("Box")).toEqual({ x: 70, y: 5 });
  expect(told()).toEqual([["Box"], ["Box"]]);
  // Nothing is lost where both change something else.
  await act(first, (world, find) => {
    const text = draw(world, "Title", find("Scene"));
    setComponent(world, text, world.components.Chars, "Fjord");
  });
  const write = (words: string) => (world: EditorWorld, find: (name: string) => number) =>
    setComponent(world, find("Title"), world.components.Chars, words);
  second.disconnect();
  await act(first, write("The Fjord"));
  await act(second, write("Fjord at dusk"));
  await act(second, (world, find) => setComponent(world, find("Box"), world.components.Name, "Boat"));
  await act(first, move(20));
  second.connect();
  await settle();
  expect(place("Boat")).toEqual({ x: 20, y: 5 });
  // Both texts come from "Fjord". One person wrote before it and the other behind it, so there is
  // nothing to choose between them, and nobody is told.
  expect(first.world.components.Chars[find(first, "Title")]).toBe("The Fjord at dusk");
  expect(told()).toEqual([[], []]);
});

test("a redo brings back all steps, also where somebody else has gone on with one of them", async () => {
  const { pages, act, settle, place } = await twoPeople();
  const [first, second] = pages;
  const names = ["One", "Two", "Three", "Four"];
  for (const name of names) await act(first, (world, find) => draw(world, name, find("Scene")));
  await act(second, (world, find) => setComponent(world, find("Two"), world.components.Position, { x: 7 }));
  // Four undos for four steps. The one for `Two` can't delete the layer, because the other person
  // has moved it. It still has to count as a step: otherwise the redos and the undos after them
  // would be off by one.
  for (const _ of names) first.world.history.undo();
  await settle();
  expect(names.map(place)).toEqual([null, { x: 7, y: 1 }, null, null]);
  for (const _ of names) first.world.history.redo();
  await settle();
  const at = { x: 1, y: 1 };
  expect(names.map(place)).toEqual([at, { x: 7, y: 1 }, at, at]);
  for (const _ of names) first.world.history.undo();
  await settle();
  expect(names.map(place)).toEqual([null, { x: 7, y: 1 }, null, null]);
});

test.each([0, 1])(
  "two drags of one layer at once are undone to where it stood before both (%i first)",
  async (first) => {
    const { pages, settle, place, find } = await twoPeople();
    const eids = pages.map((page) => find(page, "Box"));
    const start = place("Box");
    const drag = (at: number, position: object) => {
      const { world } = pages[at]!;
      setComponent(world, eids[at]!, world.components.Position, position);
    };
    const pause = () => vi.advanceTimersByTimeAsync(120);
    // Both transactions are open at the same time, and each drag writes x and y as its own person
    // sees them. The box jumps between the two, and each person's step covers places that the
    // other one has set.
    pages[0].world.history.startTransaction("Move");
    drag(0, { x: 5, y: 8 });
    await pause();
    pages[1].world.history.startTransaction("Move");
    for (let step = 1; step <= 5; step++) {
      drag(0, { x: 5, y: 8 + 10 * step });
      await pause();
      drag(1, { x: 5 + 30 * step, y: 5 });
      await pause();
    }
    for (const at of [first, 1 - first]) {
      pages[at]!.world.history.commitTransaction();
      await settle();
    }
    for (const { world } of pages) {
      world.history.undo();
      await settle();
    }
    // The second person may have begun their drag when the box already stood at y 8. Their undo
    // must not lead back there, since the first person's drag is taken back as well, whichever of
    // the two was finished first.
    expect(place("Box")).toEqual(start);
  },
);

test("a scene that somebody deletes while a text is written in it stays with that", async () => {
  const { pages, act, settle, place, find } = await twoPeople();
  const [first, second] = pages;
  const { world } = first;
  await act(second, (there, find) => {
    setComponent(there, find("Scene"), there.components.Position, { x: 300, y: 200 });
    const text = draw(there, "Text", find("Scene"));
    setComponent(there, text, there.components.Chars, "Fjord");
  });
  const text = find(first, "Text");
  attachComponent(world, text, world.components.Selected);
  // Selected, with the text tool and an open transaction: that is how a page looks in which
  // somebody is writing. The text has to outlive the deletion of its scene and go on taking
  // letters.
  world.selection.tool = EditorTool.TEXT_EDIT;
  world.history.startTransaction("Edit text");
  setComponent(world, text, world.components.Chars, "Fjords");
  await settle();
  await act(second, (there, find) => deleteEntity(there, find("Scene")));
  expect(place("Text")).toEqual({ x: 1, y: 1 });
  setComponent(world, text, world.components.Chars, "Fjords!");
  // The scene is already back for the sake of the text. The undo of its deletion must not make a
  // second one, or put the older words over "Fjords!".
  second.world.history.undo();
  await settle();
  expect(place("Text")).toEqual({ x: 1, y: 1 });
  for (const page of pages) {
    expect(parentOf(page.world, find(page, "Text"))).toBe(find(page, "Scene"));
    expect(page.world.components.Chars[find(page, "Text")]).toBe("Fjords!");
  }
  world.history.commitTransaction();
});

test.each([
  "before the deletion",
  "after the deletion",
  "before one that breaks off",
  "by somebody whose page loads anew, before one that breaks off",
])("a layer that outlives its turned group looks as it did in it (put there %s)", async (when) => {
  const { pages, act, settle, find } = await twoPeople();
  const first = pages[0];
  let second = pages[1];
  await act(first, (world, find) => {
    setComponent(world, find("Group"), world.components.Rotation, 90);
    attachComponent(world, find("Group"), world.components.Muted);
  });
  const look = ({ world }: Page) => {
    const eid = find({ world } as Page, "Drawn");
    const { Position, Rotation, Muted, Name } = world.components;
    return {
      ...{ x: Position.x[eid], y: Position.y[eid], angle: Rotation[eid] },
      ...{ isMuted: hasComponent(world, eid, Muted), parent: Name[parentOf(world, eid)!] },
    };
  };
  const looks = async () => {
    await settle();
    expect(look(second)).toEqual(look(first));
    return look(first);
  };
  const drawInside = (page: Page) => {
    const { world } = page;
    const drawn = draw(world, "Drawn", find(page, "Group"));
    setComponent(world, drawn, world.components.Size, { width: 10, height: 10 });
  };
  // As when the group is dissolved.
  drawInside(first);
  ungroupEntities(first.world, [find(first, "Group")], "Ungroup");
  const dissolved = await looks();
  expect(dissolved).toMatchObject({ angle: 90, isMuted: true, parent: "Scene" });
  // The layer was drawn outside a transaction, so it took several steps. Undoing until it is gone
  // leaves the group turned and muted, as each case needs it, and `dissolved` keeps the look to
  // compare with.
  while (find(first, "Drawn") !== undefined) first.world.history.undo();
  await settle();
  const remove = () => deleteEntity(first.world, find(first, "Group"));
  if (when.endsWith("breaks off")) {
    // Nothing comes from the room any more, which still gets the deletion.
    const { receive } = first.engine;
    first.engine.receive = () => {};
    drawInside(second);
    await settle();
    // The first person hasn't seen the layer when they delete the group, as nothing comes down to
    // them any more. The room gets a deletion that knows nothing of what lies in the group by
    // then.
    remove();
    await settle();
    first.disconnect();
    first.engine.receive = receive;
    if (when.startsWith("by")) {
      second = pages[1] = await second.reload();
      second.connect();
    }
    await settle();
    // Whoever deleted the group tells it when they are back.
    if (when.startsWith("before")) expect(look(second)).toEqual(dissolved);
    first.connect();
    expect(await looks()).toEqual(dissolved);
    return;
  }
  if (when.startsWith("after")) remove();
  drawInside(second);
  if (when.startsWith("before")) remove();
  expect(await looks()).toEqual(dissolved);
  // With the group back, the layer returns into it at its own 1, 1. The angle and the muting came
  // from the group, so it must not keep them, or they would count twice.
  first.world.history.undo();
  expect(await looks()).toEqual({ x: 1, y: 1, angle: undefined, isMuted: false, parent: "Group" });
});

test("a layer that somebody else deletes while it is being dragged is gone, and the drag does no harm", async () => {
  const { pages, act, settle, place } = await twoPeople();
  const [first, second] = pages;
  const { world } = first;
  const box = liveEntities(world).find((eid) => world.components.Name[eid] === "Box")!;
  world.history.startTransaction("Move");
  setComponent(world, box, world.components.Position, { x: 50 });
  await act(second, (there, find) => deleteEntity(there, find("Box")));
  setComponent(world, box, world.components.Position, { x: 60 });
  world.history.commitTransaction();
  await settle();
  expect(place("Box")).toBeNull();
  // The drag stands in the history as a step, but its layer was deleted by somebody else. Neither
  // undo nor redo of a move may bring it back. Only the undo of the person who deleted it does,
  // further down.
  world.history.undo();
  world.history.redo();
  await settle();
  expect(place("Box")).toBeNull();
  second.world.history.undo();
  await settle();
  expect(place("Box")).not.toBeNull();
});

test("a text that somebody writes in stays with all that belongs to it when it is deleted elsewhere", async () => {
  const { pages, act, settle, place, find } = await twoPeople();
  const [first, second] = pages;
  const { world } = first;
  const { Chars, Selected } = world.components;
  await act(second, (there, find) => {
    const text = draw(there, "Text", find("Group"));
    setComponent(there, text, there.components.Chars, "Fjord");
    const fill = createEntity(there);
    setComponent(there, fill, there.components.Paint, 0);
    appendChild(there, fill, text);
  });
  const text = find(first, "Text");
  attachComponent(world, text, Selected);
  world.selection.tool = EditorTool.TEXT_EDIT;
  world.history.startTransaction("Edit text");
  setComponent(world, text, Chars, "Fjord li");
  await settle();
  await act(second, (there, find) => deleteEntity(there, find("Group")));
  expect(isLive(world, text)).toBe(true);
  setComponent(world, text, Chars, "Fjord lights");
  world.history.commitTransaction();
  world.selection.tool = EditorTool.MOVE;
  await settle();
  // It stands where it stood in its group.
  expect([place("Group"), place("Text")]).toEqual([null, { x: 101, y: 1 }]);
  for (const page of pages) {
    const there = find(page, "Text");
    expect(page.world.components.Chars[there]).toBe("Fjord lights");
    expect(page.world.components.Cache.fills[there]).toHaveLength(1);
  }
  // Brings the group back with what went with it. The text never went, so it must not come a
  // second time out of what the deletion remembers: one entity with `Chars` on each page.
  second.world.history.undo();
  await settle();
  expect(
    pages.map(
      ({ world }) =>
        liveEntities(world).filter((eid) => hasComponent(world, eid, world.components.Chars)).length,
    ),
  ).toEqual([1, 1]);
  await act(second, (there, find) => deleteEntity(there, find("Text")));
  expect(place("Text")).toBeNull();
});

test("a layer that nobody could draw is left out, and keeps no other one away", async () => {
  const { pages, settle, room, place } = await twoPeople();
  const warnings = vi.spyOn(console, "warn").mockImplementation(() => {});
  const sent = vi.spyOn(room, "edit");
  const [bad, good] = ["b", "g"].map((letter) => letter.repeat(21));
  const ops: LiveEditOp[] = [
    { k: "put", e: bad!, p: null, n: 1, s: { Geometry: 3, VectorPath: { paths: 5 } } },
    { k: "put", e: good!, p: null, n: 1, s: { Geometry: 0, Name: "Good", Position: { x: 3, y: 4 } } },
  ];
  // Goes straight to the engines with a number far above the room's, so the room knows nothing of
  // it. The first layer has a path that can't be one, and the second has to appear although it
  // comes in the same edit.
  for (const { engine } of pages) engine.receive("zzzzzz-1", ops, 1e6);
  await settle();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(place("Good")).toEqual({ x: 3, y: 4 });
  expect(sent).not.toHaveBeenCalled();
  // One warning for each page. After another ten seconds there are still just two, so the pages
  // don't try the layer over and over, and they haven't sent anything about it either.
  expect(warnings).toHaveBeenCalledTimes(2);
  warnings.mockRestore();
});

test.each([
  [0, 78],
  [65, 13],
])(
  "a layer outlives a reload that was undone and redone right before that (after %i and %i ms)",
  async (undone, redone) => {
    // In both cases the page loads anew 78 ms after the undo. What differs is when the redo comes:
    // at once, or 65 ms later, when the undo may be on its way already and the redo hardly has
    // time to follow it.
    const { pages, act, settle, find } = await twoPeople();
    const [first, second] = pages;
    await act(first, (world, find) => draw(world, "New", find("Scene")));
    first.world.history.undo();
    await vi.advanceTimersByTimeAsync(undone);
    first.world.history.redo();
    await vi.advanceTimersByTimeAsync(redone);
    const again = await first.reload();
    await settle();
    again.connect();
    await settle();
    for (const page of [again, second]) expect(find(page, "New")).toBeDefined();
  },
);

test("a layer stays deleted that came back to a room by one of two who had it, whoever of them comes later", async () => {
  const { pages, act, settle, room } = await twoPeople();
  const [first, second] = pages;
  const third = await createPage(room, await createDisk(START));
  third.connect();
  await settle();
  await act(first, (world, find) => deleteEntity(world, find("Box")));
  third.disconnect();
  first.world.history.undo();
  await settle();
  for (const page of pages) page.disconnect();
  for (const page of [third, second]) {
    page.connect();
    await settle();
  }
  expect(namesIn(third)).toEqual(["Box", "Group", "Inside", "Scene"]);
  await act(second, (world, find) => deleteEntity(world, find("Box")));
  // The first person still has the box and once brought it back themselves. They have done nothing
  // with it since, so their copy is no reason to make it again after the second person has deleted
  // it.
  first.connect();
  await settle();
  for (const page of [first, second, third]) expect(namesIn(page)).toEqual(["Group", "Inside", "Scene"]);
});

test("the later of two moves holds that people bring who were away, whoever comes back first", async () => {
  // Both orders are tried. The room must not go by who arrives first or last, but by when each one
  // made their move.
  for (const first of [0, 1]) {
    const { pages, act, settle, room, find } = await twoPeople();
    const third = await createPage(room, await createDisk(START));
    third.connect();
    await settle();
    for (const page of pages) page.disconnect();
    const move = (page: Page, x: number) =>
      act(page, (world, find) => setComponent(world, find("Box"), world.components.Position, { x }));
    await move(pages[0], 50);
    await move(pages[1], 70);
    // Something else that they did later makes no older move a newer one.
    await act(pages[0], (world, find) => setComponent(world, find("Group"), world.components.Name, "Pair"));
    // The first person's page loads anew before it comes back, so the age of each of its changes
    // has to be on the disk. Taking the time of the reload, or that of the later renaming, would
    // make the older move the newer one.
    const again = [await pages[0].reload(), pages[1]];
    for (const page of [again[first]!, again[1 - first]!]) {
      page.connect();
      await settle();
    }
    for (const page of [third, ...again])
      expect([first, page.world.components.Position.x[find(page, "Box")]]).toEqual([first, 70]);
  }
});

/** Two people at a project with two boxes, a group and a film of two clips. */
async function atOneProject() {
  const known = await twoPeople();
  const { pages, act, settle, find } = known;
  const [ada, ben] = pages;
  // `One` stands at 300 and `Two` at 400. In the film `Clip` plays from 0 to 50 and `Last` from 50
  // to 100. The scenarios count with these numbers and with `Inside` at 101.
  await act(ada, (world, find) => {
    const c = world.components;
    for (const [at, name] of ["One", "Two"].entries())
      setComponent(world, draw(world, name, find("Scene")), c.Position, { x: 300 + at * 100, y: 0 });
    const film = createEntity(world);
    for (const kind of [c.Group, c.Sequential]) attachComponent(world, film, kind);
    setComponent(world, film, c.Name, "Film");
    appendChild(world, film, find("Scene"));
    for (const [at, name] of ["Clip", "Last"].entries()) {
      const clip = draw(world, name, film);
      setComponent(world, clip, c.Trim, { start: 0, end: 50 });
      setComponent(world, clip, c.Delay, at * 50);
    }
  });
  // Adds up x from the layer up to its scene, without the scene's own place. `Inside` gives 1 +
  // 100 = 101. Turns and sizes don't enter into it, so it only fits groups that aren't turned.
  const placeOf = ({ world }: Page, eid: number) => {
    const { Position, Scene } = world.components;
    let x = 0;
    for (
      let at: number | null = eid;
      at !== null && !hasComponent(world, at, Scene);
      at = parentOf(world, at)
    )
      x += Position.x[at] ?? 0;
    return x;
  };
  /** The same for both. */
  const both = <T>(read: (page: Page) => T): T => {
    // Reads the same on both pages and fails where they differ. The scenarios read the project
    // through this, so each look at it is also a check that the two are equal.
    const [here, there] = pages.map(read);
    expect(there).toEqual(here);
    return here!;
  };
  const parentName = (page: Page, name: string) =>
    page.world.components.Name[parentOf(page.world, find(page, name)) ?? -1] ?? null;
  return {
    ...known,
    ada,
    ben,
    both,
    /** Where one sees a layer from its scene. */
    seen: (...names: string[]) => both((page) => names.map((name) => placeOf(page, find(page, name)))),
    parents: (...names: string[]) => both((page) => names.map((name) => parentName(page, name))),
    turn: async (page: Page, way: "undo" | "redo") => {
      page.world.history[way]();
      await settle();
    },
    move: (page: Page, name: string, x: number) =>
      page.world.history.transaction("Move", () =>
        setComponent(page.world, find(page, name), page.world.components.Position, { x }),
      ),
    group: (page: Page, ...names: string[]) =>
      page.world.history.transaction("Group", () => {
        selectEntitiesOnly(
          page.world,
          names.map((name) => find(page, name)),
        );
        setComponent(page.world, groupSelection(page.world)!, page.world.components.Name, "Pair");
      }),
    cut: (page: Page, name: string, frame: number) => {
      const { world } = page;
      // The scene's own time says where the cut goes, so it has to be set for the scene that is
      // open, and the clip has to be the only one selected.
      world.selection.scene = find(page, "Scene");
      world.components.Computed.localTime[world.selection.scene] = frame;
      selectEntitiesOnly(world, [find(page, name)]);
      splitAtPlayhead(world);
    },
    /** One loses the connection, and both go on. */
    away: async (page: Page, works: readonly (() => void)[]) => {
      // Only `page` loses the connection. What the other person does in `works` reaches the room
      // at once, while its own work waits for the end. The pause after each makes a later one in
      // the list also the newer one.
      page.disconnect();
      for (const work of works) {
        work();
        await settle();
      }
      page.connect();
      await settle();
    },
    /** When the clips of the film play, and which part of them. */
    clips: () =>
      both((page) => {
        // Three numbers for each clip: when it starts, and from where to where its own material is
        // shown. The untouched film reads [0, 0, 50], [50, 0, 50].
        const { Computed, Trim } = page.world.components;
        return liveEntities(page.world)
          .filter((eid) => parentOf(page.world, eid) === find(page, "Film") && isLayer(page.world, eid))
          .map((eid) => [Computed.start[eid]!, Trim.start[eid]!, Trim.end[eid]!])
          .sort(([a], [b]) => a! - b!);
      }),
  };
}
type Together = Awaited<ReturnType<typeof atOneProject>>;

/**
 * Each entry runs as a test of its own with a new project, so none finds what another has left.
 * Within one entry the steps of a loop build on each other, which is why some of them take back
 * what they did.
 */
const SCENARIOS: Record<string, (p: Together) => Promise<void>> = {
  "a redo leaves what a teammate did before the undo": async ({ ada, ben, move, settle, turn, seen }) => {
    move(ada, "One", 310);
    await settle();
    move(ben, "One", 350);
    await settle();
    // The second person's 350 lies over the 310 of this step, so the undo changes nothing. The
    // redo must then change nothing either: it would otherwise put 310 over work that was there
    // before the undo.
    await turn(ada, "undo");
    expect(seen("One")).toEqual([350]);
    await turn(ada, "redo");
    expect(seen("One")).toEqual([350]);
  },
  "an undo takes the own field out of a component that the step began": async (p) => {
    const set = (page: Page, look: object) =>
      p.act(page, (world, find) => setComponent(world, find("One"), world.components.Appearance, look));
    const look = () =>
      p.both(({ world, ...page }) => {
        const { opacity, blendMode } = world.components.Appearance;
        const eid = p.find({ world, ...page }, "One");
        return [opacity[eid] ?? 1, blendMode[eid] ?? 0];
      });
    await set(p.ada, { opacity: 0.5 });
    await set(p.ben, { blendMode: 3 });
    // The step has made the component itself. Taking it off as a whole would take the other
    // person's `blendMode` along, so only `opacity` may go.
    await p.turn(p.ada, "undo");
    expect(look()).toEqual([1, 3]);
    await p.turn(p.ada, "redo");
    expect(look()).toEqual([0.5, 3]);
  },
  "one trims the end, the other the start, and the first takes it back": async (p) => {
    p.ada.world.history.transaction("Trim", () => setClipEnd(p.ada.world, p.find(p.ada, "Clip"), 40));
    await p.settle();
    p.ben.world.history.transaction("Trim", () => setClipStart(p.ben.world, p.find(p.ben, "Clip"), 10));
    await p.settle();
    await p.turn(p.ada, "undo");
    // The end is back at 50, and the start that the other person has cut off stays at 10. The trim
    // has two ends in one component, and the undo may only touch its own.
    expect(p.clips()[0]).toEqual([10, 10, 50]);
    await p.turn(p.ada, "redo");
    expect(p.clips()[0]).toEqual([10, 10, 40]);
  },
  "a layer moved in a group stays where it is seen when the grouping is undone": async (p) => {
    p.group(p.ada, "One", "Two");
    await p.settle();
    const { Position } = p.ben.world.components;
    // A place within the group counts from the group, so the move adds 10 to what it finds there.
    // Seen from the scene that is 310, and it has to remain so when the undo takes the group away
    // and the redo puts it back.
    p.move(p.ben, "One", Position.x[p.find(p.ben, "One")]! + 10);
    await p.settle();
    await p.turn(p.ada, "undo");
    expect([p.seen("One", "Two"), p.parents("One", "Two")]).toEqual([
      [310, 400],
      ["Scene", "Scene"],
    ]);
    await p.turn(p.ada, "redo");
    expect([p.seen("One", "Two"), p.parents("One", "Two")]).toEqual([
      [310, 400],
      ["Pair", "Pair"],
    ]);
  },
  "a layer moved after an ungrouping goes back into the group where it is seen": async (p) => {
    await p.act(p.ada, (world, find) => ungroupEntities(world, [find("Group")], "Ungroup"));
    // After the ungrouping `Inside` stands at 101 in the scene. The move to 111 counts there. When
    // the group is back at 100, the layer has to stand at 11 in it, and not at its old 1.
    p.move(p.ben, "Inside", 111);
    await p.settle();
    await p.turn(p.ada, "undo");
    expect([p.seen("Inside"), p.parents("Inside")]).toEqual([[111], ["Group"]]);
  },
  "a move in a group that is dissolved meanwhile is undone and done again": async (p) => {
    p.move(p.ben, "Inside", 21);
    await p.settle();
    await p.act(p.ada, (world, find) => ungroupEntities(world, [find("Group")], "Ungroup"));
    // The move went from 1 to 21 within a group at 100, and that group is gone. Undo and redo have
    // to mean the places 101 and 121 in the scene. The bare numbers of the step would throw the
    // layer to the left.
    await p.turn(p.ben, "undo");
    expect(p.seen("Inside")).toEqual([101]);
    await p.turn(p.ben, "redo");
    expect(p.seen("Inside")).toEqual([121]);
  },
  "the half of a cut that somebody changed stays in its film": async (p) => {
    p.cut(p.ada, "Clip", 20);
    await p.settle();
    const { world } = p.ben;
    const { find } = p;
    const half = liveEntities(world).find(
      (eid) => world.components.Trim.start[eid] === 20 && isLayer(world, eid),
    )!;
    world.history.transaction("Trim", () => {
      setClipEnd(world, half, 60);
      rippleSequentialChildren(world, find(p.ben, "Film"));
    });
    await p.settle();
    // The right half now ends at 60, which is the other person's work. Joining the halves would
    // lose it, so both halves stay, and `Last` keeps its start at 60.
    await p.turn(p.ada, "undo");
    expect(p.clips()).toEqual([
      [0, 0, 20],
      [20, 20, 60],
      [60, 0, 50],
    ]);
  },
  "an undone cut joins the halves, and the trim of somebody else stays": async (p) => {
    p.cut(p.ada, "Clip", 20);
    await p.settle();
    p.ben.world.history.transaction("Trim", () => setClipStart(p.ben.world, p.find(p.ben, "Clip"), 9));
    await p.settle();
    // The trim concerns the left half, which the cut leaves standing. So the undo can give it back
    // its end at 50 and leave its start at 9.
    await p.turn(p.ada, "undo");
    expect(p.clips()).toEqual([
      [9, 9, 50],
      [50, 0, 50],
    ]);
    await p.turn(p.ben, "undo");
    expect(p.clips()).toEqual([
      [0, 0, 50],
      [50, 0, 50],
    ]);
  },
  "steps that others have gone on with stay, and the others come and go": async (p) => {
    for (const name of ["A", "B", "C"]) await p.act(p.ada, (world, find) => draw(world, name, find("Scene")));
    p.move(p.ben, "B", 7);
    await p.settle();
    for (const way of ["undo", "redo", "undo"] as const) {
      // The second of the three steps is blocked by the other person's move, but the ones before
      // and after it still have to go and come.
      for (let count = 0; count < 3; count++) await p.turn(p.ada, way);
      const there = p.both((page) => ["A", "B", "C"].filter((name) => p.find(page, name) !== undefined));
      expect([there, p.seen("B")]).toEqual([way === "redo" ? ["A", "B", "C"] : ["B"], [7]]);
    }
  },
  "what somebody moves in a copy stays when the copy is taken back": async (p) => {
    await p.act(p.ada, (world, find) => {
      selectEntitiesOnly(world, [find("Group")]);
      duplicateSelection(world);
      const { Name, Selected } = world.components;
      const copy = liveEntities(world).find((eid) => hasComponent(world, eid, Selected))!;
      setComponent(world, copy, Name, "Copy");
      const inside = liveEntities(world).find((eid) => parentOf(world, eid) === copy && isLayer(world, eid))!;
      setComponent(world, inside, Name, "Moved");
    });
    p.move(p.ben, "Moved", 50);
    await p.settle();
    const at = p.seen("Moved");
    await p.turn(p.ada, "undo");
    expect([p.seen("Moved"), p.parents("Moved")]).toEqual([at, ["Scene"]]);
    expect(p.both((page) => p.find(page, "Copy") === undefined)).toBe(true);
  },
  "what somebody puts into a group outlives it, and goes back into it with an undo": async (p) => {
    p.ben.world.history.transaction("Draw", () => draw(p.ben.world, "Drawn", p.find(p.ben, "Group")));
    p.ada.world.history.transaction("Delete", () => deleteEntity(p.ada.world, p.find(p.ada, "Group")));
    await p.settle();
    expect([p.seen("Drawn"), p.parents("Drawn")]).toEqual([[101], ["Scene"]]);
    expect(p.both((page) => p.find(page, "Inside") === undefined)).toBe(true);
    // The drawn layer was left in the scene at 101 when its group went. With the group back it
    // goes into it again, and neither it nor `Inside` may be seen anywhere else than before.
    await p.turn(p.ada, "undo");
    expect([p.seen("Drawn", "Inside"), p.parents("Drawn")]).toEqual([[101, 101], ["Group"]]);
  },
  "an undo right after the change leaves what somebody else sets in the same moment": async (p) => {
    for (let count = 1; count < 20; count++) {
      p.move(p.ada, "One", -count);
      p.move(p.ben, "One", count);
      // Neither move has had time to arrive anywhere. What the undo sends is later than the other
      // person's move, but it only takes back the own value and must not put the old place over
      // theirs.
      p.ada.world.history.undo();
      await p.settle();
      expect(p.seen("One")).toEqual([count]);
    }
  },
  "two who both take their change of a value back come to what was there before, whoever does so first":
    async (p) => {
      for (const [first, second] of [
        [p.ada, p.ben],
        [p.ben, p.ada],
      ] as const) {
        p.move(p.ada, "One", 50);
        await p.settle();
        p.move(p.ben, "One", 70);
        await p.settle();
        // If the first person undoes first, the other's 70 stays. The second undo would then lead
        // to 50, which has been taken back itself, so 300 is right. The other way round 50 shows
        // in between, and the end is the same.
        await p.turn(first, "undo");
        expect(p.seen("One")).toEqual([first === p.ada ? 70 : 50]);
        await p.turn(second, "undo");
        expect(p.seen("One")).toEqual([300]);
      }
    },
  "first values that cross on the way are both there": async (p) => {
    const { Appearance } = p.ada.world.components;
    // Neither page has `Appearance` on this layer yet, so both edits bring the component as
    // something new. The one that arrives later must not replace it as a whole.
    setComponent(p.ada.world, p.find(p.ada, "One"), Appearance, { opacity: 0.5 });
    setComponent(p.ben.world, p.find(p.ben, "One"), p.ben.world.components.Appearance, { blendMode: 3 });
    await p.settle();
    const look = p.both((page) => {
      const { opacity, blendMode } = page.world.components.Appearance;
      return [opacity[p.find(page, "One")], blendMode[p.find(page, "One")]];
    });
    expect(look).toEqual([0.5, 3]);
  },
  "a grouping and a move cross": async (p) => {
    for (const [grouper, mover] of [
      [p.ada, p.ben],
      [p.ben, p.ada],
    ] as const) {
      p.group(grouper, "One", "Two");
      p.move(mover, "One", 310);
      await p.settle();
      // The move was made where the layer stood in the scene, while the group has given it other
      // numbers. Put into the group as it is, 310 would count from the group's place and land
      // elsewhere.
      expect(p.seen("One", "Two")).toEqual([310, 400]);
      await p.turn(grouper, "undo");
      await p.turn(mover, "undo");
      expect(p.seen("One", "Two")).toEqual([300, 400]);
    }
  },
  "two group the same layers at once, and they stay where they are in one group": async (p) => {
    const count = p.both(({ world }) => liveEntities(world).length);
    for (const page of p.pages) p.group(page, "One", "Two");
    await p.settle();
    expect(p.seen("One", "Two")).toEqual([300, 400]);
    // Just one entity more than before. Two groups were made, but the layers can lie in only one
    // of them, and the other one must not stay behind empty.
    expect(p.both(({ world }) => liveEntities(world).length)).toBe(count + 1);
    for (const page of p.pages) await p.turn(page, "undo");
    expect(p.seen("One", "Two")).toEqual([300, 400]);
  },
  "two group layers of the canvas at once, and take that back": async (p) => {
    const at = [
      { x: 27, y: 60 },
      { x: 267, y: 260 },
    ];
    // These two have no parent, unlike what `draw` makes, so the groups lie on the bare canvas,
    // too.
    p.ada.world.history.transaction("Draw", () => {
      const { Geometry, Name, Position } = p.ada.world.components;
      for (const [index, place] of at.entries()) {
        const eid = createEntity(p.ada.world);
        setComponent(p.ada.world, eid, Geometry, 0);
        setComponent(p.ada.world, eid, Name, `Free ${index}`);
        setComponent(p.ada.world, eid, Position, place);
      }
    });
    await p.settle();
    for (const page of p.pages) p.group(page, "Free 0", "Free 1");
    await p.settle();
    for (const page of p.pages) await p.turn(page, "undo");
    expect(p.seen("Free 0", "Free 1")).toEqual([27, 267]);
  },
  "two cut a clip in the same moment, and it plays once": async (p) => {
    p.cut(p.ada, "Clip", 20);
    p.cut(p.ben, "Clip", 30);
    await p.settle();
    // One cut makes pieces to 20 and from 20, the other to 30 and from 30. Keeping all of them
    // would play parts of the clip twice. Together they have to be 0 to 20, 20 to 30 and 30 to 50,
    // with `Last` still at 50.
    expect(p.clips()).toEqual([
      [0, 0, 20],
      [20, 20, 30],
      [30, 30, 50],
      [50, 0, 50],
    ]);
    for (const page of p.pages) await p.turn(page, "undo");
    // The first cut stays where the other one went through what it had made.
    const halves = [
      [0, 0, 20],
      [20, 20, 50],
    ];
    const last = [50, 0, 50];
    expect([
      [[0, 0, 50], last],
      [...halves, last],
    ]).toContainEqual(p.clips());
  },
  "whoever makes a clip longer while somebody cuts it makes the rest longer": async (p) => {
    const makeLonger = ({ world }: Page) =>
      world.history.transaction("Trim", () => {
        setClipEnd(world, p.find({ world } as Page, "Clip"), 76);
        rippleSequentialChildren(world, p.find({ world } as Page, "Film"));
      });
    for (const [first, second] of [
      [() => p.cut(p.ada, "Clip", 20), () => makeLonger(p.ben)],
      [() => makeLonger(p.ben), () => p.cut(p.ada, "Clip", 20)],
    ] as const) {
      first();
      await vi.advanceTimersByTimeAsync(60);
      second();
      await p.settle();
      // The end at 76 belongs to whatever holds the end of the clip, and after the cut that is the
      // right half. The left one stays at 20, or the two would overlap. `Last` moves up to 76.
      expect(p.clips()).toEqual([
        [0, 0, 20],
        [20, 20, 76],
        [76, 0, 50],
      ]);
      await p.turn(p.ben, "undo");
      await p.turn(p.ada, "undo");
      expect(p.clips()[0]).toEqual([0, 0, 50]);
    }
  },
  "of what somebody deletes without a connection only that stays on which others have worked": async (p) => {
    p.group(p.ada, "One", "Two");
    await p.settle();
    let opacity = 1;
    const fade = () => {
      const { Appearance } = p.ada.world.components;
      // Another value for each run, 0.8 and then 0.6, so that the second one is a change as well.
      opacity -= 0.2;
      setComponent(p.ada.world, p.find(p.ada, "Two"), Appearance, { opacity });
    };
    const remove = () =>
      p.ben.world.history.transaction("Delete", () => deleteEntity(p.ben.world, p.find(p.ben, "Pair")));
    await p.away(p.ben, [remove, fade]);
    const left = () => p.both((page) => ["One", "Two", "Pair"].filter((name) => p.find(page, name)));
    // `Two` was changed after the deletion and so stays, at the place where it was seen. `One` and
    // the group have no later work on them, and the deletion holds for these although it arrives
    // last.
    expect([left(), p.seen("Two")]).toEqual([["Two"], [400]]);
    // The same on the bare canvas.
    await p.turn(p.ben, "undo");
    await p.act(p.ada, (world, find) => moveToParent(world, find("Pair"), null));
    await p.away(p.ben, [remove, fade]);
    expect(left()).toEqual(["Two"]);
  },
  "whoever has a scene open that somebody deletes and brings back goes on in it": async (p) => {
    const isOpen = () => p.ben.world.selection.scene === p.find(p.ben, "Scene");
    activateScene(p.ben.world, p.find(p.ben, "Scene"));
    await p.act(p.ada, (world, find) => deleteEntity(world, find("Scene")));
    expect(p.ben.world.selection.scene).toBeNull();
    await p.turn(p.ada, "undo");
    expect(isOpen()).toBe(true);
  },
  "whoever deletes the only scene, and gets it back for somebody's work, has it open again": async (p) => {
    const { world } = p.ada;
    activateScene(world, p.find(p.ada, "Scene"));
    deleteLayers(world, [p.find(p.ada, "Scene")]);
    expect(world.selection.scene).toBeNull();
    // Written before the deletion has arrived, so the scene has to come back for it. The person
    // who deleted it had it open and would otherwise be left without an open scene.
    setComponent(p.ben.world, p.find(p.ben, "One"), p.ben.world.components.Chars, "Fjord");
    await p.settle();
    expect(world.selection.scene).toBe(p.find(p.ada, "Scene"));
  },
  "a text written in a scene that somebody deletes comes back with the scene": async (p) => {
    // The room gets the deletion first in one run and the text first in the other. In both the
    // scene has to come back whole, with `Two` and `Inside`, on which nobody has worked.
    for (const isFirst of [true, false]) {
      const remove = () =>
        p.ada.world.history.transaction("Delete", () => deleteEntity(p.ada.world, p.find(p.ada, "Scene")));
      const write = () =>
        setComponent(p.ben.world, p.find(p.ben, "One"), p.ben.world.components.Chars, `Fjord ${isFirst}`);
      const steps = isFirst ? [remove, write] : [write, remove];
      for (const step of steps) {
        step();
        await vi.advanceTimersByTimeAsync(60);
      }
      await p.settle();
      expect([p.seen("One", "Two", "Inside"), p.parents("One", "Inside")]).toEqual([
        [300, 400, 101],
        ["Scene", "Group"],
      ]);
      expect(p.both((page) => page.world.components.Chars[p.find(page, "One")])).toBe(`Fjord ${isFirst}`);
    }
  },
  "a layer drawn in a scene that somebody deletes comes back with the scene": async (p) => {
    for (const isFirst of [true, false]) {
      const remove = () =>
        p.ada.world.history.transaction("Delete", () => deleteEntity(p.ada.world, p.find(p.ada, "Scene")));
      const add = () =>
        p.ben.world.history.transaction("Draw", () =>
          draw(p.ben.world, `New ${isFirst}`, p.find(p.ben, "Scene")),
        );
      // A new layer counts as work on the scene just as a text does. The name carries the run, so
      // the layer of the second run isn't confused with the one that is left from the first.
      for (const step of isFirst ? [remove, add] : [add, remove]) {
        step();
        await vi.advanceTimersByTimeAsync(60);
      }
      await p.settle();
      expect([p.seen("One", `New ${isFirst}`), p.parents("One", `New ${isFirst}`)]).toEqual([
        [300, 1],
        ["Scene", "Scene"],
      ]);
    }
  },
  "whoever cuts or makes a clip longer without a connection leaves each frame there once": async (p) => {
    const makeLonger = ({ world }: Page) =>
      world.history.transaction("Trim", () => {
        setClipEnd(world, p.find({ world } as Page, "Clip"), 76);
        rippleSequentialChildren(world, p.find({ world } as Page, "Film"));
      });
    for (const [away, other] of [
      [() => p.cut(p.ada, "Clip", 20), () => makeLonger(p.ben)],
      [() => makeLonger(p.ada), () => p.cut(p.ben, "Clip", 20)],
    ] as const) {
      await p.away(p.ada, [away, other]);
      expect(p.clips()).toEqual([
        [0, 0, 20],
        [20, 20, 76],
        [76, 0, 50],
      ]);
      for (const page of p.pages) await p.turn(page, "undo");
      for (const page of p.pages)
        page.world.history.transaction("Back", () => {
          // Puts `Last` back to 50, wherever the two undos have left it, since the next run begins
          // with the same numbers. Only one page does so, and the step of the other stays empty.
          const { Delay } = page.world.components;
          if (page === p.ada) setComponent(page.world, p.find(page, "Last"), Delay, 50);
        });
      await p.settle();
      expect(p.clips()).toEqual([
        [0, 0, 50],
        [50, 0, 50],
      ]);
    }
  },
  "a scene deleted without a connection stays as it is with what others did in it": async (p) => {
    // Both works come after the deletion and lie inside the scene. They must keep all of it, and
    // no layer may move. The second run works on what the first one has left, so `One` and `Two`
    // are in `Pair` at the end.
    for (const work of [() => p.group(p.ada, "One", "Two"), () => p.cut(p.ada, "Clip", 20)]) {
      const remove = () =>
        p.ben.world.history.transaction("Delete", () => deleteEntity(p.ben.world, p.find(p.ben, "Scene")));
      await p.away(p.ben, [remove, work]);
      expect(p.seen("One", "Two", "Inside")).toEqual([300, 400, 101]);
    }
    expect(p.parents("One", "Two", "Inside")).toEqual(["Pair", "Pair", "Group"]);
  },
  "two group the same layers apart, and they stay where they are": async (p) => {
    const count = p.both(({ world }) => liveEntities(world).length);
    await p.away(p.ada, [() => p.group(p.ada, "One", "Two"), () => p.group(p.ben, "One", "Two")]);
    expect(p.seen("One", "Two")).toEqual([300, 400]);
    // As when both group at once: one group more than before, though each person made theirs
    // without knowing of the other.
    expect(p.both(({ world }) => liveEntities(world).length)).toBe(count + 1);
  },
  "one masks a layer apart while another groups it, and it stays where it is": async (p) => {
    const mask = () =>
      p.ada.world.history.transaction("Mask", () => {
        selectEntitiesOnly(p.ada.world, [p.find(p.ada, "One"), p.find(p.ada, "Group")]);
        useSelectionAsMask(p.ada.world);
      });
    await p.away(p.ada, [mask, () => p.group(p.ben, "One", "Two")]);
    expect(p.seen("One", "Two", "Inside")).toEqual([300, 400, 101]);
  },
  "a group moved without a connection takes its layers along when somebody dissolves it": async (p) => {
    await p.away(p.ada, [
      () => p.move(p.ada, "Group", 150),
      () =>
        p.ben.world.history.transaction("Ungroup", () =>
          ungroupEntities(p.ben.world, [p.find(p.ben, "Group")], "Ungroup"),
        ),
    ]);
    // The group went from 100 to 150 before it was dissolved for the others. It no longer exists,
    // so its move has to pass to the layer: 150 + 1.
    expect(p.seen("Inside")).toEqual([151]);
  },
  "a layer deleted without a connection goes, also when somebody dissolves the group around it": async (
    p,
  ) => {
    await p.away(p.ada, [
      () =>
        p.ada.world.history.transaction("Delete", () => deleteEntity(p.ada.world, p.find(p.ada, "Inside"))),
      () =>
        p.ben.world.history.transaction("Ungroup", () =>
          ungroupEntities(p.ben.world, [p.find(p.ben, "Group")], "Ungroup"),
        ),
    ]);
    // Dissolving the group only gives the layer another parent. Although that is later than the
    // deletion, it isn't work that would save the layer.
    expect(p.both((page) => p.find(page, "Inside"))).toBeUndefined();
  },
  "a copy of a group in which somebody draws is taken back without that": async (p) => {
    await p.act(p.ada, (world, find) => {
      selectEntitiesOnly(world, [find("Group")]);
      duplicateSelection(world);
      const { Name, Selected } = world.components;
      setComponent(
        world,
        liveEntities(world).find((eid) => hasComponent(world, eid, Selected))!,
        Name,
        "Copy",
      );
    });
    await p.act(p.ben, (world, find) => draw(world, "Drawn", find("Copy")));
    // Where the copy stands is left to `duplicateSelection`, so the place is read before the undo
    // instead of being written down here. `Inside` of the copy goes with it, and only the drawn
    // layer stays.
    const at = p.seen("Drawn");
    await p.turn(p.ada, "undo");
    expect([p.seen("Drawn"), p.parents("Drawn")]).toEqual([at, ["Scene"]]);
    expect(p.both((page) => p.find(page, "Copy") === undefined)).toBe(true);
  },
};

test.each(Object.entries(SCENARIOS))("%s", async (_, run) => run(await atOneProject()));

/** `TURN_SEEDS=1-700` tries others. */
const [firstTurn, lastTurn] = (process.env.TURN_SEEDS ?? "1-12").split("-").map(Number);
test("an undo and a redo leave all as it was, whatever somebody else has done in between", async () => {
  const failures: string[] = [];
  for (let seed = firstTurn!; seed <= lastTurn!; seed++) {
    const { pages, settle } = await atOneProject();
    const random = createRandom(seed);
    const done: string[] = [];
    for (let round = 0; round < 3; round++) {
      for (const [at, { world }] of pages.entries()) {
        // `edit` answers what it did. The list goes into the message, so that a failing seed tells
        // its steps.
        done.push(edit(world, random, `${at}`));
        await settle();
      }
      // Taken after both people have worked. The first one then undoes their own step and does it
      // again, which has to lead back to just this document, with the other person's later step in
      // it.
      const before = documentOf(pages[0].world);
      for (const way of ["undo", "redo"] as const) {
        pages[0].world.history[way]();
        await settle();
        const scenes = liveEntities(pages[1].world).filter((eid) => parentOf(pages[1].world, eid) === null);
        const isScene = (eid: number) => hasComponent(pages[1].world, eid, pages[1].world.components.Scene);
        // Without a parent there may only be scenes. Any other layer there was dropped out of its
        // scene by the undo or the redo.
        if (!scenes.every(isScene)) failures.push(`Seed ${seed} outside after ${way}: ${done.join()}`);
      }
      const [here, there] = pages.map(({ world }) => documentOf(world));
      if (!isSameJson(here, there)) failures.push(`Seed ${seed} differs: ${done.join()}`);
      else if (!isSameJson(here, before)) failures.push(`Seed ${seed} is changed: ${done.join()}`);
      // A seed that has failed goes no further, since later rounds would begin with a project that
      // is already wrong. The space after the number keeps seed 1 from being found in the messages
      // of seed 12.
      if (failures.some((failure) => failure.startsWith(`Seed ${seed} `))) break;
    }
    for (const { engine } of pages) engine.stop();
  }
  expect(failures).toEqual([]);
});
