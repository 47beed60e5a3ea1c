/*
 * Saves a take's screen and camera recordings as numbered piece files and joins each set into one
 * film. The screen's writer is opened under the take's lock, fed by `write`, joined by `close`,
 * and ended by `commit` or `abort`, which both give the lock back. The camera's writer takes no
 * lock of its own, and its `close` joins the pieces and removes them in one go. The camera's size
 * and timing lie in a separate meta file, without which `readTakeCamera` doesn't report the film.
 */
import {
  openTakeDirectory,
  readFile,
  readJson,
  storageError,
  takeDirectory,
  takeFiles,
  writeFile,
} from "./directory";
import {
  deleteTakeChunks,
  deleteTakeFiles,
  readPieces,
  readTakeChunks,
  removeStartingWith,
  writeRawTake,
} from "./files";
import { acquireTakeLock, type Unlock } from "./locks";

const NO_FILES = "This browser cannot keep recordings on this device. Try Chrome, or Velk for desktop.";
const SMALLEST_FILM_BYTES = 1024;

/** Keeps a recording piece by piece, each closed as soon as it is written. One call at a time. */
export class ChunkedTakeWriter {
  private count = 0;
  private released = false;
  private closed = false;
  /**
   * One failed write ends the writer for good: a later piece would take the lost one's number and
   * be joined as if nothing were missing.
   */
  private failed = false;

  constructor(
    readonly takeId: string,
    private readonly extension: string,
    private readonly mimeType: string,
    private readonly directory: FileSystemDirectoryHandle,
    private readonly unlock: Unlock,
  ) {}

  async write(piece: Blob): Promise<void> {
    if (this.closed || this.released || this.failed) throw new Error("The recording writer is closed.");
    try {
      await writeFile(this.directory, takeFiles.chunk(this.takeId, this.count), piece);
      // Moves on only once the piece is stored, so the numbers have no gaps; two overlapping calls
      // would both aim at the same number.
      this.count++;
    } catch (error) {
      this.failed = true;
      throw storageError(error);
    }
  }

  /** Joins the pieces into one film; they stay until `commit`. */
  async close(): Promise<File> {
    if (this.released || this.failed) {
      throw new Error("The recording could not be finished. Use Recover to keep the saved footage.");
    }
    // Set before the first await, so a piece that arrives during the join is refused instead of
    // silently left out. A second `close` is still let through, to retry a failed join.
    this.closed = true;
    const film = await readTakeChunks(this.takeId, this.extension, this.mimeType);
    return writeRawTake(this.takeId, this.extension, film);
  }

  /**
   * Call it only after `close` has succeeded: the pieces go without a look at the joined film. If
   * deleting fails, the lock is still released and the error reaches the caller.
   */
  async commit(): Promise<void> {
    if (this.released) return;
    try {
      await deleteTakeChunks(this.takeId);
    } finally {
      await this.release();
    }
  }

  /** Others may recover or delete the take from now on. */
  async release(): Promise<void> {
    if (this.released) return;
    // Set before the await, so that overlapping calls unlock only once.
    this.released = true;
    await this.unlock();
  }

  /** Leaves nothing of the take. */
  async abort(): Promise<void> {
    if (this.released) return;
    try {
      await deleteTakeFiles(this.takeId);
    } finally {
      await this.release();
    }
  }
}

export async function openTakeWriter(
  takeId: string,
  extension: string,
  mimeType: string,
): Promise<ChunkedTakeWriter> {
  const directory = await takeDirectory(NO_FILES);
  // The lock comes before the look for files; otherwise another tab could start the same take in
  // between.
  const unlock = await acquireTakeLock(takeId);
  try {
    // Pieces are numbered from 0, so the first one stands for all.
    const names = [takeFiles.record(takeId), takeFiles.raw(takeId, extension), takeFiles.chunk(takeId, 0)];
    for (const name of names) {
      if (await readFile(directory, name)) {
        throw new Error("This take already exists. Recover it instead of starting another writer.");
      }
    }
  } catch (error) {
    // No writer exists yet that could release the lock later.
    await unlock();
    throw error;
  }
  return new ChunkedTakeWriter(takeId, extension, mimeType, directory, unlock);
}

export interface CameraMeta {
  /** The camera's beginning after that of the screen; may be negative. */
  offsetMs: number;
  width: number;
  height: number;
  /** 0 until the camera's recording is whole. */
  durationMs: number;
}

/** Keeps the camera's recording beside that of the screen. */
export async function openCameraChunkWriter(takeId: string) {
  const directory = await takeDirectory("This browser cannot keep recordings on this device.");
  let count = 0;
  let failed = false;
  return {
    async write(piece: Blob): Promise<void> {
      // Only the first failure is thrown; later pieces are dropped quietly, and `close` still
      // joins those stored before.
      if (failed) return;
      try {
        await writeFile(directory, takeFiles.cameraChunk(takeId, count), piece);
        count++;
      } catch (error) {
        failed = true;
        throw error;
      }
    },
    async close(): Promise<File> {
      const file = await joinCamera(directory, takeId);
      await removeStartingWith(`${takeFiles.start(takeId)}camchunk.`);
      return file;
    },
    async abort(): Promise<void> {
      // Keeps pieces that come later from being written after the removal.
      failed = true;
      await removeStartingWith(`${takeFiles.start(takeId)}cam`);
    },
  };
}

/** The pieces are the only copy until the whole is closed, so they are still there when this fails. */
async function joinCamera(directory: FileSystemDirectoryHandle, takeId: string): Promise<File> {
  const pieces = await readPieces((number) => takeFiles.cameraChunk(takeId, number));
  const name = takeFiles.camera(takeId);
  // Without pieces, a film joined earlier stays untouched and is read back below; if there is none
  // either, the answer is an empty file.
  if (pieces.length) await writeFile(directory, name, new Blob(pieces, { type: "video/webm" }));
  const joined = await readFile(directory, name);
  return new File(joined ? [joined] : [], `${takeId}-camera.webm`, {
    type: "video/webm",
    ...(joined && { lastModified: joined.lastModified }),
  });
}

export async function writeCameraMeta(takeId: string, meta: CameraMeta): Promise<void> {
  const directory = await openTakeDirectory(true);
  if (directory) await writeFile(directory, takeFiles.cameraMeta(takeId), JSON.stringify(meta));
}

/**
 * The fields are cast, not checked, so callers must test each one.
 */
async function readMeta(directory: FileSystemDirectoryHandle, takeId: string): Promise<Partial<CameraMeta>> {
  const stored = await readJson(directory, takeFiles.cameraMeta(takeId));
  return (stored && typeof stored === "object" ? stored : {}) as Partial<CameraMeta>;
}

/** Null unless there is a camera's film of some length. */
export async function readTakeCamera(takeId: string): Promise<{ file: File; meta: CameraMeta } | null> {
  try {
    const directory = await openTakeDirectory();
    if (!directory) return null;
    const { offsetMs, width, height, durationMs } = await readMeta(directory, takeId);
    const isPositive = (value: unknown): value is number => typeof value === "number" && value > 0;
    const file = await readFile(directory, takeFiles.camera(takeId));
    // An offset of -120 passes, as only a finite number is asked for, while a `durationMs` of 0
    // below gives null.
    if (!file || file.size < SMALLEST_FILM_BYTES || !Number.isFinite(offsetMs)) return null;
    if (!isPositive(width) || !isPositive(height) || !isPositive(durationMs)) return null;
    return { file, meta: { offsetMs: offsetMs!, width, height, durationMs } };
  } catch {
    return null;
  }
}

/** Makes a film of what an interrupted camera has left. */
export async function recoverCameraChunks(
  takeId: string,
): Promise<{ file: File; noted: Partial<CameraMeta> } | null> {
  const directory = await openTakeDirectory();
  if (!directory) return null;
  const noted = await readMeta(directory, takeId);
  // Joined before the pieces are removed; if joining throws, they remain for another try.
  const file = await joinCamera(directory, takeId);
  await removeStartingWith(`${takeFiles.start(takeId)}camchunk.`);
  return file.size ? { file, noted } : null;
}
