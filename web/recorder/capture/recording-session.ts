/*
 * Turns a waiting encoder into a recording that is written to disk while it runs, and ends it as a
 * finished take. Each piece of film passes through one chain of writes, together with the pointer
 * samples gathered since the last one. All times hang on `zeroMs`, the steady-clock moment of the
 * film's first instant; `leadMs` is the part of the film from before the real beginning. Pauses
 * are a shared list in film time, read both for the elapsed time and for the pointer. Stopping and
 * discarding exclude each other: whichever comes first decides.
 */
import { formatShortDay, formatTimeOfDay, steadyNow } from "@ground/basics";
import type { PointerSample, PointerTrack } from "@templates/families/recording/pointer-track";
import { nanoid } from "nanoid";
import {
  type ChunkedTakeWriter,
  openTakeWriter,
  pointerTrackOf,
  probeRecording,
  RecorderStorageFailure,
  requestPersistentStorage,
  type TakeRecord,
  writeCursorPiece,
  writeCursorTrack,
  writeTakeRecord,
} from "../takes";
import { type CameraRecorder, openCameraRecorder, type PreparedCamera } from "./camera-recorder";
import { CaptureError, messageOf } from "./capture-error";
import type { CursorRecorder } from "./cursor-recorder";
import type { PreparedRecorder } from "./prepared-recorder";

const SMALLEST_FILM_BYTES = 1024;
const MIME_TYPE = "video/webm";

export interface FinishedTake {
  id: string;
  name: string;
  width: number;
  height: number;
  durationMs: number;
  hasAudio: boolean;
  mimeType: string;
  recordedAt: number;
  cursor: PointerTrack | null;
}

export interface RecordingSession {
  id: string;
  startedAt: number;
  stream: MediaStream;
  /** Resolves when the encoder has ended by itself. */
  ended: Promise<unknown>;
  /** False when there is nothing to pause. */
  pause(): boolean;
  resume(): boolean;
  recordedMs(): number;
  stop(): Promise<FinishedTake>;
  discard(): Promise<void>;
}

interface RecordingParts {
  stream: MediaStream;
  encoder: PreparedRecorder;
  width: number;
  height: number;
  camera: PreparedCamera | null;
  cursor: CursorRecorder | null;
  name?: string;
  ownerId: string;
  /** The picture doesn't show the pointer. */
  pointerApart: boolean;
  /** Takes away what must not be in the film, which begins then. */
  clear?: (() => Promise<unknown>) | undefined;
  release(): void;
}

/** More for larger pictures, and for those that follow faster. */
export function screenBitRate(width: number, height: number, frameRate: number): number {
  const pixels = width * height;
  // The bounds count pixels, so an upright picture is treated like a wide one. 1920 × 1080 at 60
  // pictures a second gets 18,000,000 × 1.7 = 30,600,000 bits.
  const base = pixels >= 3840 * 2160 ? 45_000_000 : pixels >= 2560 * 1440 ? 28_000_000 : 18_000_000;
  return Math.round(base * (frameRate >= 48 ? 1.7 : 1));
}

export const datedTitle = (kind: "Recording" | "Screenshot", at = Date.now()): string =>
  `${kind} | ${formatShortDay(at)}, ${formatTimeOfDay(at)}`;

const interrupted = ({ message }: Error) =>
  new CaptureError(
    "storage",
    `${message} Use Recover on the interrupted take to keep the footage already saved.`,
  );

interface Pause {
  startMs: number;
  endMs: number;
}

/** The pointer's places without the time in which nothing was recorded. */
export const withoutPauses = (samples: readonly PointerSample[], pauses: readonly Pause[]): PointerSample[] =>
  samples.flatMap((sample) => {
    // With a pause from 2000 to 3000 ms, a sample at 1500 stays, one at 2500 is dropped, and one
    // at 3500 moves to 2500. A pause still open ends at infinity, so everything from its start on
    // is dropped.
    let skipped = 0;
    for (const { startMs, endMs } of pauses) {
      if (sample.timeMs >= endMs) skipped += endMs - startMs;
      else if (sample.timeMs >= startMs) return [];
    }
    return { ...sample, timeMs: sample.timeMs - skipped };
  });

/** Records until told to end. The take is on disk second by second, so that a crash leaves nearly all of it. */
export async function startRecording(parts: RecordingParts): Promise<RecordingSession> {
  const { stream, encoder, width, height, cursor, ownerId, release } = parts;
  const { halt } = encoder;
  const id = nanoid();
  const name = parts.name?.trim() || datedTitle("Recording");
  void requestPersistentStorage();

  let writer: ChunkedTakeWriter;
  try {
    writer = await openTakeWriter(id, "webm", MIME_TYPE);
  } catch (error) {
    release();
    throw new CaptureError("storage", messageOf(error, "Recordings cannot be kept on this device."));
  }
  // Pieces are written one after another through this chain. Its steps catch their own failures,
  // so awaiting it doesn't throw; the first failure is kept in `writeFailure`, stops the encoder,
  // and makes later pieces pass unwritten.
  let writes = Promise.resolve();
  let bytes = 0;
  let writeFailure: Error | null = null;
  const pauses: Pause[] = [];
  const pointer: PointerSample[] = [];
  let pointerPieces = 0;
  /** It comes with the film's pieces, so that a crash leaves as much of both. */
  const keepPointer = async () => {
    const added = withoutPauses(cursor?.takeSamples() ?? [], pauses);
    if (!added.length) return;
    pointer.push(...added);
    // The number goes up before the write ends, so a piece that fails leaves a gap rather than
    // lending its number to the next. Losing pointer places must not end the film, hence the
    // swallowed error.
    await writeCursorPiece(id, pointerPieces++, added).catch(() => {});
  };
  encoder.onPiece((data) => {
    writes = writes.then(async () => {
      if (writeFailure) return;
      try {
        await Promise.all([writer.write(data), keepPointer()]);
        bytes += data.size;
      } catch (error) {
        writeFailure = error as Error;
        halt();
      }
    });
  });

  const record: TakeRecord & { leadMs: number } = {
    version: 1,
    id,
    ownerId,
    name,
    recordedAt: Date.now(),
    durationMs: 0,
    leadMs: 0,
    width,
    height,
    hasAudio: stream.getAudioTracks().length > 0,
    mimeType: MIME_TYPE,
    complete: false,
    captureStorage: "chunks-v1",
    ...(parts.pointerApart && cursor && { pointerApart: true }),
  };
  let camera: CameraRecorder | null = null;
  /** When the film would have begun had it not waited. */
  let zeroMs = 0;
  try {
    // Written before the film begins and again once `leadMs` is known, so a crash in between still
    // finds a record beside the pieces. `complete` stays false until `finish` has closed the film.
    await writeTakeRecord(record);
    camera = parts.camera && (await openCameraRecorder(id, parts.camera));
    // First, so that it runs when the screen's film begins.
    await camera?.begin();
    record.leadMs = await encoder.begin(parts.clear);
    // The lead is subtracted from the present moment, which puts zero at the film's own start.
    // Pointer, camera and pauses are all counted from there.
    zeroMs = steadyNow() - record.leadMs;
    camera?.screenStarted(zeroMs);
    // The desktop process tells of the pointer by the device's clock.
    cursor?.start(Date.now() - record.leadMs);
    await writeTakeRecord(record);
  } catch (error) {
    halt();
    await camera?.discard();
    await cursor?.stop();
    await writes;
    await writer.abort();
    release();
    if (error instanceof RecorderStorageFailure && error.code === "quota") {
      throw new CaptureError("storage", "There is not enough local disk space to start recording.");
    }
    throw new CaptureError("failed", messageOf(error, "The recording could not start."));
  }

  let ending: "stop" | "discard" | null = null;
  let finished: Promise<FinishedTake> | null = null;
  const now = () => steadyNow() - zeroMs;
  const isPaused = () => pauses.at(-1)?.endMs === Number.POSITIVE_INFINITY;
  // Lead and pauses are taken off the film time. At 5300 ms with a lead of 300 and a pause from
  // 2000 to 3000, 4000 ms are recorded. An open pause counts up to `at`, so the value stands still
  // meanwhile.
  const recordedMs = () => {
    const at = now();
    return (
      at - pauses.reduce((sum, { startMs, endMs }) => sum + Math.min(endMs, at) - startMs, record.leadMs)
    );
  };

  async function finish(): Promise<FinishedTake> {
    // Read before the encoder halts, since the waiting below would otherwise be counted as
    // recorded time.
    const elapsedMs = recordedMs();
    try {
      halt();
      // The encoder hands over its last piece before it tells of its end. Only after this does
      // `writes` include that piece, so the order of these waits matters.
      const encoderFailure = await encoder.ended;
      const cameraFailure = await camera?.finish().then(
        () => null,
        (error: Error) => error,
      );
      await writes;
      await cursor?.stop();
      // Once more after the last piece, for samples that came since. `pointer` must be whole
      // before the track is made of it.
      await keepPointer();
      const track = pointerTrackOf(pointer);
      release();
      const failure = writeFailure ?? cameraFailure;
      if (failure) throw interrupted(failure);
      // An encoder that failed after something was written still yields a take from what there is.
      if (encoderFailure && !bytes) throw new CaptureError("failed", encoderFailure);
      const film = await writer.close().catch((error: Error) => {
        throw interrupted(error);
      });
      if (film.size < SMALLEST_FILM_BYTES) {
        throw new CaptureError("failed", "The recording is empty. Its files have been kept.");
      }
      const probed = await probeRecording(film).catch(() => null);
      const facts = {
        width: probed?.width || width,
        height: probed?.height || height,
        // A screen at rest sends few pictures, and without sound the film ends with the last of them.
        durationMs: Math.max(probed?.durationMs ?? 0, Math.round(record.leadMs + elapsedMs)),
        hasAudio: probed?.hasAudio ?? record.hasAudio,
      };
      if (track) await writeCursorTrack(id, track).catch(() => {});
      // From here on the take counts as complete. Any error thrown earlier leaves the record
      // unfinished and the pieces in place for recovery.
      await writeTakeRecord({ ...record, ...facts, complete: true, awaitingStudio: true });
      await writer.commit().catch(() => {});
      return { id, name, ...facts, mimeType: MIME_TYPE, recordedAt: record.recordedAt, cursor: track };
    } finally {
      // `release` may already have run above, so it has to bear a second call.
      release();
      await writer.release();
    }
  }

  return {
    id,
    startedAt: zeroMs + record.leadMs,
    stream,
    ended: encoder.ended,
    pause() {
      if (ending || !encoder.pause()) return false;
      camera?.pause();
      // Noted only after the encoder has really paused; otherwise the list would leave out time
      // that is in the film.
      pauses.push({ startMs: now(), endMs: Number.POSITIVE_INFINITY });
      return true;
    },
    resume() {
      if (ending || !isPaused() || !encoder.resume()) return false;
      pauses.at(-1)!.endMs = now();
      camera?.resume();
      return true;
    },
    recordedMs,
    stop() {
      if (ending === "discard") throw new CaptureError("failed", "The recording was discarded.");
      ending = "stop";
      // Repeated calls share one ending and get the same promise.
      finished ??= finish();
      return finished;
    },
    async discard() {
      if (ending) return;
      ending = "discard";
      halt();
      // The last piece must have joined `writes` before they are awaited, or it could be written
      // after the abort.
      await encoder.ended;
      await writes;
      await camera?.discard();
      await cursor?.stop();
      release();
      await writer.abort();
    },
  };
}
