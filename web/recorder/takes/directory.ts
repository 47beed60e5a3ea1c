// Where recordings lie: one flat folder of the page's private files.

const DIRECTORY = "velk-recorder";
const TAKE_ID = /^[a-zA-Z0-9_-]{8,80}$/;
const BACKGROUND_KEY = /^[a-f0-9]{8,64}$/;

export const isTakeId = (value: unknown): value is string => typeof value === "string" && TAKE_ID.test(value);

export type StorageCode = "unsupported" | "busy" | "quota";

/** A recording can't be kept, or is in use; the message says so to the person. */
export class RecorderStorageFailure extends Error {
  override name = "RecorderStorageFailure";
  constructor(
    readonly code: StorageCode,
    message: string,
  ) {
    super(message);
  }
}

export const FULL_DISK =
  "There is not enough local disk space to keep recording. Free some space and try again.";

/** A full disk said in a sentence; any other failure as it is. */
export function storageError(error: unknown): Error {
  if ((error as Error | null)?.name === "QuotaExceededError") {
    return new RecorderStorageFailure("quota", FULL_DISK);
  }
  return error instanceof Error ? error : new Error(String(error));
}

const startOf = (takeId: string) => {
  if (!isTakeId(takeId)) throw new Error("Invalid take id.");
  return `velk-recorder-${takeId}.`;
};
const pieceNumber = (number: number) => String(number).padStart(8, "0");

/** The names of a take's files; only a valid take has any. */
export const takeFiles = {
  start: startOf,
  record: (takeId: string) => `${startOf(takeId)}take.json`,
  chunk: (takeId: string, number: number) => `${startOf(takeId)}chunk.${pieceNumber(number)}`,
  raw: (takeId: string, extension: string) => `${startOf(takeId)}raw.${extension}`,
  cursor: (takeId: string) => `${startOf(takeId)}cursor.json`,
  cursorPiece: (takeId: string, number: number) => `${startOf(takeId)}cursorchunk.${pieceNumber(number)}`,
  edits: (takeId: string) => `${startOf(takeId)}doc.json`,
  output: (takeId: string, extension: string) => `${startOf(takeId)}out.${extension}`,
  background(takeId: string, key: string) {
    if (!BACKGROUND_KEY.test(key)) throw new Error("Not a background key.");
    return `${startOf(takeId)}bg-${key}`;
  },
  cameraChunk: (takeId: string, number: number) => `${startOf(takeId)}camchunk.${pieceNumber(number)}`,
  camera: (takeId: string) => `${startOf(takeId)}camera.webm`,
  cameraMeta: (takeId: string) => `${startOf(takeId)}camera.json`,
};

const isMissing = (error: unknown) => (error as Error | null)?.name === "NotFoundError";

/** Null without private files, and for a folder that nobody has made yet. */
export async function openTakeDirectory(create = false): Promise<FileSystemDirectoryHandle | null> {
  if (!navigator.storage?.getDirectory) return null;
  const root = await navigator.storage.getDirectory();
  try {
    return await root.getDirectoryHandle(DIRECTORY, { create });
  } catch (error) {
    if (!create && isMissing(error)) return null;
    throw error;
  }
}

export async function takeDirectory(
  complaint = "Recordings cannot be kept on this device.",
): Promise<FileSystemDirectoryHandle> {
  const directory = await openTakeDirectory(true);
  if (!directory) throw new RecorderStorageFailure("unsupported", complaint);
  return directory;
}

/** Null when there is no such file; any other failure is one. */
export async function readFile(
  directory: FileSystemDirectoryHandle | null,
  name: string,
): Promise<File | null> {
  try {
    return (await (await directory?.getFileHandle(name))?.getFile()) ?? null;
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

/** The old file stays until the new one is whole. */
export async function writeFile(
  directory: FileSystemDirectoryHandle,
  name: string,
  content: Blob | string,
): Promise<void> {
  try {
    const handle = await directory.getFileHandle(name, { create: true });
    const file = await handle.createWritable();
    try {
      // A stream's end closes the file.
      if (typeof content === "string") {
        await file.write(content);
        await file.close();
      } else await content.stream().pipeTo(file);
    } catch (error) {
      await file.abort().catch(() => {});
      throw error;
    }
  } catch (error) {
    throw storageError(error);
  }
}

export async function removeFile(directory: FileSystemDirectoryHandle, name: string): Promise<void> {
  try {
    await directory.removeEntry(name);
  } catch (error) {
    if (!isMissing(error)) throw error;
  }
}

export async function readJson(directory: FileSystemDirectoryHandle | null, name: string): Promise<unknown> {
  try {
    const file = await readFile(directory, name);
    return file && JSON.parse(await file.text());
  } catch {
    return null;
  }
}

/** True when the browser promises to keep this origin's files. */
export async function requestPersistentStorage(): Promise<boolean> {
  try {
    return (await navigator.storage.persisted()) || (await navigator.storage.persist());
  } catch {
    return false;
  }
}
