import type { EditorWorld } from "@engine/world/core";
import { whenIdle } from "./idle";
import { type ProjectDatabase, WORLD_ROW_ID, type WorldRow } from "./project-database";
import { retryDelayMs } from "./retry";
import { reportStorageProblem } from "./save-state";
import { toStorageError } from "./storage-error";

/** The view and the background as they are stored. */
export function worldRowOf(world: EditorWorld): WorldRow {
  return {
    id: WORLD_ROW_ID,
    camera: { ...world.camera },
    background: world.background,
    activeScene: world.selection.scene,
  };
}

/** Keeps the project's view and background stored: once an idle moment, however often the camera moves. */
export class WorldStateWriter {
  dirty: EditorWorld | null = null;
  isWriting = false;
  #failures = 0;

  constructor(
    readonly projectId: string,
    private readonly openDatabase: () => Promise<ProjectDatabase>,
  ) {}

  get db(): Promise<ProjectDatabase> {
    return this.openDatabase();
  }

  schedule(world: EditorWorld): void {
    const wasWaiting = this.dirty !== null;
    this.dirty = world;
    if (!wasWaiting) whenIdle(() => void this.flush());
  }

  /** Never rejects. */
  async flush(): Promise<void> {
    const world = this.dirty;
    if (this.isWriting || !world) return;
    this.dirty = null;
    this.isWriting = true;
    let delayMs: number | null = 0;
    try {
      await (await this.db).put("world", worldRowOf(world));
      this.#failures = 0;
      reportStorageProblem(this.projectId, "view", null);
    } catch (error) {
      console.error("[engine] WorldStateWriter flush failed:", error);
      const problem = toStorageError(error);
      reportStorageProblem(this.projectId, "view", problem);
      delayMs = retryDelayMs(++this.#failures, problem);
      // The background belongs to the film.
      this.dirty ??= world;
    }
    this.isWriting = false;
    if (this.dirty && delayMs !== null) whenIdle(() => void this.flush(), delayMs);
  }
}

/** The camera or the background changed. */
export function saveWorldState(world: EditorWorld): void {
  world.store.worldState.schedule(world);
}
