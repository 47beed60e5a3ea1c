import type { AssetRecord } from "@document/sources";
import {
  createMemoryProjectDatabase,
  type ProjectDocument,
  type ProjectSyncState,
  restoreWorld,
  shareEntityRows,
  snapshotProjectDocument,
} from "@document/store";
import {
  appendChild,
  attachComponent,
  bindDurableEntityIds,
  createEditorWorld,
  createEntity,
  createInertStore,
  deleteEntity,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  isLayer,
  noneOf,
  parentOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { type EntityRow, serializeEntityRow } from "@document/world/rows";
import { type CloudProject, StudioApiError } from "@service/studio";
import { expect, it, vi } from "vitest";
import {
  adoptCloudVersion,
  combineWithCloudHead,
  finishInstall,
  type ProjectCopies,
  saveThere,
} from "./copies";
import { applyMergedDocument } from "./take-over";
import { createRandom, edit, liveEntities, liveLayers, type Random } from "./testing";

const PROJECT = "P".repeat(21);

/** Ids decide the order of what is equal otherwise: a seed has to bring the same ones. */
const ids = vi.hoisted(() => ({ next: (): string => "" }));
vi.mock("nanoid", () => ({ nanoid: () => ids.next() }));

const emptyDocument: ProjectDocument = {
  format: 1,
  projectId: PROJECT,
  idbVersion: 8,
  entities: [],
  entityIdentity: { version: 1, bindings: [] },
  world: { camera: { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 }, background: 0 },
  folders: [],
  fonts: [],
  assets: [],
};

/** An account that keeps every version, and answers or not. */
function createAccount(random: Random) {
  const versions: { document: string; sha256: string; at: number }[] = [];
  const account = {
    now: 1,
    versions,
    head(): CloudProject | null {
      const last = versions.at(-1);
      const updated_at = new Date(last?.at ?? 0).toISOString();
      return last
        ? ({ version: versions.length, doc_sha256: last.sha256, updated_at } as CloudProject)
        : null;
    },
    mayFail() {
      if (random.next() < 0.1) throw new StudioApiError("offline", "No answer");
    },
  };
  return account;
}
type Account = ReturnType<typeof createAccount>;

/** Each layer with its parts, but for where it stands among others. */
function describeLayers(rows: readonly EntityRow[]): Map<string, string> {
  const ids = new Map(rows.map(({ eid, velkEntityId }) => [eid, velkEntityId]));
  const parts = new Map<number, EntityRow[]>();
  const isOwn = (row: EntityRow) => "Geometry" in row || "Group" in row;
  for (const row of rows) {
    if (isOwn(row) || row.ChildOf === undefined) continue;
    parts.set(row.ChildOf, [...(parts.get(row.ChildOf) ?? []), row]);
  }
  const describe = (row: EntityRow): unknown => {
    const { id: _id, eid, ItemIndex: _index, ChildOf = 0, ...fields } = row;
    return [ids.get(ChildOf), fields, (parts.get(eid) ?? []).map(describe)];
  };
  return new Map(rows.filter(isOwn).map((row) => [row.velkEntityId!, JSON.stringify(describe(row))]));
}

// Stands for "the rest" where a store is read in parts.
vi.stubGlobal("IDBKeyRange", { lowerBound: () => ({}) });

async function openWorld(document: ProjectDocument): Promise<EditorWorld> {
  const database = createMemoryProjectDatabase();
  for (const row of document.entities) await database.put("entities", row);
  const store = { ...createInertStore(), db: Promise.resolve(database) };
  const world = createEditorWorld(PROJECT, { currentTime: 0 } as AudioContext, store);
  await restoreWorld(world);
  for (const { record } of document.assets) world.assets.set(record.id, record as AssetRecord);
  for (const folder of document.folders) world.folders.set(folder.id, folder);
  return world;
}

/** After these nothing is as it once was: other changes may be taken back by hand, and then nobody changed anything. */
const MAKING = new Set(["rename", "fill"]);

function createDevice(name: string, account: Account, random: Random) {
  let world: EditorWorld;
  let opened = emptyDocument;
  let state: ProjectSyncState | undefined;
  let editedAt: number | undefined;
  let isStarting = false;
  /** When layers were last worked on or deleted here. */
  const worked = new Map<string, number>();
  const deleted = new Map<string, number>();
  /** They go with the last that lies in them. */
  const groups = new Set<string>();

  async function read(): Promise<ProjectDocument> {
    const { entities, index } = await bindDurableEntityIds(
      PROJECT,
      liveEntities(world).map((eid) => JSON.parse(JSON.stringify(serializeEntityRow(world, eid)))),
    );
    return { ...opened, entities, entityIdentity: index };
  }
  const copies: ProjectCopies = {
    readLocal: async () => snapshotProjectDocument(await read()),
    readState: async () => state,
    async updateState(change) {
      if (!isStarting) account.mayFail();
      state = { projectId: PROJECT, syncedVersion: 0, syncedHash: "", syncedAt: "", ...state, ...change };
    },
    readEditTime: async () => editedAt,
    async fetchHead() {
      account.mayFail();
      return account.head();
    },
    async fetchVersion(version) {
      account.mayFail();
      return JSON.parse(account.versions[version - 1]!.document);
    },
    tellBase: async (version, sha256) => ({
      ...{ hasAll: false, hasMore: true, arrived: [] },
      isKnown: account.versions[version - 1]?.sha256 === sha256,
    }),
    async save({ json, sha256 }, baseVersion) {
      account.mayFail();
      if (account.versions.length !== baseVersion) throw new StudioApiError("conflict", "Newer");
      account.versions.push({ document: json, sha256, at: account.now });
      account.mayFail();
      return account.head()!;
    },
    learnFiles: async () => {},
    async install(next) {
      account.mayFail();
      opened = JSON.parse(JSON.stringify(next));
      world = await openWorld(opened);
    },
  };

  const rows = () => describeLayers(liveEntities(world).map((eid) => serializeEntityRow(world, eid)));
  let saved = { version: 0, layers: new Map<string, string>() };
  /** The layers as the account's version has them that this device's copy builds on. */
  const savedRows = () => {
    const version = state?.syncedVersion ?? 0;
    if (saved.version !== version) {
      const { entities } = JSON.parse(account.versions[version - 1]!.document) as ProjectDocument;
      saved = { version, layers: describeLayers(entities) };
    }
    return saved.layers;
  };

  return {
    copies,
    worked,
    deleted,
    groups,
    async start() {
      world = await openWorld(opened);
    },
    act() {
      const before = rows();
      const way = random.next();
      let kind = way < 0.1 ? world.history.undoLabels.at(-1) : "";
      if (way < 0.1) world.history.undo();
      else if (way < 0.14) world.history.redo();
      else kind = edit(world, random, name);
      const after = rows();
      for (const [id, row] of after) {
        if (row.includes('"Group":')) groups.add(id);
        if (before.get(id) === row) continue;
        const isUndone = way < 0.1;
        // What is as before again is no work, and a deletion that nobody heard of never was.
        if (savedRows().get(id) === row || (isUndone && before.has(id))) worked.delete(id);
        else if (!isUndone && (!before.has(id) || MAKING.has(kind ?? ""))) worked.set(id, account.now);
        if (savedRows().has(id)) deleted.delete(id);
      }
      for (const id of before.keys()) if (!after.has(id)) deleted.set(id, account.now);
      editedAt = account.now;
    },
    /** As the application does it: what the account has first, then what is new here. */
    async sync(isOpen: boolean) {
      try {
        if (isOpen) {
          const found = await combineWithCloudHead(copies);
          if (found) {
            account.mayFail();
            applyMergedDocument(world, found.local.document, found.next.document, new Map());
            isStarting = true;
            await copies.updateState(found.then);
            isStarting = false;
          }
        } else await adoptCloudVersion(copies);
        await saveThere(copies, true);
      } catch (error) {
        if (!(error instanceof StudioApiError)) throw error;
        if (isOpen) return;
        // The program may have ended at any step. It starts without the account.
        isStarting = true;
        await finishInstall(copies);
        world = await openWorld(await read());
        isStarting = false;
      }
    },
    get world() {
      return world;
    },
  };
}

function checkWhole(world: EditorWorld) {
  const { KeyframeTrack, Sequential, Computed, Deleted } = world.components;
  const tracks = queryEntities(world, [KeyframeTrack, noneOf(Deleted)]);
  const keys = tracks.map((eid) => `${parentOf(world, eid)} ${KeyframeTrack.property[eid]}`);
  expect(new Set(keys).size).toBe(keys.length);
  const live = new Set(liveEntities(world));
  for (const eid of live) {
    const parent = parentOf(world, eid);
    if (parent === null) expect(isLayer(world, eid)).toBe(true);
    else expect(live.has(parent)).toBe(true);
  }
  for (const sequence of queryEntities(world, [Sequential, noneOf(Deleted)])) {
    const clips = liveLayers(world).filter((eid) => parentOf(world, eid) === sequence);
    // A group may grow into the next clip on one device alone, an adjustment lasts as long as the others, and a mask plays
    // beside them.
    const { Group, AdjustmentLayer, IsMask } = world.components;
    if (clips.some((eid) => [Group, AdjustmentLayer, IsMask].some((kind) => hasComponent(world, eid, kind))))
      continue;
    const spans = clips
      .map((eid) => [Computed.start[eid]!, Computed.end[eid]!])
      .sort((a, b) => a[0]! - b[0]!);
    for (const [at, [start]] of spans.entries()) {
      if (at > 0) expect(start).toBeGreaterThanOrEqual(spans[at - 1]![1]!);
    }
  }
}

async function liveThrough(seed: number, operations: number) {
  const random = createRandom(seed);
  const letters = createRandom(seed);
  const letter = () =>
    letters.oneOf([..."ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_-"])!;
  ids.next = () => Array.from({ length: 21 }, letter).join("");
  const account = createAccount(random);
  const devices = ["A", "B", "C", "D"]
    .slice(0, 2 + random.below(3))
    .map((name) => createDevice(name, account, random));
  for (const device of devices) await device.start();
  for (let i = 0; i < operations * devices.length; i++) {
    account.now += 1000;
    const device = random.oneOf(devices)!;
    device.act();
    if (random.next() < 0.15) await device.sync(random.next() < 0.6);
  }
  account.mayFail = () => {};
  for (let round = 0; round < 3; round++) {
    for (const device of devices) await device.sync(random.next() < 0.5);
  }
  const snapshots = await Promise.all(devices.map(({ copies }) => copies.readLocal()));
  expect(new Set(snapshots.map(({ sha256 }) => sha256)).size).toBe(1);
  for (const { world } of devices) checkWhole(world);
  const there = new Set(snapshots[0]!.document.entities.map(({ velkEntityId }) => velkEntityId!));
  const last = (id: string, of: "worked" | "deleted") =>
    Math.max(0, ...devices.map((device) => device[of].get(id) ?? 0));
  const groups = new Set(devices.flatMap((device) => [...device.groups]));
  for (const { worked } of devices) {
    for (const id of worked.keys()) {
      if (groups.has(id)) continue;
      if (last(id, "worked") > last(id, "deleted")) expect([id, there.has(id)]).toEqual([id, true]);
    }
  }
}

/** The later ones once failed. `SYNC_SEEDS=100-200` tries others. */
const [first, last] = (process.env.SYNC_SEEDS ?? "").split("-").map(Number);
const SEEDS = last ? Array.from({ length: last - first! + 1 }, (_, i) => first! + i) : [1, 2, 14, 25];
it("ends with equal projects on all devices, and loses nobody's work", async () => {
  const failures: string[] = [];
  for (const seed of SEEDS) {
    await liveThrough(seed, 100).catch((error) => {
      if (!last) throw new Error(`Seed ${seed}: ${error.message}`, { cause: error });
      failures.push(`Seed ${seed}: ${String(error.stack).slice(0, 700)}`);
    });
  }
  expect(failures).toEqual([]);
});

async function threeDevices() {
  const random = createRandom(1);
  ids.next = () => Array.from({ length: 21 }, () => random.below(10)).join("");
  const account = createAccount(random);
  account.mayFail = () => {};
  const device = (name: string) => createDevice(name, account, random);
  const devices = [device("A"), device("B"), device("C")] as const;
  for (const one of devices) await one.start();
  return { account, devices };
}

function addLayer({ world }: ReturnType<typeof createDevice>, name: string, parent?: number): number {
  const { Geometry, Name } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, Geometry, GeometryKind.RECT);
  setComponent(world, eid, Name, name);
  if (parent !== undefined) appendChild(world, eid, parent);
  return eid;
}

it.each([false, true])(
  "brings back a group with all that was last in it (its deletion saw that: %s)",
  async (isSeen) => {
    const { devices } = await threeDevices();
    const [first, second, third] = devices;
    const { Group } = first.world.components;
    const group = first.world.history.transaction("Group", () => {
      const eid = addLayer(first, "group");
      attachComponent(first.world, eid, Group);
      return eid;
    });
    const find = (device: typeof first, name: string) =>
      liveLayers(device.world).find((eid) => device.world.components.Name[eid] === name)!;
    for (const device of devices) await device.sync(true);
    addLayer(first, "added", group);
    await first.sync(true);
    if (isSeen) await second.sync(true);
    deleteEntity(second.world, find(second, "group"));
    await second.sync(true);
    setComponent(third.world, find(third, "group"), third.world.components.Position, { x: 50, y: 0 });
    for (const device of [third, first, second]) await device.sync(true);
    for (const device of devices) {
      expect(parentOf(device.world, find(device, "added"))).toBe(find(device, "group"));
    }
  },
);

it("plays clips one after another that others have moved to where an undo puts one back", async () => {
  const { devices } = await threeDevices();
  const [first, second] = devices;
  const { Computed, Delay, Group, Sequential, Trim } = first.world.components;
  const sequence = addLayer(first, "sequence");
  attachComponent(first.world, sequence, Group);
  attachComponent(first.world, sequence, Sequential);
  const [gone, later] = ["gone", "later"].map((name, at) => {
    const clip = addLayer(first, name, sequence);
    setComponent(first.world, clip, Trim, { start: 0, end: 30 });
    setComponent(first.world, clip, Delay, at * 30);
    return clip;
  }) as [number, number];
  for (const device of devices) await device.sync(true);
  deleteEntity(first.world, gone);
  for (const device of [first, second]) await device.sync(true);
  const { Name } = second.world.components;
  const there = liveLayers(second.world).find((eid) => Name[eid] === "later")!;
  setComponent(second.world, there, second.world.components.Delay, 10);
  for (const device of [second, first]) await device.sync(true);
  expect(Computed.start[later]).toBe(10);
  for (let times = 0; times < 2; times++) {
    first.world.history.undo();
    expect([gone, later].map((clip) => Computed.start[clip])).toEqual([0, 30]);
    first.world.history.redo();
    expect(Computed.start[later]).toBe(10);
  }
});

it("loses nothing when the account goes back to an older state and others go on from there", async () => {
  const { account, devices } = await threeDevices();
  const [first, second] = devices;
  for (const name of ["one", "two", "three"]) {
    addLayer(first, name);
    await first.sync(true);
  }
  account.versions.length = 1;
  for (const name of ["four", "five"]) {
    addLayer(second, name);
    await second.sync(true);
  }
  // The account has as many versions as before, but others.
  expect(account.versions).toHaveLength(3);
  for (const device of [first, second]) await device.sync(true);
  for (const { copies } of [first, second]) {
    const { document } = await copies.readLocal();
    expect(document.entities.map(({ Name }) => Name).sort()).toEqual(["five", "four", "one", "three", "two"]);
  }
});

it.each([
  { hasAll: true, left: ["mine", "new", "old"] },
  // The room's people may never have saved it.
  { hasAll: false, left: ["mine", "new", "old", "theirs"] },
  // It was sent right before the page ended.
  { hasAll: true, arrived: ["abcdef-7"], left: ["new", "old"] },
  { hasAll: true, arrived: ["abcdef-6"], left: ["mine", "new", "old"] },
])(
  "brings back what others deleted in the room only when nobody else can have it ($hasAll, $arrived)",
  async (of) => {
    const { devices } = await threeDevices();
    const [first, second] = devices;
    addLayer(first, "old");
    for (const device of [first, second]) await device.sync(true);
    addLayer(first, "theirs");
    const mine = addLayer(first, "mine");
    addLayer(second, "new");
    await second.sync(true);
    const found = await combineWithCloudHead({
      ...first.copies,
      async readLocal() {
        const copy = await first.copies.readLocal();
        const id = copy.document.entities.find(({ eid }) => eid === mine)!.velkEntityId!;
        const edit = { id: "abcdef-7", ops: [{ k: "put", e: id }] } as const;
        return { ...copy, own: { rows: [{ id, eid: mine, known: null, isInEdits: true }, edit] } };
      },
      tellBase: async () => ({ isKnown: true, hasMore: true, hasAll: of.hasAll, arrived: of.arrived ?? [] }),
    });
    expect(found!.next.document.entities.map(({ Name }) => Name).sort()).toEqual(of.left);
  },
);

it.each([
  { name: "with other work", also: true, left: ["mine", "old"] },
  { name: "and nothing else was done here", also: false, left: ["old"] },
  {
    name: "but not when they have worked on it since",
    also: true,
    isNewer: true,
    left: ["mine", "new", "old"],
  },
])("what came by the room stays deleted when its maker saves it late, $name", async (of) => {
  const { devices } = await threeDevices();
  const [first, second] = devices;
  addLayer(first, "old");
  for (const device of [first, second]) await device.sync(true);
  if (of.also) addLayer(first, "mine");
  const made = addLayer(second, "new");
  const { document } = await second.copies.readLocal();
  const { velkEntityId: id } = document.entities.find(({ eid }) => eid === made)!;
  const known = shareEntityRows(document.entities).get(id!)!;
  if (of.isNewer) setComponent(second.world, made, second.world.components.Delay, 5);
  await second.sync(true);
  const own = { rows: [{ id: id!, eid: made, known }] };
  const found = await combineWithCloudHead({
    ...first.copies,
    readLocal: async () => ({ ...(await first.copies.readLocal()), own }),
  });
  expect(found!.next.document.entities.map(({ Name }) => Name).sort()).toEqual(of.left);
});

it("keeps and tells what somebody changed also where all of it was changed later elsewhere", async () => {
  const { devices } = await threeDevices();
  const [first, second] = devices;
  addLayer(first, "box");
  for (const device of [first, second]) await device.sync(true);
  const move = ({ world }: typeof first, x: number) =>
    setComponent(world, liveLayers(world)[0]!, world.components.Position, { x, y: 0 });
  move(first, 50);
  move(second, 80);
  await second.sync(true);
  const found = await combineWithCloudHead(first.copies);
  expect(found).toMatchObject({ isMerged: true, news: { overruled: ["box"] } });
});
