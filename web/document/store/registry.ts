import type { DBSchema, IDBPDatabase } from "idb";
import { createSignal } from "solid-js";
import { generateProjectName, getDefaultProjectName } from "./names";
import { isProjectId, newProjectId } from "./project-ids";
import { getSyncState, updateSyncState } from "./sync-state";
import { announceThumbnailChange } from "./thumbnail-changes";
import { shareDatabase } from "./tolerant-database";

export interface ProjectRegistryEntry {
  id: string;
  name: string;
  /** ISO times. */
  createdAt: string;
  lastAccessedAt: string;
  thumbnail?: Blob;
  /** Durable id of the scene that the thumbnail shows, when the person chose one. */
  velkThumbnailScene?: string;
  /** The frame of it that they saw then. Absent in entries of an earlier version. */
  velkThumbnailFrame?: number;
  velkThumbnailAt?: string;
  /** The cloud time of the copy that equals the thumbnail. */
  velkThumbnailCloudAt?: string;
}

interface MediaDirectory {
  id: string;
  name: string;
  lastAccessedAt: string;
  handle: FileSystemDirectoryHandle;
}

interface RegistrySchema extends DBSchema {
  directories: {
    key: string;
    value: MediaDirectory;
    indexes: { "by-name": string; "by-last-accessed": string };
  };
  projects: {
    key: string;
    value: ProjectRegistryEntry;
    indexes: { "by-name": string; "by-last-accessed": string };
  };
}

const DATABASE = "global-db";

const openRegistry = shareDatabase<RegistrySchema>({
  name: DATABASE,
  version: 1,
  requiredStores: ["directories", "projects"],
  upgrade(database) {
    for (const name of ["directories", "projects"] as const) {
      if (database.objectStoreNames.contains(name)) continue;
      const store = database.createObjectStore(name, { keyPath: "id" });
      store.createIndex("by-name", "name");
      store.createIndex("by-last-accessed", "lastAccessedAt");
    }
  },
});

const [revision, setRevision] = createSignal(0);
/** Grows with every change that this page makes to the list of projects. Reactive. */
export const projectRegistryRevision = revision;
const changed = () => setRevision((count) => count + 1);
/** For what lists show of a project and the registry doesn't hold, such as whose it is. */
export const announceProjectChange = changed;

const now = () => new Date().toISOString();

/** Reads an entry and writes what `change` makes of it in one transaction; null leaves it alone. */
async function updateEntry(
  id: string,
  change: (entry: ProjectRegistryEntry | undefined) => ProjectRegistryEntry | null,
): Promise<ProjectRegistryEntry | null> {
  if (!isProjectId(id) || beingDeleted.has(id)) return null;
  const transaction = (await openRegistry()).transaction("projects", "readwrite");
  const next = change(await transaction.store.get(id));
  if (next) await transaction.store.put(next);
  await transaction.done;
  if (next) changed();
  return next;
}

/** Only these fields of an entry outlive a rewrite. */
const KEPT_FIELDS = [
  "thumbnail",
  "velkThumbnailScene",
  "velkThumbnailFrame",
  "velkThumbnailAt",
  "velkThumbnailCloudAt",
] as const;

function entryFrom(
  entry: ProjectRegistryEntry | undefined,
  fields: Pick<ProjectRegistryEntry, "id" | "name">,
): ProjectRegistryEntry {
  const next: ProjectRegistryEntry = {
    ...fields,
    createdAt: entry?.createdAt ?? now(),
    lastAccessedAt: now(),
  };
  for (const key of KEPT_FIELDS) {
    if (entry?.[key] !== undefined) Object.assign(next, { [key]: entry[key] });
  }
  return next;
}

/** Marks the project as opened now; an unknown one is registered only with `create`. */
export async function touchProject(id: string, create = false): Promise<void> {
  const name = create ? await getProjectName(id) : "";
  await updateEntry(id, (entry) =>
    entry || create ? entryFrom(entry, { id, name: entry?.name ?? name }) : null,
  );
}

export async function createProject(name?: string): Promise<ProjectRegistryEntry> {
  const id = newProjectId();
  const entry = entryFrom(undefined, { id, name: name?.trim() || generateProjectName(await namesInUse()) });
  await putProjectEntry(entry);
  return entry;
}

export async function putProjectEntry(entry: ProjectRegistryEntry): Promise<void> {
  await (await openRegistry()).put("projects", entry);
  changed();
}

/** Lists a project that came from elsewhere, unless it is known here. */
export async function addProjectEntry(entry: ProjectRegistryEntry): Promise<boolean> {
  return (await updateEntry(entry.id, (known) => (known ? null : entry))) !== null;
}

/** Takes over a name that was given elsewhere, which no other copy has to learn. */
export async function adoptProjectName(id: string, name: string): Promise<void> {
  await updateEntry(id, (entry) => (entry && entry.name !== name ? { ...entry, name } : null));
}

export async function getProjectEntry(id: string): Promise<ProjectRegistryEntry | null> {
  if (!isProjectId(id)) return null;
  return (await (await openRegistry()).get("projects", id)) ?? null;
}

export async function getProjectName(id: string): Promise<string> {
  // Read at one moment: a project that is listed just then would take its own name for somebody else's.
  const entries = await (await openRegistry()).getAll("projects");
  const names = new Set(entries.map(({ name }) => name));
  return entries.find((entry) => entry.id === id)?.name ?? getDefaultProjectName(id, names);
}

async function namesInUse(): Promise<Set<string>> {
  return new Set((await (await openRegistry()).getAll("projects")).map(({ name }) => name));
}

type RenameListener = (id: string, name: string) => void;
const renameListeners = new Set<RenameListener>();
/** Told of the renames of registered projects, which other copies of the project have to learn. */
export function onProjectRenamed(listener: RenameListener): () => void {
  renameListeners.add(listener);
  return () => renameListeners.delete(listener);
}

export async function renameProject(id: string, name: string): Promise<void> {
  let wasRegistered = false;
  // Before lists hear of it: they ask the account, which still has the old name.
  const isInAccount = !beingDeleted.has(id) && (await getSyncState(id).catch(() => undefined))?.userId;
  if (isInAccount) await updateSyncState(id, { pendingName: name, pendingNameAt: new Date().toISOString() });
  await updateEntry(id, (entry) => {
    wasRegistered = entry !== undefined;
    // Whoever names it hasn't opened it.
    return entry ? { ...entry, name } : entryFrom(entry, { id, name });
  });
  if (wasRegistered) for (const listener of renameListeners) listener(id, name);
}

/** The most recently opened first. */
export async function listRecentProjects(limit = 10): Promise<ProjectRegistryEntry[]> {
  // One after the other they would take much longer.
  const oldestFirst = await (await openRegistry()).getAllFromIndex("projects", "by-last-accessed");
  return oldestFirst.reverse().slice(0, limit);
}

/** `cloudTime` names the cloud copy that this very picture came from. */
export async function setProjectThumbnail(id: string, thumbnail: Blob, cloudTime?: string): Promise<void> {
  const entry = await updateEntry(id, (entry) => {
    if (!entry) return null;
    const { velkThumbnailCloudAt: _, ...rest } = entry;
    const cloud = cloudTime ? { velkThumbnailCloudAt: cloudTime } : {};
    return { ...rest, thumbnail, velkThumbnailAt: cloudTime ?? now(), ...cloud };
  });
  if (entry) announceThumbnailChange(id);
}

export async function markThumbnailInCloud(id: string, takenAt: string, cloudTime: string): Promise<void> {
  await updateEntry(id, (entry) =>
    entry?.thumbnail && entry.velkThumbnailAt === takenAt
      ? { ...entry, velkThumbnailCloudAt: cloudTime }
      : null,
  );
}

export async function setThumbnailScene(id: string, scene?: string, frame?: number): Promise<void> {
  await updateEntry(id, (entry) => {
    if (!entry) return null;
    const { velkThumbnailScene: _, velkThumbnailFrame: __, ...rest } = entry;
    const shown = frame === undefined ? {} : { velkThumbnailFrame: frame };
    return scene ? { ...rest, velkThumbnailScene: scene, ...shown } : rest;
  });
}

export async function getProjectThumbnail(id: string): Promise<Blob | null> {
  return (await getProjectEntry(id))?.thumbnail ?? null;
}

/** Projects on their way out: a late save, thumbnail or rename must not register them again. */
const beingDeleted = new Set<string>();
export const isProjectBeingDeleted = (id: string) => beingDeleted.has(id);
/** Says so before the deletion, for a project that is open and has to be left first. */
export const announceProjectDeletion = (id: string) => void beingDeleted.add(id);
export const cancelProjectDeletion = (id: string) => void beingDeleted.delete(id);

const [deletedElsewhere, setDeletedElsewhere] = createSignal<ReadonlySet<string>>(new Set());
/** Another tab deleted the project while this one had it open. Reactive. */
export const wasDeletedElsewhere = (id: string) => deletedElsewhere().has(id);
export function noteDeletionElsewhere(id: string): void {
  beingDeleted.add(id);
  setDeletedElsewhere((known) => (known.has(id) ? known : new Set(known).add(id)));
}

export async function deleteProjectEntry(id: string): Promise<void> {
  beingDeleted.add(id);
  await (await openRegistry()).delete("projects", id);
  changed();
}

/** The folder chosen last for media files; without one, the page's private file system. */
export async function getMediaRootDirectory(): Promise<FileSystemDirectoryHandle> {
  const index = (await openRegistry()).transaction("directories").store.index("by-last-accessed");
  const newest = await index.openCursor(null, "prev");
  return newest?.value.handle ?? navigator.storage.getDirectory();
}

/**
 * For reconciling: runs `operation` on the registry if this device has one, and answers `fallback` when it
 * hasn't or when the operation fails.
 */
export async function withProjectRegistry<T>(
  operation: (database: IDBPDatabase<RegistrySchema>) => Promise<T>,
  fallback: T,
): Promise<T> {
  try {
    const known = await indexedDB.databases();
    if (!known.some(({ name }) => name === DATABASE)) return fallback;
    const database = await openRegistry();
    return database.objectStoreNames.contains("projects") ? await operation(database) : fallback;
  } catch (error) {
    console.warn("[velk/cloud] project registry unavailable", error);
    return fallback;
  }
}
