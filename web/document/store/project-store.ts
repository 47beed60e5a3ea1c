import { setFontRecordWriter } from "@document/fonts";
import type { EditorWorld } from "@document/world/core";
import type { EntityRow } from "@document/world/rows";
import { pause } from "@ground/basics";
import { EntityJournal } from "./journal/capture";
import { finishLater } from "./let-go";
import { openProjectDatabase, type ProjectDatabase } from "./project-database";
import { retryDelayMs, toStorageError } from "./storage-error";
import { WorldStateWriter } from "./world-state-writer";
import { WriteQueue } from "./write-queue";

export interface ProjectStore {
  readonly db: Promise<ProjectDatabase>;
  readonly queue: WriteQueue;
  readonly worldState: WorldStateWriter;
}

/** Stores that may hold unsaved work: a page that is left or hidden writes them at once. */
const stores = new Set<WeakRef<ProjectStore>>();

export function createProjectStore(projectId: string): ProjectStore {
  const open = () => openProjectDatabase(projectId);
  const queue = new WriteQueue(projectId, open);
  const store: ProjectStore = {
    get db() {
      return open();
    },
    queue,
    worldState: new WorldStateWriter(projectId, open, queue.journal),
  };
  stores.add(new WeakRef(store));
  return store;
}

/** Notes that the account has these layers of a project, which were read at `savedAt`. */
export async function checkpointEntityJournal(
  projectId: string,
  rows: readonly EntityRow[],
  savedAt: number,
): Promise<void> {
  try {
    for (const reference of stores) {
      const queue = reference.deref()?.queue;
      if (queue?.projectId === projectId && !queue.isClosed) return await queue.checkpoint(rows, savedAt);
    }
    await new EntityJournal(projectId, () => openProjectDatabase(projectId)).checkpoint(rows, savedAt);
  } catch (error) {
    console.error("[velk/collaboration] could not checkpoint the saved entity graph", error);
  }
}

/** All that the project holds is on disk, its view included. Rejects when it can't be written. */
export const saveProjectNow = (world: EditorWorld): Promise<void> =>
  finishLater(world.projectId, saveAll(world));

/**
 * Saves a project that the page leaves, however often it takes: the changes are nowhere else. Until then nobody
 * gets to read the project.
 */
export function saveLeftProject(world: EditorWorld): Promise<void> {
  (world.store as ProjectStore).queue.close();
  return finishLater(world.projectId, saveAtLast(world));
}

async function saveAtLast(world: EditorWorld) {
  for (let failures = 1; ; failures++) {
    try {
      return await saveAll(world);
    } catch (error) {
      const delayMs = retryDelayMs(failures, toStorageError(error));
      if (delayMs === null) throw error;
      await pause(delayMs);
    }
  }
}

async function saveAll(world: EditorWorld) {
  await world.store.queue.drain();
  // Worlds that store nothing have no database.
  if (await world.store.db) await (world.store as ProjectStore).worldState.write(world);
}

function flushAll(isEnd = false) {
  for (const reference of stores) {
    const store = reference.deref();
    if (store) {
      if (isEnd) store.queue.flushAtEnd();
      else void store.queue.flush();
      void store.worldState.flush();
    } else stores.delete(reference);
  }
}

if (typeof document !== "undefined") {
  document.addEventListener("visibilitychange", () => document.visibilityState === "hidden" && flushAll());
  addEventListener("pagehide", () => flushAll(true));
}

setFontRecordWriter((world, { source }) => world.store.queue.scheduleMedia(world, "fonts", source));
