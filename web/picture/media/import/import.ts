import {
  type AssetRecord,
  listFramePictures,
  readWholeFile,
  SEQUENCE_FRAME_RATE,
  type StoredFileHandle,
} from "@document/sources";
import { starterFingerprint } from "@document/store";
import { type EditorWorld, perWorld } from "@document/world/core";
import { contentDigest } from "@ground/basics";
import { DesktopFileHandle, desktopBridge } from "@ground/desktop";
import { type Notices, notices } from "@ground/page";
import { nanoid } from "nanoid";
import { prepareFirstPicture } from "../decode";
import { refreshAssetMedia } from "../shown";
import { type StoredFile, storeAssetFile } from "./files";
import { detectMimeType } from "./mime";
import { normalizeImportedFile, tellUnplayable } from "./normalize";
import { isCutOff, listUnplayable, probeMediaFile, readImageSize } from "./probe";
import { newAssetId, saveAssetRecord, updateAssetRecords } from "./records";
import { writeRestoredMediaFile } from "./replace";

export interface ImportOptions {
  name?: string;
  generationId?: string | null;
  generationKey?: string | null;
  generationOutputIndex?: number | null;
  folderId?: string | null;
  /** When it came; files that came together share it, and so are listed by name. */
  createdAt?: string;
  /** An import key that knows the file better than its name, size and time do. */
  hash?: string;
  /** Where only a picture will do; others that move are taken in as films. */
  isStill?: boolean;
  /** Starter content of a new project, which doesn't count as the person's own work. */
  velkStarter?: boolean;
}

export type ImportItem =
  DataTransferItem | File | FileSystemFileHandle | StoredFileHandle | FileSystemDirectoryHandle | string;

type Source = File | FileSystemDirectoryHandle | string;

const MAX_URL_NAME = 24;
/** The longest that an import waits for a film's first picture. */
const FIRST_PICTURE_MS = 1500;
const underWay = perWorld(() => new Map<string, Promise<AssetRecord>>());

/**
 * Takes a file, a folder of numbered pictures or an address into the project's media. The same source gives the
 * same record, also when it is imported twice at once; a record whose file is missing here gets it. Rejects with a sentence, leaving neither file nor record.
 */
export async function importMediaAsset(
  world: EditorWorld,
  item: ImportItem,
  options: ImportOptions = {},
): Promise<AssetRecord> {
  // What was in a project before stays what it was: layers count on it.
  const { hash, isStill = hash !== undefined } = options;
  const source = await sourceOf(item, noticesOf(world), isStill);
  const named = hash ?? (await importKey(source));
  const imports = underWay(world);
  // One after the other: whether two sources are the same can be told once the first one is there.
  const running = (imports.get(named) ?? Promise.resolve())
    .catch(() => {})
    .then(() => importSource(world, source, { ...options, isStill }, named));
  imports.set(named, running);
  return running.finally(() => imports.get(named) === running && imports.delete(named));
}

/**
 * Two files may have the same name, size and time: a logo in two colours, whatever was unpacked together. The later one
 * gets a key of its own.
 */
async function keyByContent(world: EditorWorld, source: Source, named: string): Promise<string> {
  const known = [...world.assets.values()].find(({ hash }) => hash === named);
  if (!known || !(source instanceof File)) return named;
  const there = await readWholeFile(known).catch(() => null);
  if (there?.size !== source.size) return named;
  const [here, other] = await Promise.all([source, there].map(contentDigest));
  return here === other ? named : `${named}-${here!.slice(0, 12)}`;
}

async function importSource(
  world: EditorWorld,
  source: Source,
  options: ImportOptions,
  named: string,
): Promise<AssetRecord> {
  const key = await keyByContent(world, source, named);
  const known = [...world.assets.values()].find(({ hash }) => hash === key);
  if (source instanceof FileSystemDirectoryHandle) {
    const moved = await reconnectFolder(world, source, known, key);
    if (moved) return moved;
  }
  if (known) {
    if (source instanceof File && !(await readWholeFile(known).catch(() => null)))
      await writeRestoredMediaFile(world, known, source);
    return world.assets.get(known.id) ?? known;
  }
  return importAssetFile(world, source, options, key);
}

/** What a folder of frames holds, whatever its name. */
const contentOf = (key: string) => key.split("-").slice(-3).join();

/**
 * Gives a sequence its folder back that was moved or renamed, or that another device has brought. Null when no sequence lacks
 * this one.
 */
async function reconnectFolder(
  world: EditorWorld,
  folder: FileSystemDirectoryHandle,
  known: AssetRecord | undefined,
  key: string,
): Promise<AssetRecord | null> {
  const alike = [...world.assets.values()].filter(
    ({ type, hash }) => type === "SEQUENCE" && contentOf(hash) === contentOf(key),
  );
  for (const { id, directoryHandle } of known ? [known] : alike) {
    const frames = directoryHandle && (await listFramePictures(directoryHandle).catch(() => []));
    if (frames?.length) continue;
    const [handle] = await listFramePictures(folder);
    if (!handle) return null;
    await updateAssetRecords(world, [{ id, handle, directoryHandle: folder, velkGap: undefined }]);
    refreshAssetMedia(world, id);
    return world.assets.get(id) ?? null;
  }
  return null;
}

/** Nobody hears of the files of a project that no page shows. */
const noticesOf = ({ mode }: EditorWorld): Pick<Notices, "success" | "warning"> =>
  mode === "realtime" ? notices : { success() {}, warning() {} };

async function sourceOf(
  item: ImportItem,
  tell: ReturnType<typeof noticesOf>,
  isStill: boolean,
): Promise<Source> {
  if (typeof item === "string") {
    const address = URL.canParse(item) ? new URL(item).protocol : "";
    if (!["https:", "http:", "blob:", "data:"].includes(address)) throw new Error("Invalid URL");
    return item;
  }
  if (typeof DataTransferItem !== "undefined" && item instanceof DataTransferItem) {
    const file = await fileFromDataTransferItem(item);
    if (!file) throw new Error("Failed to get file from data transfer item");
    return sourceOf(file, tell, isStill);
  }
  if (item instanceof File) return normalizeImportedFile(item, tell, isStill);
  if (item.kind === "directory") return item as FileSystemDirectoryHandle;
  if ("getFile" in item) return normalizeImportedFile(await item.getFile(), tell, isStill);
  throw new Error("Could not generate hash for handle");
}

const fileKey = ({ name, size, lastModified }: File) => `${name}-${size}-${lastModified}`;

async function importKey(source: Source): Promise<string> {
  if (typeof source === "string") return source;
  if (source instanceof File) return fileKey(source);
  let [count, size, modified] = [0, 0, 0];
  for await (const entry of source.values()) {
    if (entry.kind !== "file") continue;
    const file = await (entry as FileSystemFileHandle).getFile();
    count += 1;
    size += file.size;
    modified += file.lastModified;
  }
  return `seq:${source.name}-${size}-${modified}-${count}`;
}

async function importAssetFile(
  world: EditorWorld,
  source: Source,
  options: ImportOptions,
  key: string,
): Promise<AssetRecord> {
  const id = newAssetId(world);
  const { createdAt = new Date().toISOString() } = options;
  const folderId = options.folderId ?? null;
  const describe = (name: string, mimeType: string, file: File, handle: StoredFileHandle) => ({
    id,
    hash: key,
    createdAt,
    lastModified: file.lastModified,
    name,
    mimeType,
    size: file.size,
    handle,
    generationId: options.generationId ?? null,
    generationKey: options.generationKey ?? null,
    generationOutputIndex: options.generationOutputIndex ?? null,
    folderId,
    ...(options.velkStarter ? { velkStarterFingerprint: starterFingerprint(name, key, folderId) } : {}),
  });

  if (typeof source === "object" && "kind" in source) {
    const mimeType = await detectMimeType(source);
    const frames = await listFramePictures(source);
    const [first] = frames;
    if (!mimeType || !first) throw new Error("Could not detect MIME type");
    const file = await first.getFile();
    return saveAssetRecord(world, {
      ...describe(options.name || source.name, mimeType, file, first),
      type: "SEQUENCE",
      ...(await readImageSize(file, mimeType)),
      frameRate: SEQUENCE_FRAME_RATE,
      duration: frames.length / SEQUENCE_FRAME_RATE,
      directoryHandle: source,
    });
  }

  let stored: StoredFile;
  let name: string;
  let mimeType: string | null;
  if (typeof source === "string") {
    name = options.name || nameFromUrl(source);
    ({ stored, mimeType } = await download(world, id, source, options.isStill));
  } else {
    name = options.name || source.name;
    if (source.size === 0) throw new Error("This file is empty.");
    mimeType = await detectMimeType(source);
    if (!mimeType) throw new Error("Could not detect MIME type");
    stored = await storeAssetFile(world.projectId, id, mimeType, source);
  }
  try {
    if (!mimeType) throw new Error("Could not detect MIME type");
    const file = await stored.handle.getFile();
    const probed = await probeMediaFile(file, mimeType);
    const record = { ...describe(name, mimeType, file, stored.handle), ...probed };
    const saved = await saveAssetRecord(world, record);
    if (saved.type === "VIDEO") {
      // Its layer would be empty until the first frame is there.
      const patience = new Promise((resolve) => setTimeout(resolve, FIRST_PICTURE_MS));
      await Promise.race([prepareFirstPicture(saved).catch(() => {}), patience]);
    }
    const unplayable = probed.duration === undefined ? [] : await listUnplayable(file).catch(() => []);
    if (unplayable.length) {
      // It stays, for other devices may play it.
      tellUnplayable(noticesOf(world), unplayable, name);
    }
    if (probed.duration !== undefined && (await isCutOff(file).catch(() => false))) {
      const advice = "Its end is missing. Copy or download it again, then replace it.";
      noticesOf(world).warning(`${name} isn’t whole`, advice);
    }
    return saved;
  } catch (error) {
    await stored.discard();
    throw error;
  }
}

function nameFromUrl(url: string): string {
  const last = url.startsWith("data:") ? "" : url.slice(url.lastIndexOf("/") + 1);
  return (last || `Unnamed_${nanoid(8)}`).slice(0, MAX_URL_NAME);
}

async function download(world: EditorWorld, id: string, url: string, isStill = false) {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`The file could not be downloaded (${response.status}).`);
  if (!response.body) throw new Error("Failed to stream file");
  const told = (response.headers.get("content-type") ?? "").split(";", 1)[0]!.trim();
  const path = url.startsWith("data:") ? "" : url.split(/[?#]/, 1)[0]!;
  if (told.startsWith("image/")) {
    const picture = new File([await response.blob()], nameFromUrl(path), { type: told });
    const file = await normalizeImportedFile(picture, noticesOf(world), isStill);
    const mimeType = await detectMimeType(file);
    return { stored: await storeAssetFile(world.projectId, id, mimeType ?? told, file), mimeType };
  }
  const stored = await storeAssetFile(world.projectId, id, told, response.body);
  try {
    const file = new File([await stored.handle.getFile()], path, { type: told });
    return { stored, mimeType: await detectMimeType(file) };
  } catch (error) {
    await stored.discard();
    throw error;
  }
}

/**
 * What a drop brought. Call it for every item while the drop event is handled, and wait afterwards: the items
 * are empty once the event is over.
 */
export async function fileFromDataTransferItem(
  item: DataTransferItem | null | undefined,
): Promise<File | FileSystemFileHandle | FileSystemDirectoryHandle | DesktopFileHandle | null> {
  if (!item) return null;
  const file = item.getAsFile();
  if (!("getAsFileSystemHandle" in item)) return file;
  const ask = item.getAsFileSystemHandle as () => Promise<FileSystemHandle | null>;
  const handle = await ask.call(item);
  if (handle?.kind === "directory") return handle as FileSystemDirectoryHandle;
  // What is dragged out of another page is a file of its own, on no disk.
  if (handle?.kind !== "file") return file;
  const path = file ? desktopBridge()?.getPathForFile(file) : "";
  return file && path ? DesktopFileHandle.fromFile(path, file) : (handle as FileSystemFileHandle);
}

/** A record for a file on disk that the project doesn't keep. */
export async function buildPathAssetRecord(handle: DesktopFileHandle): Promise<AssetRecord> {
  const file = await handle.getFile();
  const mimeType = await detectMimeType(file);
  if (!mimeType) throw new Error("Could not detect MIME type");
  return {
    id: handle.path,
    hash: fileKey(file),
    createdAt: new Date().toISOString(),
    lastModified: file.lastModified,
    name: handle.name,
    mimeType,
    size: file.size,
    handle,
    generationId: null,
    generationKey: null,
    folderId: null,
    ...(await probeMediaFile(file, mimeType)),
  };
}
