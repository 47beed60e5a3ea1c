import { type CloudProject, StudioApiError } from "@engine/cloud/studio";
import { type ProjectDocument, type ProjectSyncState, snapshotProjectDocument } from "@engine/store";
import { bindDurableEntityIds } from "@engine/world/core";
import type { EntityRow } from "@engine/world/rows";
import { expect, it } from "vitest";
import { bringHere, finishInstall, type ProjectCopies, saveThere } from "./copies";

const PROJECT = "P".repeat(21);

/** The same numbers for the same seed. */
function createRandom(seed: number) {
  let state = seed;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
  const below = (end: number) => Math.floor(next() * end);
  return { next, below, oneOf: <T>(list: readonly T[]) => list[below(list.length)] };
}
type Random = ReturnType<typeof createRandom>;

const documentOf = async (parts: Partial<ProjectDocument>): Promise<ProjectDocument> => {
  const { entities, index } = await bindDurableEntityIds(PROJECT, parts.entities ?? []);
  const world = { camera: { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 }, background: 0 };
  const lists = { folders: [], fonts: [], assets: [] };
  return {
    format: 1,
    projectId: PROJECT,
    idbVersion: 8,
    world,
    ...lists,
    ...parts,
    entities,
    entityIdentity: index,
  };
};

/** An account that keeps every version, and answers or not. */
function createAccount(random: Random, clock: { now: number }) {
  const versions: { document: string; sha256: string; at: number }[] = [];
  const head = (): CloudProject | null => {
    const last = versions.at(-1);
    const updated_at = new Date(last?.at ?? 0).toISOString();
    return last ? ({ version: versions.length, doc_sha256: last.sha256, updated_at } as CloudProject) : null;
  };
  const mayFail = () => {
    if (random.next() < 0.1) throw new StudioApiError("offline", "No answer");
  };
  return { versions, head, mayFail, clock };
}
type Account = ReturnType<typeof createAccount>;

function createDevice(name: string, account: Account, random: Random) {
  let document = documentOf({});
  let state: ProjectSyncState | undefined;
  let editedAt: number | undefined;
  let made = 0;
  let isStarting = false;
  const own = new Map<string, number>();
  /** Where the account has files. */
  const places = new Map<string, { url: string; key: string }>();
  const learnFiles = async ({ assets }: ProjectDocument) => {
    for (const { record, remote } of assets) if (remote) places.set(record.id, remote);
  };
  const copies: ProjectCopies = {
    async readLocal() {
      const read = structuredClone(await document);
      const assets = read.assets.map(({ record }) => ({ record, remote: places.get(record.id) }));
      return snapshotProjectDocument({ ...read, assets });
    },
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
    async save({ json, sha256 }, baseVersion) {
      account.mayFail();
      if (account.versions.length !== baseVersion) throw new StudioApiError("conflict", "Newer");
      account.versions.push({ document: json, sha256, at: account.clock.now });
      account.mayFail();
      return account.head()!;
    },
    learnFiles,
    async install(next) {
      account.mayFail();
      await learnFiles(next);
      document = documentOf(JSON.parse(JSON.stringify(next)));
    },
  };

  function editMedia({ folders, assets }: Omit<ProjectDocument, "entities">, rows: EntityRow[]) {
    const id = `${name}${++made}`;
    const [folder, asset] = [random.oneOf(folders), random.oneOf(assets)];
    const kind = random.below(6);
    if (kind === 0) folders.push({ id, name: id, parentId: folder?.id ?? null } as never);
    else if (kind === 1) assets.push({ record: { id, name: id, folderId: folder?.id ?? null } as never });
    else if (kind === 2 && folder && !assets.some(({ record }) => record.folderId === folder.id)) {
      if (!folders.some(({ parentId }) => parentId === folder.id)) folders.splice(folders.indexOf(folder), 1);
    } else if (kind === 3 && folder) {
      const target = random.oneOf(folders)!;
      const path = new Set<string | null>();
      for (let at: string | null = target.id; at !== null; at = folders.find((f) => f.id === at)!.parentId)
        path.add(at);
      if (!path.has(folder.id)) folder.parentId = target.id;
    } else if (kind === 4 && asset) {
      if (!rows.some(({ AssetId }) => AssetId === asset.record.id)) assets.splice(assets.indexOf(asset), 1);
    } else if (asset && rows.length > 0) random.oneOf(rows)!.AssetId = asset.record.id;
  }

  async function edit() {
    const { entities, ...rest } = structuredClone(await document);
    const rows = entities as EntityRow[];
    const row = random.oneOf(rows);
    const highest = Math.max(0, ...rows.map(({ eid }) => eid));
    const add = (fields: object) => {
      const velkEntityId = `${name}${String(++made).padStart(20, "0")}`;
      rows.push({ id: String(highest + 1), eid: highest + 1, velkEntityId, ...fields });
      return velkEntityId;
    };
    const isWithin = (at: EntityRow | undefined, top: EntityRow): boolean =>
      at !== undefined &&
      (at === top ||
        isWithin(
          rows.find(({ eid }) => eid === at.ChildOf),
          top,
        ));
    const kind = random.below(13);
    const mine = rows.filter(({ velkEntityId }) => own.has(velkEntityId!));
    if (kind <= 1 || !row) own.set(add({ ItemIndex: rows.length, Kept: 0 }), 0);
    else if (kind === 2) add({ ChildOf: row.eid, ItemIndex: random.below(5), Name: name });
    else if (kind === 3) add({ AdjustTargets: { eids: [row.eid] }, ItemIndex: random.below(9) });
    else if (kind === 4) row.Position = { x: random.below(1000), y: 0 };
    else if (kind === 5) row.Size = { width: random.below(1000), height: 1 };
    else if (kind === 6) row.ItemIndex = random.below(rows.length * 2);
    else if (kind === 7 && !("Kept" in row) && !row.KeyframeTrack) {
      const parent = random.oneOf(rows)!;
      if (!isWithin(parent, row)) row.ChildOf = parent.eid;
    } else if (kind === 8 && !("Kept" in row)) {
      const gone = new Set(rows.filter((other) => isWithin(other, row)));
      for (let at = rows.length - 1; at >= 0; at--) if (gone.has(rows[at]!)) rows.splice(at, 1);
    } else if (kind === 10) editMedia(rest, rows);
    else if (kind === 11) {
      const KeyframeTrack = { property: random.oneOf(["position.x", "opacity"]) };
      const isThere = (track: EntityRow) =>
        track.ChildOf === row.eid &&
        (track.KeyframeTrack as typeof KeyframeTrack)?.property === KeyframeTrack.property;
      if (!rows.some(isThere)) add({ ChildOf: row.eid, KeyframeTrack });
    } else if (kind === 12) {
      const track = rows.find((other) => other.KeyframeTrack);
      const Keyframe = { time: random.below(1000), value: 1 };
      if (track) add({ ChildOf: track.eid, Keyframe });
    } else if (mine.length > 0) {
      const layer = random.oneOf(mine)!;
      own.set(layer.velkEntityId!, ++made);
      layer.Kept = made;
    }
    document = documentOf({ ...rest, entities: rows });
    editedAt = account.clock.now;
  }

  /** As the application does it: what the account has first, then what is new here. */
  async function sync() {
    try {
      await bringHere(copies);
      await saveThere(copies, true);
      const { assets } = await document;
      for (const { record } of assets) {
        account.mayFail();
        if (!places.has(record.id)) places.set(record.id, { url: "", key: `${record.id} from ${name}` });
      }
      await saveThere(copies, true);
    } catch (error) {
      if (!(error instanceof StudioApiError)) throw error;
      // The program may have ended at any step. It starts without the account.
      isStarting = true;
      await finishInstall(copies);
      isStarting = false;
    }
  }
  return { edit, sync, own, copies, read: () => document };
}

function checkWhole({ entities, assets, folders }: ProjectDocument) {
  const media = new Set(assets.map(({ record }) => record.id));
  const parents = new Map(folders.map(({ id, parentId }) => [id, parentId]));
  for (const { record } of assets)
    expect(parents.has(record.folderId!) || record.folderId === null).toBe(true);
  for (const id of parents.keys()) {
    let steps = 0;
    for (let at: string | null = id; at !== null; at = parents.get(at)!) {
      expect(parents.has(at)).toBe(true);
      expect(steps++).toBeLessThanOrEqual(parents.size);
    }
  }
  const tracks = entities.flatMap(({ ChildOf, KeyframeTrack }) =>
    KeyframeTrack ? [`${ChildOf} ${JSON.stringify(KeyframeTrack)}`] : [],
  );
  expect(new Set(tracks).size).toBe(tracks.length);
  const byEid = new Map(entities.map((row) => [row.eid, row]));
  expect(byEid.size).toBe(entities.length);
  for (const row of entities) {
    const path = new Set<number>();
    for (
      let at: EntityRow | undefined = row;
      at;
      at = at.ChildOf === undefined ? undefined : byEid.get(at.ChildOf)
    ) {
      expect(path.has(at.eid)).toBe(false);
      path.add(at.eid);
      if (at.ChildOf !== undefined) expect(byEid.has(at.ChildOf)).toBe(true);
    }
    if (row.AssetId) expect(media.has(row.AssetId as string)).toBe(true);
  }
}

async function liveThrough(seed: number, operations: number) {
  const random = createRandom(seed);
  const account = createAccount(random, { now: 1 });
  const devices = ["A", "B", "C", "D"]
    .slice(0, 2 + random.below(3))
    .map((name) => createDevice(name, account, random));
  for (let i = 0; i < operations * devices.length; i++) {
    account.clock.now += 1000;
    const device = random.oneOf(devices)!;
    await device.edit();
    if (random.next() < 0.2) await device.sync();
  }
  account.mayFail = () => {};
  for (let round = 0; round < 3; round++) for (const device of devices) await device.sync();
  const snapshots = await Promise.all(devices.map(({ copies }) => copies.readLocal()));
  expect(new Set(snapshots.map(({ sha256 }) => sha256)).size).toBe(1);
  const { document } = snapshots[0]!;
  // Each can load every file.
  for (const { document } of snapshots)
    for (const { remote } of document.assets) expect(remote).toBeDefined();
  checkWhole(document);
  // What only its own device changes must be there as it was left.
  const kept = new Map(document.entities.map((row) => [row.velkEntityId!, row.Kept]));
  for (const { own } of devices)
    for (const [id, value] of own) expect([id, kept.get(id)]).toEqual([id, value]);
}

/** The later ones once failed. `SYNC_SEEDS=100-200` tries others. */
const [first, last] = (process.env.SYNC_SEEDS ?? "").split("-").map(Number);
const SEEDS = last ? Array.from({ length: last - first! + 1 }, (_, i) => first! + i) : [1, 2, 3, 4, 180];
it("ends with equal projects on all devices, and loses nobody's work", async () => {
  for (const seed of SEEDS) {
    await liveThrough(seed, 100).catch((error) => {
      throw new Error(`Seed ${seed}: ${error.message}`, { cause: error });
    });
  }
});
