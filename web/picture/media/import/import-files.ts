import { type AssetRecord, listFramePictures } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { createPlaces } from "@ground/basics";
import { beginLongWork, notices } from "@ground/page";
import { createSignal } from "solid-js";
import { createMediaFolder, deleteFolderTree, folderWithDescendants } from "./folders";
import { type ImportItem, type ImportOptions, importMediaAsset } from "./import";

/** A notice with more lines would cover the page. */
const MOST_FAILURES = 4;

/** Said to callers; a person is told what would be of use. */
const UNUSABLE = [
  "Could not detect MIME type",
  "Unsupported file type",
  "Video track not found",
  "Sample rate not found",
  "Channels not found",
];

/** A picture's name, with what it shares with its neighbours in a series. */
const NUMBERED = /^(.*?)\d+\.[^.]+$/;

/** What a folder holds besides hidden files, by name. */
async function entriesOf(folder: FileSystemDirectoryHandle): Promise<FileSystemHandle[]> {
  const entries: FileSystemHandle[] = [];
  for await (const entry of folder.values()) if (!entry.name.startsWith(".")) entries.push(entry);
  return entries.sort((a, b) => a.name.localeCompare(b.name, undefined, { numeric: true }));
}

/** Only pictures that are numbered one after another are the frames of a film. */
async function isImageSequence(
  folder: FileSystemDirectoryHandle,
  entries: readonly FileSystemHandle[],
): Promise<boolean> {
  if (entries.length < 2 || (await listFramePictures(folder)).length < entries.length) return false;
  const series = new Set(entries.map(({ name }) => NUMBERED.exec(name)?.[1]));
  return series.size === 1 && !series.has(undefined);
}

/** What a drop or a picker brings; a drop's items are still on their way. */
export type PendingImport = ImportItem | null | Promise<ImportItem | null>;

const [running, setRunning] = createSignal(0);
let endWork: (() => void) | undefined;
function count(files: number): void {
  setRunning((before) => before + files);
  if (running() > 0) endWork ??= beginLongWork("import");
  else {
    endWork?.();
    endWork = undefined;
  }
}
/** Files that are on their way into the project, wherever they were dropped or chosen. Reactive. */
export const importingCount = running;

/** Lets a piece of work count as media that are on their way. */
export async function whileImporting<T>(work: () => Promise<T>): Promise<T> {
  count(1);
  try {
    return await work();
  } finally {
    count(-1);
  }
}

/** A large photo takes some 150 MB while it is made smaller, and a folder may hold thousands. */
const inTurn = createPlaces(8);

/**
 * Imports files side by side, in their order. A folder comes as a folder of its name, with all that it holds, or as a film
 * where that are numbered pictures. What can't be imported is told in one notice.
 */
export async function importMediaFiles(
  world: EditorWorld,
  files: readonly PendingImport[],
  options: ImportOptions & { failure?: string } = {},
): Promise<AssetRecord[]> {
  const { failure = "Couldn’t import media", ...rest } = options;
  const fields = { createdAt: new Date().toISOString(), ...rest };
  const failures: string[] = [];

  async function importFolder(
    source: FileSystemDirectoryHandle,
    into: ImportOptions,
    isInFolder: boolean,
  ): Promise<AssetRecord[]> {
    const entries = await entriesOf(source);
    if (await isImageSequence(source, entries)) return [await importMediaAsset(world, source, into)];
    const { id } = await createMediaFolder(world, source.name, into.folderId ?? null);
    const assets = await importAll(entries as ImportItem[], { ...into, folderId: id }, true);
    // What was here before stays where it lies, and may have left nothing for this folder.
    const folders = folderWithDescendants(world, id);
    if (![...world.assets.values()].some(({ folderId }) => folderId && folders.has(folderId)))
      await deleteFolderTree(world, id);
    if (!assets.length && !isInFolder)
      failures.push(`${source.name}: There is no picture, film, sound or subtitle file in this folder.`);
    return assets;
  }

  async function importOne(pending: PendingImport, into: ImportOptions, isInFolder: boolean) {
    let name = "";
    try {
      const file = await pending;
      if (!file) throw new Error("Failed to get file from data transfer item");
      if (typeof file === "object" && "name" in file) name = file.name;
      if (file instanceof FileSystemDirectoryHandle) return await importFolder(file, into, isInFolder);
      return [await inTurn(() => importMediaAsset(world, file, into))];
    } catch (error) {
      const isUnusable = UNUSABLE.includes((error as Error)?.message);
      const reason = isUnusable
        ? "This is no picture, film, sound or subtitle file that can be read here."
        : notices.explain(error);
      // Nobody chose the notes and lists that lie among their films.
      if (!isUnusable || !isInFolder) failures.push(`${name && `${name}: `}${reason}`);
      return [];
    } finally {
      count(-1);
    }
  }

  async function importAll(items: readonly PendingImport[], into: ImportOptions, isInFolder = false) {
    count(items.length);
    return (await Promise.all(items.map((item) => importOne(item, into, isInFolder)))).flat();
  }

  const assets = await importAll(files, fields);
  if (failures.length) {
    const more = failures.length - MOST_FAILURES;
    const lines = more > 1 ? [...failures.slice(0, MOST_FAILURES), `and ${more} more`] : failures;
    notices.error(failure, lines.join("\n"));
  }
  return assets;
}
