/*
 * Keeps one take open for editing, with its lock, its film and its history of edits, while the
 * document itself stays with the host. Opening a take reads all of the new one before it lets go
 * of the old one, so a film that can't be read leaves the old one open. Edits reach the host
 * through a setDocument that also schedules a write.
 */
import {
  createRecordingEdit,
  parseRecordingEdits,
  type RecordingEdit,
} from "@templates/families/recording/edit";
import { hasCursorTrack } from "@templates/families/recording/pointer-track";
import {
  acquireTakeEditorLock,
  createTakeEditWriter,
  deleteTake,
  deleteTakeFiles,
  readCursorTrack,
  readRawTake,
  readTakeEdits,
  type TakeRecord,
  type Unlock,
} from "../takes";
import { suggestAutoZooms, zoomRegionsOf } from "./analysis";
import { createTakeEdits } from "./take-edits";

interface OpenTakeHost {
  document(): RecordingEdit | null;
  setDocument(document: RecordingEdit | null): void;
  isBusy(): boolean;
}

/**
 * Stored edits are used where they can be parsed. Otherwise a fresh edit begins at leadMs, and
 * zooms are suggested within that trim alone.
 */
async function editsOf(take: TakeRecord): Promise<{ edit: RecordingEdit; isNew: boolean }> {
  const cursor = await readCursorTrack(take.id);
  const { id, name, width, height, durationMs, hasAudio, mimeType, recordedAt } = take;
  const source = { id, name, width, height, durationMs, hasAudio, mimeType, recordedAt, cursor };
  const stored = parseRecordingEdits(await readTakeEdits(id), source);
  if (stored) return { edit: stored, isNew: false };
  const whole = createRecordingEdit(source);
  const fresh = { ...whole, trim: { ...whole.trim, startMs: take.leadMs ?? 0 } };
  const zooms = hasCursorTrack(cursor)
    ? zoomRegionsOf(suggestAutoZooms({ telemetry: cursor, ...fresh.trim, existingRegions: [] }))
    : [];
  // Where the film shows the pointer, another one would only follow it.
  const show = take.pointerApart === true;
  return { edit: { ...fresh, zooms, cursor: { ...fresh.cursor, show } }, isNew: true };
}

/** The one take that is open for editing, with its lock, its film and what was done to it. */
export function createOpenTake(host: OpenTakeHost, ownerId: string) {
  const writer = createTakeEditWriter(host.document);
  let unlock: Unlock | null = null;
  let raw: File | null = null;
  const edits = createTakeEdits({
    document: host.document,
    // Edits pass through here and get written, whereas open and letGo set the host's document
    // directly, so that showing or leaving a take schedules nothing by itself.
    setDocument(document) {
      host.setDocument(document);
      writer.schedule();
    },
    isOpen: () => !host.isBusy(),
  });

  // The lock is released last, when the document is no longer shown.
  async function letGo() {
    edits.forget();
    raw = null;
    host.setDocument(null);
    await unlock?.();
    unlock = null;
  }

  return {
    edits,
    writer,
    raw: () => raw,
    async open(take: TakeRecord): Promise<void> {
      await writer.flush();
      const release = await acquireTakeEditorLock(ownerId, take.id);
      try {
        const film = await readRawTake(take.id);
        if (!film) throw new Error("The recording is no longer on this device.");
        const { edit, isNew } = await editsOf(take);
        // The old take could still be edited while the new one was read, so what came in since the
        // first flush is written before its document goes.
        await writer.flush();
        writer.reset();
        // This releases the old lock through unlock, so the new one must not be stored there
        // before.
        await letGo();
        unlock = release;
        raw = film;
        host.setDocument(edit);
        // A fresh edit has not been stored yet, so it is written without waiting for a change.
        if (isNew) writer.schedule();
      } catch (error) {
        await release();
        throw error;
      }
    },
    async close(): Promise<void> {
      await writer.flush();
      await letGo();
      writer.reset();
    },
    /** Also when another take is open. */
    async remove(takeId: string): Promise<void> {
      if (host.document()?.source.id !== takeId) return deleteTake(takeId);
      // Writes are held back while the files are deleted, and go on if that fails and the take
      // stays open.
      await writer.suspend();
      try {
        await deleteTakeFiles(takeId, true);
      } catch (error) {
        writer.resume();
        throw error;
      }
      // Unlike in close, nothing is flushed: the files that the edits belonged to are gone.
      writer.discardDeleted();
      await letGo();
    },
  };
}
