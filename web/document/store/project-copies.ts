import { deleteDB } from "idb";
import { isOwnWork } from "./journal";
import { finishLater, projectTabLock, whenLetGo } from "./let-go";
import { clearPendingDeletion, markDeletionPending } from "./pending-deletions";
import {
  closeProjectDatabase,
  deleteProjectDatabase,
  openProjectDatabase,
  projectDatabaseName,
  readRows,
  writeTogether,
} from "./project-database";
import { isProjectId, newProjectId, SCRATCH_PROJECT_ID } from "./project-ids";
import {
  cancelProjectDeletion,
  deleteProjectEntry,
  getProjectEntry,
  listRecentProjects,
  type ProjectRegistryEntry,
  putProjectEntry,
} from "./registry";
import {
  claimProjectForAccount,
  clearProjectSyncState,
  getSyncState,
  lastLocalEditTime,
  listRemoteMappings,
  openBaseDatabase,
  putRemoteMappings,
  updateSyncState,
} from "./sync-state";

/** `gone` settles when nothing of the project is left here. */
type DeletionListener = (projectId: string, gone: Promise<void>) => void;
const deletionListeners = new Set<DeletionListener>();
/** Told when a person deletes a project here, so that its other copies can go as well. */
export function onProjectDeleted(listener: DeletionListener): () => void {
  deletionListeners.add(listener);
  return () => deletionListeners.delete(listener);
}

/** Deletes a project with all that this device holds of it. Settles when its database is gone. */
export async function deleteProject(id: string): Promise<void> {
  if (!isProjectId(id)) return;
  // The page may end at any moment, and the account must hear of it all the same.
  const userId = (await getSyncState(id).catch(() => undefined))?.userId;
  if (userId) markDeletionPending({ id, userId });
  try {
    await deleteProjectEntry(id);
  } catch (error) {
    clearPendingDeletion(id);
    cancelProjectDeletion(id);
    throw error;
  }
  const gone = deleteProjectDatabase(id);
  for (const listener of deletionListeners) listener(id, gone);
  await gone;
}

/** A listed project may be in the account alone. */
export async function isProjectOnDevice(id: string): Promise<boolean> {
  const name = projectDatabaseName(id);
  return (await indexedDB.databases()).some((database) => database.name === name);
}

/** Layers that this version can't read show nothing, and count all the same. */
async function countLocalProjectRows(id: string) {
  const database = await openProjectDatabase(id);
  const countIn = async (store: "entities" | "assets" | "folders") =>
    (await database.getAllKeys(store)).length;
  const [entities, assets, folders] = await Promise.all([
    countIn("entities"),
    countIn("assets"),
    countIn("folders"),
  ]);
  return { entities, assets, folders };
}

/** Whether this device has changes of a project that never reached the account. */
export async function hasUnsavedWork(projectId: string): Promise<boolean> {
  const state = await getSyncState(projectId);
  if (!state?.syncedVersion) return isProjectOnDevice(projectId);
  const editedAt = await lastLocalEditTime(projectId);
  return editedAt !== undefined && editedAt > Date.parse(state.syncedAt);
}

/** Of a copy that is compared with the account's in full, and never passes for the newest one. */
const UNSYNCED = { syncedVersion: 0, syncedHash: "", syncedContent: undefined, syncedFiles: undefined };

/** The browser may have cleared a project's database, which a page may have made anew since: what was synced is gone. */
export async function forgetLostCopy(id: string): Promise<void> {
  const { syncedVersion = 0, syncedContent } = (await getSyncState(id)) ?? {};
  if (syncedVersion === 0) return;
  const isEmptied = async () => {
    if (!syncedContent?.entities || (await hasUnsavedWork(id))) return false;
    return (await countLocalProjectRows(id)).entities === 0;
  };
  if (!(await isProjectOnDevice(id)) || (await isEmptied())) await updateSyncState(id, UNSYNCED);
}

/** Frees a project's database; the project stays listed and comes back from the account when it is opened. */
export async function unloadProject(id: string): Promise<void> {
  // Whatever ends this half-way leaves no empty copy.
  await updateSyncState(id, UNSYNCED);
  await closeProjectDatabase(id);
  await deleteDB(projectDatabaseName(id));
  await (await openBaseDatabase()).delete("bases", id);
}

/**
 * Gives up a project that was deleted on another device. Work that only this device has stays, as a copy, which is
 * answered. Null: it is open in some tab, and stays for now.
 */
export async function giveUpProject(id: string): Promise<{ copy: ProjectRegistryEntry | null } | null> {
  return navigator.locks.request(projectTabLock(id), { ifAvailable: true }, async (lock) => {
    if (!lock) return null;
    const name = (await getProjectEntry(id))?.name ?? "";
    // It takes the place of what is gone: one that is called a copy already stays one.
    const copyName = COPY.test(name) ? name : copyNameOf(name, new Set());
    const copy = (await hasUnsavedWork(id)) ? await duplicateProject(id, copyName) : null;
    // What is known of the account goes first: there is nothing to delete there any more.
    await clearProjectSyncState(id);
    await deleteProject(id);
    return { copy };
  });
}

/** Whether there are changes here that nobody else has heard of. */
async function hasUnheardWork(id: string): Promise<boolean> {
  if (!(await isProjectOnDevice(id))) return false;
  return (await (await openProjectDatabase(id)).getAll("journal")).some(isOwnWork);
}

/**
 * Gives a person back what only this device has of a project that they may no longer change: in a copy, which is answered.
 * The project itself comes anew from the account. Null: there is nothing, or it is open in some tab.
 */
export async function giveBackWork(id: string): Promise<ProjectRegistryEntry | null> {
  return navigator.locks.request(projectTabLock(id), { ifAvailable: true }, async (lock) => {
    if (!lock || !(await hasUnheardWork(id))) return null;
    const copy = await duplicateProject(id);
    if (copy) await unloadProject(id);
    return copy;
  });
}

/** Forgets all that this device holds of a project, as if it had never been here. Its files are the caller's. */
export async function dropProjectDatabase(id: string): Promise<void> {
  await closeProjectDatabase(id);
  await deleteDB(projectDatabaseName(id));
  await clearProjectSyncState(id);
}

/** Clears away what opening a project left behind, if nobody ever made anything of it. */
export const discardUnusedProject = (id: string): Promise<void> => finishLater(id, discard(id));

async function discard(id: string) {
  if (!isProjectId(id) || (await getProjectEntry(id))) return;
  if (Object.values(await countLocalProjectRows(id)).some((count) => count > 0)) return;
  await closeProjectDatabase(id);
  await deleteDB(projectDatabaseName(id));
}

const COPIED_STORES = ["entities", "assets", "folders", "fonts"] as const;

const COPY = / \(Copy(?: \d+)?\)$/;
/** "Film (Copy)", then "Film (Copy 2)", also for a copy of a copy. */
function copyNameOf(name: string, taken: ReadonlySet<string>): string {
  const original = name.replace(COPY, "");
  for (let number = 1; ; number++) {
    const next = `${original} (Copy${number > 1 ? ` ${number}` : ""})`;
    if (!taken.has(next)) return next;
  }
}

/** A copy under a name that says so, or another one; null when the project isn't on this device. */
export async function duplicateProject(id: string, name?: string): Promise<ProjectRegistryEntry | null> {
  const entry = await getProjectEntry(id);
  if (!entry || id === SCRATCH_PROJECT_ID) return null;
  await whenLetGo(id);
  // Opening its database would make an empty one.
  if (!(await isProjectOnDevice(id))) return null;
  const copyId = newProjectId();
  const now = new Date().toISOString();
  const source = await openProjectDatabase(id);
  const records = await Promise.all(COPIED_STORES.map((name) => readRows(source, name)));
  try {
    await writeTogether(await openProjectDatabase(copyId), [...COPIED_STORES], function* (transaction) {
      for (const [i, name] of COPIED_STORES.entries()) {
        for (const row of (records[i]?.rows ?? []) as never[]) yield transaction.objectStore(name).put(row);
      }
    });
  } catch (error) {
    await deleteProjectDatabase(copyId);
    throw error;
  }
  await carryBookkeeping(id, copyId);
  const copy: ProjectRegistryEntry = {
    id: copyId,
    name:
      name ??
      copyNameOf(
        entry.name,
        new Set((await listRecentProjects(Number.POSITIVE_INFINITY)).map((one) => one.name)),
      ),
    createdAt: now,
    lastAccessedAt: now,
    ...(entry.thumbnail ? { thumbnail: entry.thumbnail, velkThumbnailAt: now } : {}),
    // The layers keep their durable ids.
    ...(entry.velkThumbnailScene && {
      velkThumbnailScene: entry.velkThumbnailScene,
      ...(entry.velkThumbnailFrame !== undefined && { velkThumbnailFrame: entry.velkThumbnailFrame }),
    }),
  };
  await putProjectEntry(copy);
  return copy;
}

async function carryBookkeeping(id: string, copyId: string) {
  try {
    const mappings = await listRemoteMappings(id);
    await putRemoteMappings(Array.from(mappings.values(), (row) => ({ ...row, projectId: copyId })));
  } catch (error) {
    console.warn("[velk/registry] could not carry media mappings to the duplicate", error);
  }
  try {
    const userId = (await getSyncState(id))?.userId;
    if (userId) await claimProjectForAccount(copyId, userId);
  } catch (error) {
    console.warn("[velk/registry] could not claim the duplicate for its account", error);
  }
}
