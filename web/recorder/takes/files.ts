/*
 * Reads, writes and removes the files of a take, whose names come from takeFiles and share one
 * start per take. Recordings and pointer samples arrive as numbered pieces; readPieces gathers
 * them, and the recovery joins them into one file or track. Writers make the folder when it is
 * missing, while readers and removers take its absence as nothing stored. Most tidying up passes
 * over a file that won't go; only a strict deletion reports it.
 */
import {
  normalizeCursorTrack,
  type PointerSample,
  type PointerTrack,
} from "@templates/families/recording/pointer-track";
import {
  isTakeId,
  openTakeDirectory,
  RecorderStorageFailure,
  readFile,
  readJson,
  removeFile,
  takeDirectory,
  takeFiles,
  writeFile,
} from "./directory";
import { withTakeLock } from "./locks";

const DAY_MS = 24 * 60 * 60 * 1000;

/** The numbered pieces in their order, up to the first that is missing or empty, or up to so many. */
export async function readPieces(
  nameOf: (number: number) => string,
  most = Number.POSITIVE_INFINITY,
): Promise<File[]> {
  const directory = await openTakeDirectory();
  const pieces: File[] = [];
  while (pieces.length < most) {
    // The count of pieces so far is also the next number. With 0, 1 and 3 stored, the result is 0
    // and 1, since what follows a gap can't be joined on. Without a folder readFile gives null and
    // the list is empty.
    const piece = await readFile(directory, nameOf(pieces.length));
    if (!piece?.size) break;
    pieces.push(piece);
  }
  return pieces;
}

/** The recording as far as its pieces go; empty when there are none. */
export async function readTakeChunks(takeId: string, extension: string, mimeType: string): Promise<File> {
  const pieces = await readPieces((number) => takeFiles.chunk(takeId, number));
  return new File(pieces, `${takeId}.${extension}`, { type: mimeType });
}

/**
 * The take's start ends in a dot, so "chunk." matches neither "cursorchunk." nor "camchunk."; the
 * pointer's pieces need their own call, and the camera's stay.
 */
export async function deleteTakeChunks(takeId: string): Promise<void> {
  await removeStartingWith(`${takeFiles.start(takeId)}chunk.`);
  await removeStartingWith(`${takeFiles.start(takeId)}cursorchunk.`);
}

export async function removeStartingWith(start: string): Promise<void> {
  const directory = await openTakeDirectory();
  if (!directory) return;
  // The names are gathered before the first removal, so the folder doesn't change while it is
  // being listed.
  for (const name of await namesStartingWith(directory, start))
    await removeFile(directory, name).catch(() => {});
}

export async function namesStartingWith(
  directory: FileSystemDirectoryHandle,
  start: string,
): Promise<string[]> {
  const names: string[] = [];
  for await (const name of directory.keys()) if (name.startsWith(start)) names.push(name);
  return names;
}

export async function writeRawTake(takeId: string, extension: string, file: File): Promise<File> {
  const directory = await takeDirectory();
  const name = takeFiles.raw(takeId, extension);
  await writeFile(directory, name, file);
  // Read back so that the caller holds the stored file and no longer depends on the pieces the
  // given one was made of. Name and type are put back, as the stored file has its own.
  return renamed((await readFile(directory, name))!, file.name, file.type);
}

/** Without copying a byte. */
const renamed = (file: File, name: string, type: string) =>
  new File([file], name, { type, lastModified: file.lastModified });

async function readNamed(stored: string, name: string, mimeType: string): Promise<File | null> {
  const file = await readFile(await openTakeDirectory(), stored);
  return file && renamed(file, name, mimeType);
}

export const readRawTake = (takeId: string, extension = "webm", mimeType = "video/webm") =>
  readNamed(takeFiles.raw(takeId, extension), `${takeId}.${extension}`, mimeType);

export const readTakeOutput = (takeId: string, extension: string, mimeType: string, name?: string) =>
  readNamed(takeFiles.output(takeId, extension), name ?? `${takeId}.${extension}`, mimeType);

export async function deleteTakeOutput(takeId: string, extension: string): Promise<void> {
  const directory = await openTakeDirectory();
  if (directory) await removeFile(directory, takeFiles.output(takeId, extension)).catch(() => {});
}

/** Rendered films that nobody has fetched for a day. */
export async function pruneTakeOutputs(now = Date.now()): Promise<void> {
  const directory = await openTakeDirectory();
  if (!directory) return;
  for (const name of await namesStartingWith(directory, "velk-recorder-")) {
    // From "velk-recorder-abcd1234.out.webm" this takes "abcd1234". Other files of a take don't
    // match, give undefined and are passed over by isTakeId.
    const takeId = /^velk-recorder-([\w-]+)\.out\./.exec(name)?.[1];
    if (!isTakeId(takeId)) continue;
    const file = await readFile(directory, name).catch(() => null);
    // The age counts from the last write, and a film of exactly 24 hours still stays. One that
    // can't be read is left alone.
    if (file && now - file.lastModified > DAY_MS) await removeFile(directory, name).catch(() => {});
  }
}

export async function writeCursorTrack(takeId: string, track: PointerTrack): Promise<void> {
  const directory = await openTakeDirectory(true);
  // Does nothing where the browser has no private files, whereas writeCursorPiece throws there.
  if (directory) await writeFile(directory, takeFiles.cursor(takeId), JSON.stringify(track));
}

/** What the pointer has done since the last piece, while the recording goes on. */
export async function writeCursorPiece(
  takeId: string,
  number: number,
  samples: readonly PointerSample[],
): Promise<void> {
  await writeFile(await takeDirectory(), takeFiles.cursorPiece(takeId, number), JSON.stringify(samples));
}

/** Null when the pointer has hardly been seen. */
export function pointerTrackOf(samples: readonly PointerSample[]): PointerTrack | null {
  // One sample shows no movement, so a track needs at least two. They are sorted by time in a
  // copy, since the caller's list is read-only.
  if (samples.length < 2) return null;
  return {
    version: 2,
    provider: samples.some(({ cursorType }) => cursorType) ? "native" : "none",
    samples: [...samples].sort((a, b) => a.timeMs - b.timeMs),
    assets: [],
  };
}

/** Joins the pieces of an interrupted recording into its track. */
export async function recoverCursorTrack(takeId: string): Promise<void> {
  const pieces = await readPieces((number) => takeFiles.cursorPiece(takeId, number));
  const samples = await Promise.all(pieces.map(async (piece) => JSON.parse(await piece.text()) as unknown[]));
  // Samples that can't be normalized count as none. The track is then null, and nothing is written
  // over one that may already be stored.
  const track = pointerTrackOf(normalizeCursorTrack(samples.flat())?.samples ?? []);
  if (track) await writeCursorTrack(takeId, track);
}

export async function readCursorTrack(takeId: string): Promise<PointerTrack | null> {
  // A missing folder, a missing file and unreadable JSON all end as null, so a recording can be
  // opened without its pointer.
  const stored = await readJson(await openTakeDirectory().catch(() => null), takeFiles.cursor(takeId));
  return stored ? normalizeCursorTrack(stored) : null;
}

export async function writeTakeEdits(takeId: string, document: unknown): Promise<void> {
  // Throws when there is no place to write, so that the edit writer can show its error instead of
  // counting the change as saved.
  const directory = await takeDirectory("This browser cannot keep edits on this device.");
  await writeFile(directory, takeFiles.edits(takeId), JSON.stringify(document));
}

export const readTakeEdits = async (takeId: string): Promise<unknown> =>
  readJson(await openTakeDirectory(), takeFiles.edits(takeId));

/** Made of the picture's bytes, so that the same one is kept once. */
export async function backgroundKey(file: Blob): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", await file.arrayBuffer()));
  // The first 8 bytes give 16 hex digits, within the 8 to 64 that takeFiles.background accepts.
  // The padding keeps two digits for each byte: 10 becomes "0a".
  return [...digest.subarray(0, 8)].map((byte) => byte.toString(16).padStart(2, "0")).join("");
}

export async function storeTakeBackground(takeId: string, key: string, file: File): Promise<void> {
  const directory = await takeDirectory("This browser cannot keep files on this device.");
  const name = takeFiles.background(takeId, key);
  // The key already stands for the content, so a stored file of the same size is taken as the same
  // picture and not written again.
  if ((await readFile(directory, name))?.size !== file.size) await writeFile(directory, name, file);
}

export const readTakeBackground = (takeId: string, key: string, mimeType: string, name: string) =>
  readNamed(takeFiles.background(takeId, key), name, mimeType);

/**
 * Removes all that belongs to a take. A strict removal ends at the first file that stays, and takes the record last: so
 * the take is still listed and can be deleted again.
 */
export async function deleteTakeFiles(takeId: string, strict = false): Promise<void> {
  // Throws for an invalid id before anything is touched, so a malformed id can't serve as a prefix
  // that matches other takes.
  const start = takeFiles.start(takeId);
  const directory = await openTakeDirectory();
  if (!directory) {
    // No folder yet means nothing to delete, which is a success. A browser without private files
    // is a failure, but only for a strict removal.
    if (strict && !navigator.storage?.getDirectory) {
      throw new RecorderStorageFailure(
        "unsupported",
        "This browser cannot access recordings on this device.",
      );
    }
    return;
  }
  const record = takeFiles.record(takeId);
  const names = (await namesStartingWith(directory, start)).filter((name) => name !== record);
  // The record is added even if the listing didn't show it; removeFile passes over a file that is
  // missing.
  for (const name of [...names, record]) {
    await removeFile(directory, name).catch((error) => {
      if (strict) throw error;
    });
  }
}

/**
 * deleteTakeFiles takes no lock of its own. This adds it and asks for the strict removal, so that
 * a file that stays is reported to the caller.
 */
export const deleteTake = (takeId: string): Promise<void> =>
  withTakeLock(takeId, () => deleteTakeFiles(takeId, true));
