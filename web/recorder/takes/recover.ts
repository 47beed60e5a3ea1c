import { openTakeDirectory, RecorderStorageFailure, readFile, takeFiles } from "./directory";
import {
  deleteTakeChunks,
  deleteTakeFiles,
  readPieces,
  readRawTake,
  readTakeChunks,
  recoverCursorTrack,
  writeRawTake,
} from "./files";
import { probeRecording, wholeFilm } from "./film";
import { withTakeLock } from "./locks";
import { listTakes, type TakeRecord, writeTakeRecord } from "./take-record";
import { readTakeCamera, recoverCameraChunks, writeCameraMeta } from "./writer";

const SHORTEST_TAKE_MS = 100;

/** More than the countdown leaves of any screen. */
const MOST_COUNTDOWN_BYTES = 30_000_000;
/** Each lasts half a second at least; to open the thousands of a long recording takes seconds. */
const MOST_COUNTDOWN_PIECES = 60;

/** Whether a crash came before anything but the countdown was saved. */
export async function holdsOnlyCountdown(take: TakeRecord): Promise<boolean> {
  if (take.complete || take.captureStorage !== "chunks-v1") return false;
  const pieces = await readPieces((number) => takeFiles.chunk(take.id, number), MOST_COUNTDOWN_PIECES);
  const saved = new Blob(pieces);
  if (pieces.length === MOST_COUNTDOWN_PIECES || saved.size > MOST_COUNTDOWN_BYTES) return false;
  const directory = await openTakeDirectory();
  // In pieces, or joined when the crash came.
  for (const camera of [takeFiles.cameraChunk(take.id, 0), takeFiles.camera(take.id)]) {
    if (await readFile(directory, camera)) return false;
  }
  if (!saved.size) return true;
  const facts = await probeRecording(await wholeFilm(saved)).catch(() => null);
  return facts !== null && facts.durationMs - (take.leadMs ?? 0) < SHORTEST_TAKE_MS;
}

/** Makes a whole take of what a crash has left. Until that is done, nothing of it changes. */
export const recoverTake = (takeId: string, ownerId: string): Promise<TakeRecord> =>
  withTakeLock(takeId, async () => {
    const take = ownerId ? (await listTakes(ownerId)).find(({ id }) => id === takeId) : undefined;
    if (!take) throw new Error("This recording is no longer available for this account.");
    if (take.complete) return { ...take, active: false };

    const inPieces = take.captureStorage === "chunks-v1";
    const saved = inPieces
      ? await readTakeChunks(takeId, "webm", take.mimeType)
      : await readRawTake(takeId, "webm", take.mimeType);
    if (!saved?.size) {
      throw new Error("No saved video was found in this interrupted take. Its files have been kept.");
    }
    const film = inPieces ? new File([await wholeFilm(saved)], saved.name, { type: saved.type }) : saved;
    const facts = await probeRecording(film).catch(() => null);
    if (!facts || !(facts.durationMs > 0) || !(facts.width > 0) || !(facts.height > 0)) {
      throw new Error(
        "The saved video could not be recovered. Its files have been kept so you can try again.",
      );
    }
    if (inPieces) await writeRawTake(takeId, "webm", film);
    await recoverCamera(takeId).catch((error) => {
      // With more room it can still come along.
      if (error instanceof RecorderStorageFailure) throw error;
      console.warn(
        "[recorder] The camera of an interrupted take could not be recovered; the take goes on without it.",
      );
    });
    const isTooShort = () => facts.durationMs - (take.leadMs ?? 0) < SHORTEST_TAKE_MS;
    if (isTooShort()) {
      // The film of a screen at rest ends with its last change, while the camera's goes on.
      const { offsetMs = 0, durationMs = 0 } = (await readTakeCamera(takeId))?.meta ?? {};
      facts.durationMs = Math.max(facts.durationMs, Math.round(offsetMs + durationMs));
    }
    if (isTooShort()) {
      // All that there is comes from the countdown.
      await deleteTakeFiles(takeId);
      throw new Error("Velk closed before anything of this recording was saved.");
    }
    if (inPieces) {
      await recoverCursorTrack(takeId).catch(() => {
        console.warn("[recorder] The pointer of an interrupted take could not be recovered.");
      });
    }
    const recovered: TakeRecord = {
      ...take,
      ...facts,
      active: false,
      complete: true,
      recoveredAt: Date.now(),
      awaitingStudio: true,
    };
    await writeTakeRecord(recovered);
    await deleteTakeChunks(takeId).catch(() => {});
    return recovered;
  });

async function recoverCamera(takeId: string) {
  const camera = await recoverCameraChunks(takeId);
  if (!camera || (camera.noted.durationMs ?? 0) > 0) return;
  const { durationMs, width, height } = await probeRecording(await wholeFilm(camera.file));
  if (!(durationMs > 0 && width > 0 && height > 0)) return;
  const offsetMs = Number.isFinite(camera.noted.offsetMs) ? camera.noted.offsetMs! : 0;
  await writeCameraMeta(takeId, { offsetMs, width, height, durationMs });
}
