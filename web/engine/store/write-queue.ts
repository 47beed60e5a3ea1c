import { type EditorWorld, entityExists } from "@engine/world/core";
import { type EntityRow, serializeEntityRow } from "@engine/world/rows";
import { whenIdle } from "./idle";
import { type ProjectDatabase, writeTogether } from "./project-database";
import { reportSaved, reportSaveProblem } from "./save-state";
import { toStorageError } from "./storage-error";

const RETRY_AFTER_MS = [1000, 2000, 5000, 15_000];
/** How often an unfinished gesture is looked at again while its rows wait. */
const GESTURE_WAIT_MS = 250;

/**
 * Keeps the stored rows of one project current. Changes are gathered and written at idle moments, one
 * transaction a batch. The rows of an edit that is still going on (a drag, an import) wait until it is
 * complete: a page that dies leaves whole undo steps on disk, never half of one.
 */
export class WriteQueue {
  readonly puts = new Map<string, EntityRow>();
  readonly deletes = new Set<string>();
  isWriting = false;
  writeComplete: Promise<void> = Promise.resolve();
  writeError: Error | null = null;

  /** Entities that changed and whose rows aren't taken yet. */
  readonly #changed = new Set<number>();
  #world: EditorWorld | null = null;
  #rowsAreDue = false;
  #flushIsDue = false;
  #failures = 0;

  constructor(
    readonly projectId: string,
    private readonly openDatabase: () => Promise<ProjectDatabase>,
  ) {}

  get db(): Promise<ProjectDatabase> {
    return this.openDatabase();
  }

  get isEmpty(): boolean {
    return this.puts.size === 0 && this.deletes.size === 0 && this.#changed.size === 0;
  }

  /** The entity's stored data changed. */
  scheduleWrite(world: EditorWorld, eid: number): void {
    if (eid === 0) return;
    this.#world = world;
    this.deletes.delete(String(eid));
    this.#changed.add(eid);
    this.#takeRowsSoon();
  }

  /** The entity's row is to go. */
  scheduleDelete(world: EditorWorld, eid: number): void {
    if (eid === 0) return;
    this.#world = world;
    this.#changed.delete(eid);
    this.puts.delete(String(eid));
    this.deletes.add(String(eid));
    this.#takeRowsSoon();
  }

  /** One task often changes an entity many times: its row is taken once, when the task is over. */
  #takeRowsSoon() {
    if (this.#rowsAreDue) return;
    this.#rowsAreDue = true;
    queueMicrotask(() => {
      this.#rowsAreDue = false;
      if (this.#editIsOpen) setTimeout(() => this.#takeRowsSoon(), GESTURE_WAIT_MS);
      else {
        this.#takeRows();
        this.#flushWhenIdle();
      }
    });
  }

  get #editIsOpen() {
    return this.#world?.history.isTransacting ?? false;
  }

  #takeRows() {
    const world = this.#world;
    if (!world) return;
    for (const eid of this.#changed) {
      if (entityExists(world, eid)) this.puts.set(String(eid), serializeEntityRow(world, eid));
    }
    this.#changed.clear();
  }

  #flushWhenIdle(delayMs = 0) {
    if (this.#flushIsDue) return;
    this.#flushIsDue = true;
    whenIdle(() => {
      this.#flushIsDue = false;
      if (this.#editIsOpen && !this.isWriting) this.#takeRowsSoon();
      else void this.flush();
    }, delayMs);
  }

  /** Settles when the write that it started or joined has ended. Never rejects. */
  async flush(): Promise<void> {
    if (this.isWriting) return this.writeComplete;
    if (!this.#editIsOpen) this.#takeRows();
    if (this.puts.size === 0 && this.deletes.size === 0) return;
    this.isWriting = true;
    this.writeError = null;
    this.writeComplete = this.#write().finally(() => {
      this.isWriting = false;
    });
    return this.writeComplete;
  }

  async #write() {
    const rows = new Map(this.puts);
    const deletes = new Set(this.deletes);
    this.puts.clear();
    this.deletes.clear();
    try {
      await writeTogether(await this.db, ["entities"], function* (transaction) {
        const store = transaction.objectStore("entities");
        for (const row of rows.values()) yield store.put(row);
        for (const id of deletes) yield store.delete(id);
      });
      this.#failures = 0;
      reportSaved(this.projectId);
      if (!this.isEmpty) this.#flushWhenIdle();
    } catch (error) {
      // Newer states of the same entities win over those that failed.
      for (const [id, row] of rows) if (!this.puts.has(id) && !this.deletes.has(id)) this.puts.set(id, row);
      for (const id of deletes) if (!this.puts.has(id)) this.deletes.add(id);
      this.writeError = toStorageError(error);
      console.error("[engine] WriteQueue flush failed:", error);
      reportSaveProblem(this.projectId, this.writeError);
      const wait = RETRY_AFTER_MS[Math.min(this.#failures++, RETRY_AFTER_MS.length - 1)];
      this.#flushWhenIdle(wait);
    }
  }

  /** Settles when all is on disk, an edit that is still open included; rejects with the error of a failed write. */
  async drain(): Promise<void> {
    do {
      if (this.isWriting) await this.writeComplete;
      this.#takeRows();
      await this.flush();
      if (this.writeError) throw this.writeError;
    } while (this.isWriting || !this.isEmpty);
  }
}
