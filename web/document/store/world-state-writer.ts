import type { EditorWorld } from "@document/world/core";
import { travellingGround } from "./document";
import { whenIdle } from "./idle";
import type { EntityJournal } from "./journal/capture";
import {
  hearAnswer,
  type ProjectDatabase,
  WORLD_ROW_ID,
  type WorldRow,
  writeTogether,
} from "./project-database";
import { reportStorageProblem } from "./save-state";
import { retryDelayMs, toStorageError } from "./storage-error";

/** In CSS pixels. A canvas that has left the page keeps the size that it was given there. */
export function canvasSizeOf({ canvas }: EditorWorld): WorldRow["canvasSize"] {
  if (!canvas) return undefined;
  const box = canvas.getBoundingClientRect();
  const width = Number.parseFloat(canvas.style.width) || box.width;
  const height = Number.parseFloat(canvas.style.height) || box.height;
  return width && height ? { width, height } : undefined;
}

/** The view and the background as they are stored. */
function worldRowOf(world: EditorWorld): WorldRow {
  return {
    id: WORLD_ROW_ID,
    camera: { ...world.camera },
    canvasSize: canvasSizeOf(world),
    background: world.background,
    activeScene: world.selection.scene,
  };
}

/** Keeps the project's view and background stored: once an idle moment, however often the camera moves. */
export class WorldStateWriter {
  dirty: EditorWorld | null = null;
  isWriting = false;
  #writeComplete: Promise<void> = Promise.resolve();
  #flushIsDue = false;
  #failures = 0;
  readonly #listeners = new Set<() => void>();

  constructor(
    readonly projectId: string,
    private readonly openDatabase: () => Promise<ProjectDatabase>,
    private readonly journal: EntityJournal,
  ) {}

  get db(): Promise<ProjectDatabase> {
    return this.openDatabase();
  }

  schedule(world: EditorWorld): void {
    this.dirty = world;
    this.#flushWhenIdle();
    for (const listener of this.#listeners) listener();
  }

  /** Calls `listener` whenever the view or the background are going to be stored. Returns its remover. */
  onScheduled(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  #flushWhenIdle(delayMs = 0) {
    if (this.#flushIsDue) return;
    this.#flushIsDue = true;
    whenIdle(() => {
      this.#flushIsDue = false;
      void this.flush();
    }, delayMs);
  }

  /** Settles when the write that it started or joined has ended. Never rejects. */
  async flush(): Promise<void> {
    if (!this.isWriting && this.dirty) this.#writeComplete = this.#write(this.dirty);
    return this.#writeComplete;
  }

  async #write(world: EditorWorld) {
    this.isWriting = true;
    await this.write(world).catch((error) => console.error("[engine] WorldStateWriter flush failed:", error));
    this.isWriting = false;
    if (this.dirty) this.#flushWhenIdle();
  }

  /** Writes them now. Rejects when that fails; it is tried again later all the same. */
  async write(world: EditorWorld): Promise<void> {
    this.dirty = null;
    try {
      const database = await this.db;
      const before = await hearAnswer(database, database.get("world", WORLD_ROW_ID));
      const colour = before && travellingGround(before.background);
      const isOtherColour = before !== undefined && colour !== travellingGround(world.background);
      const change = isOtherColour ? await this.journal.captureColour() : null;
      await writeTogether(database, ["world", "journal"], function* (transaction) {
        yield transaction.objectStore("world").put(worldRowOf(world));
        for (const row of change?.puts ?? []) yield transaction.objectStore("journal").put(row);
      });
      change?.finish();
      this.#failures = 0;
      reportStorageProblem(this.projectId, "view", null);
    } catch (error) {
      const problem = toStorageError(error);
      reportStorageProblem(this.projectId, "view", problem);
      const delayMs = retryDelayMs(++this.#failures, problem);
      // The background belongs to the film.
      if (delayMs !== null) {
        this.dirty ??= world;
        this.#flushWhenIdle(delayMs);
      }
      throw problem;
    }
  }
}

/** The camera, the background or the open frame changed. */
export function saveWorldState(world: EditorWorld): void {
  world.store.worldState.schedule(world);
}
