import type { AssetRecord } from "@document/sources";
import type { FontRecord, MediaFolder } from "@document/world/core";
import type { Affine } from "@document/world/geometry";
import type { EntityRow } from "@document/world/rows";
import { type DBSchema, deleteDB, type IDBPDatabase, type IDBPTransaction, openDB } from "idb";
import type { JournalRow } from "./journal/capture";
import { upgradeEntityRows } from "./migrations";
import { SCRATCH_PROJECT_ID } from "./project-ids";
import { getProjectEntry, noteDeletionElsewhere } from "./registry";
import { reportStorageProblem } from "./save-state";
import { StorageError, toStorageError } from "./storage-error";

const PROJECT_DATABASE_VERSION = 9;
export const WORLD_ROW_ID = "world";

export interface WorldRow {
  id: typeof WORLD_ROW_ID;
  camera?: Affine;
  /** CSS pixels of the canvas that the camera was for. */
  canvasSize?: { width: number; height: number };
  background?: number;
  activeScene?: number | null;
}

export interface ProjectSchema extends DBSchema {
  entities: { key: string; value: EntityRow };
  assets: { key: string; value: AssetRecord };
  folders: { key: string; value: MediaFolder };
  fonts: { key: string; value: FontRecord };
  world: { key: string; value: WorldRow };
  journal: { key: string; value: JournalRow };
}

/** What makes up a project. Beside it stands the journal, which tells what of it others know. */
export type ProjectStoreName = "entities" | "assets" | "folders" | "fonts" | "world";
export const PROJECT_STORES: readonly ProjectStoreName[] = [
  "entities",
  "assets",
  "folders",
  "fonts",
  "world",
];
const keyPathOf = (store: ProjectStoreName | "journal") => (store === "fonts" ? "source" : "id");

/** What the application uses of a project's database; the scratch project's stands in memory. */
export type ProjectDatabase = Pick<
  IDBPDatabase<ProjectSchema>,
  "get" | "getAll" | "getAllKeys" | "put" | "delete" | "transaction" | "close"
>;

export const projectDatabaseName = (projectId: string) => `db-v2-${projectId}`;

const open = new Map<string, Promise<ProjectDatabase>>();
/** Deleted projects: opening one again would bring it back, empty. */
const deleted = new Set<string>();

/**
 * The project's database, opened once a page. A connection that the browser ended, or that another tab needs
 * closed, is forgotten, so that the next call opens a fresh one.
 */
export function openProjectDatabase(
  projectId: string,
  version = PROJECT_DATABASE_VERSION,
): Promise<ProjectDatabase> {
  const name = projectDatabaseName(projectId);
  const inMemory = projectId === SCRATCH_PROJECT_ID;
  const key = `${name}@${inMemory ? "memory" : version}`;
  const known = open.get(key);
  if (known) return known;
  if (deleted.has(projectId)) return Promise.reject(new StorageError("deleted"));
  const forget = () => {
    if (open.get(key) === opening) open.delete(key);
  };
  const opening: Promise<ProjectDatabase> = inMemory
    ? Promise.resolve(createMemoryProjectDatabase())
    : connect(projectId, name, version, forget);
  open.set(key, opening);
  opening.catch(forget);
  return opening;
}

async function connect(projectId: string, name: string, version: number, forget: () => void) {
  try {
    return await openDB<ProjectSchema>(name, version, {
      async upgrade(database, oldVersion, _newVersion, transaction) {
        for (const store of [...PROJECT_STORES, "journal" as const]) {
          if (!database.objectStoreNames.contains(store)) {
            database.createObjectStore(store, { keyPath: keyPathOf(store) });
          }
        }
        if (oldVersion > 0) await upgradeEntityRows(transaction.objectStore("entities"), oldVersion);
      },
      blocked() {
        console.warn(`[velk] ${name} can't be upgraded while another tab holds it open`);
        reportStorageProblem(projectId, "database", new StorageError("blocked"));
      },
      blocking(_current, blockedVersion, event) {
        forget();
        (event.target as IDBDatabase).close();
        if (blockedVersion !== null) return;
        deleted.add(projectId);
        void getProjectEntry(projectId).then((entry) => {
          // One that is still listed only left this device, to make room.
          if (entry) deleted.delete(projectId);
          else noteDeletionElsewhere(projectId);
        });
      },
      terminated: forget,
    });
  } catch (error) {
    throw toStorageError(error);
  } finally {
    reportStorageProblem(projectId, "database", null);
  }
}

/** Closes this page's connections to a project, so that its database can be deleted or replaced. */
export async function closeProjectDatabase(projectId: string): Promise<void> {
  const prefix = `${projectDatabaseName(projectId)}@`;
  for (const [key, opening] of open) {
    if (!key.startsWith(prefix)) continue;
    open.delete(key);
    (await opening.catch(() => null))?.close();
  }
}

/** Deletes a project's database, once this page's connections are closed; other tabs close theirs when told. */
export async function deleteProjectDatabase(projectId: string): Promise<void> {
  deleted.add(projectId);
  try {
    await closeProjectDatabase(projectId);
    await deleteDB(projectDatabaseName(projectId));
  } catch (error) {
    deleted.delete(projectId);
    throw error;
  }
}

/** The scratch project's database: gone with the page. */
export function createMemoryProjectDatabase(): ProjectDatabase {
  type StoreName = ProjectStoreName | "journal";
  const names: StoreName[] = [...PROJECT_STORES, "journal"];
  const stores = new Map(names.map((name) => [name, new Map<string, unknown>()]));
  const rows = (store: StoreName) => stores.get(store)!;
  const put = async (store: StoreName, record: Record<string, unknown>) => {
    const key = String(record[keyPathOf(store)]);
    rows(store).set(key, record);
    return key;
  };
  const remove = async (store: StoreName, key: string) => void rows(store).delete(key);
  const memory = {
    get: async (store: StoreName, key: string) => rows(store).get(key),
    getAll: async (store: StoreName) => [...rows(store).values()],
    getAllKeys: async (store: StoreName) => [...rows(store).keys()],
    put,
    delete: remove,
    transaction: (name: StoreName) => ({
      store: { getAll: (range?: IDBKeyRange) => (range ? [] : memory.getAll(name)) },
      objectStore: (store: StoreName) => ({
        put: (record: Record<string, unknown>) => put(store, record),
        delete: (key: string) => remove(store, key),
        clear: async () => rows(store).clear(),
      }),
      done: Promise.resolve(),
      abort() {},
    }),
    close() {},
  };
  return memory as unknown as ProjectDatabase;
}

type Row<Name extends ProjectStoreName> = ProjectSchema[Name]["value"];

/**
 * All that can be read of a store, and the keys of what the browser has lost. `take` makes of each record what the caller
 * wants of it, while others are still being read; as some may come twice, it changes nothing else.
 */
export async function readRows<Name extends ProjectStoreName, Taken = Row<Name>>(
  database: ProjectDatabase,
  name: Name,
  take = (row: Row<Name>) => row as Taken,
): Promise<{ rows: Taken[]; lostKeys: string[] }> {
  try {
    return { rows: await readInParts(database, name, take), lostKeys: [] };
  } catch (error) {
    // One lost value fails them all: the others come one by one.
    const keys = await database.getAllKeys(name);
    const read = async (key: string) => {
      const row = await database.get(name, key);
      return row ? [take(row)] : [];
    };
    const results = await Promise.allSettled(keys.map(read));
    if (results.every(({ status }) => status === "rejected")) throw error;
    console.error(`[velk] some records of "${name}" can't be read any more`, error);
    return {
      rows: results.flatMap((result) => (result.status === "fulfilled" ? result.value : [])),
      lostKeys: keys.filter((_, at) => results[at]?.status === "rejected"),
    };
  }
}

/** So many are read in one go. */
const FEW_ROWS = 250;
/** Where parts of a larger store begin: most keys are numbers. The browser takes longer for thousands of rows at once. */
const PART_KEYS = Array.from({ length: 45 }, (_, at) => String(10 + 2 * at));

async function readInParts<Name extends ProjectStoreName, Taken>(
  database: ProjectDatabase,
  name: Name,
  take: (row: Row<Name>) => Taken,
): Promise<Taken[]> {
  const { store, done } = database.transaction(name);
  done.catch(() => {});
  const first = await store.getAll(undefined, FEW_ROWS);
  if (first.length < FEW_ROWS) return first.map(take);
  const last = (first.at(-1) as unknown as Record<string, string>)[keyPathOf(name)];
  const edges = [last, ...PART_KEYS.filter((key) => key > last)];
  // Asked for together: otherwise browser and page wait for each other.
  const others = edges.map(async (from, at) => {
    const isAfter = from === last;
    const to = edges[at + 1];
    const range = to ? IDBKeyRange.bound(from, to, isAfter, true) : IDBKeyRange.lowerBound(from, isAfter);
    return (await store.getAll(range)).map(take);
  });
  return [first.map(take), ...(await Promise.all(others))].flat();
}

export type WriteTransaction<Names extends (ProjectStoreName | "journal")[]> = IDBPTransaction<
  ProjectSchema,
  Names,
  "readwrite"
>;

/**
 * The browser brings what is written to the disk itself only once nothing has been written for a second. While somebody
 * edits without a pause, it is asked to do so in this time: hardly more can be lost when the power goes.
 */
const LASTING_EVERY_MS = 2000;
/** A busy disk takes seconds for it, in which the browser writes nothing else. So it may take up this part of the time. */
const MOST_OF_TIME = 0.1;
/** Stands in no database: what is written and removed at once makes the browser wait for the disk. */
const LASTING_ID = "lasting";
const lastingAt = new WeakMap<ProjectDatabase, number>();

/**
 * Brings to the disk what was written, beside whatever is written next: a page that waited for it would lose that if it
 * ended.
 */
async function makeLasting(database: ProjectDatabase): Promise<void> {
  const now = performance.now();
  const at = lastingAt.get(database);
  if (at === undefined) lastingAt.set(database, now + LASTING_EVERY_MS);
  if (at === undefined || now < at) return;
  lastingAt.set(database, Number.POSITIVE_INFINITY);
  try {
    const transaction = database.transaction("world", "readwrite", { durability: "strict" });
    const store = transaction.objectStore("world");
    await Promise.all([store.put({ id: LASTING_ID } as never), store.delete(LASTING_ID), transaction.done]);
  } catch {
    // Whoever writes next hears what is wrong.
  } finally {
    const end = performance.now();
    lastingAt.set(database, end + Math.max(LASTING_EVERY_MS, (end - now) / MOST_OF_TIME));
  }
}

/** A busy disk takes seconds; whoever hears nothing for so long never will. */
const LONGEST_WAIT_MS = 30_000;

/**
 * What a database answers. On a full disk the browser may lose a question without a word, and whatever comes after it on
 * the same connection: then this rejects, and whoever asks next opens another one.
 */
export async function hearAnswer<T>(database: ProjectDatabase, answer: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const silence = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new StorageError("closed")), LONGEST_WAIT_MS);
  });
  try {
    return await Promise.race([answer, silence]);
  } catch (error) {
    if (error instanceof StorageError) await leaveConnection(database);
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

async function leaveConnection(database: ProjectDatabase) {
  for (const [key, opening] of open) {
    if ((await opening.catch(() => null)) === database && open.get(key) === opening) open.delete(key);
  }
  database.close();
}

/** So long the requests of one transaction may keep the page from anything else. */
const TURN_MS = 8;

/**
 * Runs requests that belong together: all of them are written, or none. `request` yields each as it makes it,
 * so that those made before a failure are known. With `inTurns` the page can do other things between thousands of
 * them; one that ends meanwhile loses them all.
 */
export async function writeTogether<Names extends (ProjectStoreName | "journal")[]>(
  database: ProjectDatabase,
  stores: Names,
  request: (transaction: WriteTransaction<Names>) => Iterable<Promise<unknown>>,
  inTurns = false,
): Promise<void> {
  const transaction = database.transaction(stores, "readwrite") as WriteTransaction<Names>;
  const pending: Promise<unknown>[] = [transaction.done];
  const ignore = () => {};
  transaction.done.catch(ignore);
  try {
    let turnBegan = performance.now();
    for (const made of request(transaction)) {
      made.catch(ignore);
      pending.push(made);
      if (!inTurns || performance.now() - turnBegan < TURN_MS) continue;
      // The transaction stays open for what is asked right after an answer.
      await hearAnswer(database, made);
      turnBegan = performance.now();
    }
    // A page that ends before the last answer came would otherwise lose them all.
    transaction.commit?.();
    await hearAnswer(database, Promise.all(pending));
    void makeLasting(database);
  } catch (error) {
    // A request that could not even be made would let the others commit by themselves.
    try {
      transaction.abort();
    } catch {
      // It has ended already.
    }
    if (!(error instanceof StorageError)) await transaction.done.catch(() => {});
    // The requests only hear that it was aborted.
    throw transaction.error ?? error;
  }
}
