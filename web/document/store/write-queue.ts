import { EditorTool, type EditorWorld, queryEntities } from "@document/world/core";
import type { EntityRow } from "@document/world/rows";
import { createSignal } from "solid-js";
import { whenIdle } from "./idle";
import { EntityJournal } from "./journal/capture";
import { type Batch, type MediaStore, PendingChanges } from "./pending-changes";
import { type ProjectDatabase, type WriteTransaction, writeTogether } from "./project-database";
import { reportStorageProblem } from "./save-state";
import { retryDelayMs, type StorageError, toStorageError } from "./storage-error";

/** How often an unfinished gesture is looked at again while its rows wait. */
const GESTURE_WAIT_MS = 50;
/** How long a busy page may keep a finished edit from the disk. */
const LONGEST_WAIT_MS = 100;

/**
 * Whether a text is being typed. It is whole after every letter, and may be written for minutes; while it is
 * empty it may still be taken back.
 */
function isTyping(world: EditorWorld): boolean {
  if (world.selection.tool !== EditorTool.TEXT_EDIT) return false;
  const { Chars, Selected } = world.components;
  return queryEntities(world, [Selected, Chars]).some((eid) => Chars[eid] !== "");
}

/**
 * Keeps the stored rows of one project current. Changes are gathered and written at idle moments, one
 * transaction a batch. The rows of an edit that is still going on (a drag, an import) wait until it is
 * complete: a page that dies leaves whole undo steps on disk, never half of one. Only typed text doesn't wait.
 */
export class WriteQueue {
  /** What of all that is written nobody else knows yet. */
  readonly journal: EntityJournal;
  isWriting = false;
  writeComplete: Promise<void> = Promise.resolve();
  writeError: StorageError | null = null;

  readonly #saved = createSignal(false);
  /** Whether anything was written since the project was opened. Reactive. */
  readonly hasSaved = this.#saved[0];

  readonly #pending = new PendingChanges();
  readonly #listeners = new Set<(eid: number) => void>();
  /** What is being handed to the database, a part at a time. */
  #inHand: Batch | null = null;
  #world: EditorWorld | null = null;
  #rowsAreDue = false;
  #flushIsDue = false;
  #failures = 0;
  #isClosed = false;

  constructor(
    readonly projectId: string,
    private readonly openDatabase: () => Promise<ProjectDatabase>,
  ) {
    this.journal = new EntityJournal(projectId, openDatabase);
  }

  get db(): Promise<ProjectDatabase> {
    return this.openDatabase();
  }

  /** The page has left the project. */
  get isClosed(): boolean {
    return this.#isClosed;
  }

  get isEmpty(): boolean {
    return this.#pending.isEmpty;
  }

  /** The entity's stored data changed. */
  scheduleWrite(world: EditorWorld, eid: number): void {
    this.#schedule(world, eid, true);
  }

  /** The entity's row is to go. */
  scheduleDelete(world: EditorWorld, eid: number): void {
    this.#schedule(world, eid, false);
  }

  /** A media file, folder or font joined the project, changed or left it. */
  scheduleMedia(world: EditorWorld, store: MediaStore, key: string): void {
    if (this.#isClosed) return;
    this.#pending.noteMedia(store, key);
    this.#takeRowsSoon(world);
  }

  /** Calls `listener` for every entity of which the stored data change or go. Returns its remover. */
  onScheduled(listener: (eid: number) => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  #schedule(world: EditorWorld, eid: number, stays: boolean) {
    if (eid === 0) return;
    if (!this.#isClosed) {
      this.#pending.note(eid, stays);
      this.journal.note(eid);
      this.#takeRowsSoon(world);
    }
    for (const listener of this.#listeners) listener(eid);
  }

  /**
   * Takes no more changes: the page leaves the project, and whatever still happened in its world would be written
   * over the work of whoever opens the project next.
   */
  close(): void {
    this.#isClosed = true;
  }

  /** One task often changes an entity many times: its row is taken once, when the task is over. */
  #takeRowsSoon(world: EditorWorld) {
    this.#world = world;
    if (this.#rowsAreDue) return;
    this.#rowsAreDue = true;
    queueMicrotask(() => {
      this.#rowsAreDue = false;
      if (this.#editIsOpen) setTimeout(() => this.#takeRowsSoon(world), GESTURE_WAIT_MS);
      else {
        this.#takeRows();
        this.#flushWhenIdle();
      }
    });
  }

  get #editIsOpen() {
    const world = this.#world;
    return world?.history.isTransacting === true && !isTyping(world);
  }

  #takeRows() {
    if (this.#world) this.#pending.takeRows(this.#world);
  }

  #flushWhenIdle(delayMs = 0) {
    if (this.#flushIsDue) return;
    this.#flushIsDue = true;
    whenIdle(
      () => {
        this.#flushIsDue = false;
        void this.flush();
      },
      delayMs,
      LONGEST_WAIT_MS,
    );
  }

  /** Settles when the write that it started or joined has ended. Never rejects. */
  async flush(inTurns = true): Promise<void> {
    if (this.isWriting) return this.writeComplete;
    if (!this.#editIsOpen) this.#takeRows();
    if (!this.#pending.hasRows && !this.journal.isBehind) return;
    this.isWriting = true;
    this.writeError = null;
    this.writeComplete = this.#write(inTurns).finally(() => {
      this.isWriting = false;
    });
    return this.writeComplete;
  }

  /** The page ends now: what still waits can't wait for the write that is going on. */
  flushAtEnd(): void {
    if (!this.isWriting) return void this.flush(false);
    if (!this.#editIsOpen) this.#takeRows();
    if (this.#inHand) this.#pending.putBack(this.#inHand);
    if (this.#pending.hasRows || this.journal.isBehind) void this.#write(false);
  }

  /** Notes that the account has these rows, which were read at `savedAt`. */
  async checkpoint(rows: readonly EntityRow[], savedAt: number): Promise<void> {
    while (this.isWriting) await this.writeComplete;
    this.isWriting = true;
    const work = this.journal.checkpoint(rows, savedAt);
    this.writeComplete = work
      .catch(() => {})
      .finally(() => {
        this.isWriting = false;
        for (const eid of this.#pending.entities()) this.journal.note(eid);
        if (!this.isEmpty) this.#flushWhenIdle();
      });
    await work;
  }

  async #write(inTurns: boolean) {
    // A page that ends can't wait for what only later merges need.
    if (inTurns) await this.journal.ready();
    const { batch, waiting } = this.#pending.handOver();
    const { rows, deletes, media } = batch;
    this.#inHand = batch;
    const letGo = () => {
      if (this.#inHand === batch) this.#inHand = null;
    };
    try {
      const known = this.journal.capture({ rows, deletes, media: media.keys(), waiting }, (eid) =>
        this.#world?.durableIds.get(eid),
      );
      const stores = [
        "entities" as const,
        "journal" as const,
        ...new Set([...media.values()].map(({ store }) => store)),
      ];
      const requests = function* (transaction: WriteTransaction<typeof stores>) {
        const entities = transaction.objectStore("entities");
        for (const row of rows.values()) yield entities.put(row);
        for (const id of deletes) yield entities.delete(id);
        for (const { store, key, record } of media.values()) {
          const records = transaction.objectStore(store);
          yield record ? records.put(record as never) : records.delete(key);
        }
        const journal = transaction.objectStore("journal");
        for (const row of known.puts) yield journal.put(row);
        for (const id of known.removed) yield journal.delete(id);
        letGo();
      };
      await writeTogether(await this.db, stores, requests, inTurns);
      known.finish();
      this.#failures = 0;
      this.#saved[1](true);
      reportStorageProblem(this.projectId, "layers", null);
      if (!this.isEmpty) this.#flushWhenIdle();
    } catch (error) {
      letGo();
      this.#pending.putBack(batch);
      this.writeError = toStorageError(error);
      console.error("[engine] WriteQueue flush failed:", error);
      reportStorageProblem(this.projectId, "layers", this.writeError);
      const delayMs = retryDelayMs(++this.#failures, this.writeError);
      if (delayMs !== null) this.#flushWhenIdle(delayMs);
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
