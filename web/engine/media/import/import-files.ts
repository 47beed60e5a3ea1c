import type { AssetRecord } from "@engine/media/source";
import { notices } from "@engine/page";
import type { EditorWorld } from "@engine/world/core";
import { createSignal } from "solid-js";
import { type ImportItem, type ImportOptions, importMediaAsset } from "./import";

/** A notice with more lines would cover the page. */
const MOST_FAILURES = 4;

/** Said to callers; a person is told what would be of use. */
const UNUSABLE = ["Could not detect MIME type", "Unsupported file type"];

/** Whether a folder of pictures also holds folders, films, sounds or subtitles, which its sequence leaves out. */
async function holdsOtherMedia(folder: FileSystemDirectoryHandle): Promise<boolean> {
  for await (const entry of folder.values()) {
    if (entry.name.startsWith(".")) continue;
    if (entry.kind === "directory") return true;
    const { type } = await (entry as FileSystemFileHandle).getFile();
    if (/^(audio|video)\//.test(type) || /\.(srt|vtt)$/i.test(entry.name)) return true;
  }
  return false;
}

/** What a drop or a picker brings; a drop's items are still on their way. */
export type PendingImport = ImportItem | null | Promise<ImportItem | null>;

const [running, setRunning] = createSignal(0);
/** Files that are on their way into the project, wherever they were dropped or chosen. Reactive. */
export const importingCount = running;

/** Lets a piece of work count as media that are on their way. */
export async function whileImporting<T>(work: () => Promise<T>): Promise<T> {
  setRunning((count) => count + 1);
  try {
    return await work();
  } finally {
    setRunning((count) => count - 1);
  }
}

/** Imports files side by side, in their order. What can't be imported is told in one notice. */
export async function importMediaFiles(
  world: EditorWorld,
  files: readonly PendingImport[],
  options: ImportOptions & { failure?: string } = {},
): Promise<AssetRecord[]> {
  const { failure = "Couldn’t import media", ...rest } = options;
  const fields = { createdAt: new Date().toISOString(), ...rest };
  const failures: string[] = [];
  const importOne = async (pending: PendingImport) => {
    let name = "";
    let folder: FileSystemDirectoryHandle | null = null;
    try {
      const file = await pending;
      if (!file) throw new Error("Failed to get file from data transfer item");
      if (typeof file === "object" && "name" in file) name = file.name;
      if (file instanceof FileSystemDirectoryHandle) folder = file;
      const asset = await importMediaAsset(world, file, fields);
      if (folder && (await holdsOtherMedia(folder))) {
        const advice = "They play as an image sequence. Import the folder’s other files by themselves.";
        notices.warning(`Only the pictures in ${name} were imported`, advice);
      }
      return asset;
    } catch (error) {
      const reason = UNUSABLE.includes((error as Error)?.message)
        ? `This is no ${folder ? "folder of pictures" : "picture, film, sound or subtitle file"} that can be read here.`
        : notices.explain(error);
      failures.push(`${name && `${name}: `}${reason}`);
      return [];
    } finally {
      setRunning((count) => count - 1);
    }
  };
  setRunning((count) => count + files.length);
  const assets = (await Promise.all(files.map(importOne))).flat();
  if (failures.length) {
    const more = failures.length - MOST_FAILURES;
    const lines = more > 1 ? [...failures.slice(0, MOST_FAILURES), `and ${more} more`] : failures;
    notices.error(failure, lines.join("\n"));
  }
  return assets;
}
