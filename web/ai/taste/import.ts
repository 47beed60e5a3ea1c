/*
 * Brings picture and video files into the library of references. Dropped entries are first
 * unfolded into files that remember their folder. Three workers then take files from one list;
 * each file is measured, compared with the library and with those under way, uploaded, saved and
 * only then shown. Progress is shared by all imports that run at the same time, and a failure
 * concerns its own file only.
 */
import { type TasteItem, uploadTaste } from "@contracts/taste";
import { ask } from "@service/studio/ask";
import { tellFailure, toast } from "@ui/kit";
import { createSignal } from "solid-js";
import { facetsFromFolderName } from "./folders";
import { addTasteItem, countReferences, saveItems, setStatusFilter, tasteItems } from "./items";
import {
  isDuplicateReference,
  type MeasuredFile,
  measureFile,
  showSame,
  type TasteMeasures,
} from "./measure";

export interface FoundFile {
  file: File;
  /** The name of the folder that it lay in. */
  folder: string | null;
}

const AT_ONCE = 3;

const [progress, setProgress] = createSignal<{ done: number; total: number } | null>(null);
export const importProgress = progress;

const newId = () => `ref-${crypto.randomUUID().replaceAll("-", "").slice(0, 12)}`;

/** Whether the library has a picture, or gets it just now. */
async function isKnown(file: MeasuredFile, others: ReadonlySet<MeasuredFile>): Promise<boolean> {
  // The cheap comparison of measures picks candidates; only for these are the thumbnails
  // themselves compared.
  const isAlike = (item: TasteMeasures) => isDuplicateReference(item, file);
  for (const { thumbnail } of [...others].filter(isAlike)) {
    if (await showSame(thumbnail, file.thumbnail)) return true;
  }
  for (const { thumb_url: address } of tasteItems().filter(isAlike)) {
    // One that can't be had now is no reason to leave a file out.
    const answer = address ? await fetch(address).catch(() => null) : null;
    // A thumbnail that can't be compared counts as different, so in doubt the file is imported.
    const isSame = answer?.ok && (await showSame(await answer.blob(), file.thumbnail).catch(() => false));
    if (isSame) return true;
  }
  return false;
}

/** Takes a file into the library, unless it is there. */
async function importFile({ file, folder }: FoundFile, others: Set<MeasuredFile>): Promise<boolean> {
  const found = await measureFile(file);
  const { palette, thumbnail, ...measured } = found;
  // The same picture may be on its way twice.
  const before = new Set(others);
  // Joins the set only after the copy was taken, with no wait between the two. Of two equal files
  // the later one thus sees the earlier, but not the other way round, so one of them goes on. With
  // a shared view each could skip because of the other.
  others.add(found);
  try {
    if (await isKnown(found, before)) return false;
    // Media and thumbnail are uploaded under the same id, which also becomes the item's.
    const id = newId();
    const media = await ask(uploadTaste, { query: { id, part: "media" }, body: file });
    const thumb = await ask(uploadTaste, { query: { id, part: "thumb" }, body: thumbnail });
    const now = new Date().toISOString();
    const item = {
      ...measured,
      ...{ id, url: media.url, media_key: media.key, thumb_url: thumb.url, thumb_key: thumb.key },
      measures: { phash: measured.phash, palette, file: file.name, ...(folder && { folders: [folder] }) },
      ...{ why: "", status: "pending", tags: facetsFromFolderName(folder) },
      ...{ source_url: null, credit: null, quality: null, created_at: now, updated_at: now },
    } satisfies TasteItem;
    // Saved before it is shown, so a failed save leaves nothing in the list that isn't stored.
    await saveItems([item]);
    addTasteItem(item);
    return true;
  } finally {
    others.delete(found);
  }
}

export async function importTasteFiles(found: readonly FoundFile[]): Promise<void> {
  if (!found.length) return;
  // Adds to an import that is still running: with 2 of 5 done, 3 more files make it 2 of 8.
  const total = (progress()?.total ?? 0) + found.length;
  setProgress({ done: progress()?.done ?? 0, total });
  let added = 0;
  let skipped = 0;
  const others = new Set<MeasuredFile>();
  // One iterator for all workers. Each takes the next file from it, so none is handled twice and a
  // slow one doesn't hold up the others.
  const waiting = found.values();
  const work = async () => {
    for (const next of waiting) {
      try {
        if (!/^(image|video)\//.test(next.file.type))
          throw new Error("Only pictures and videos can be references.");
        if (await importFile(next, others)) added++;
        else skipped++;
      } catch (error) {
        tellFailure(`${next.file.name} didn’t import`)(error);
      }
      setProgress((at) => at && { ...at, done: at.done + 1 });
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, work));
  // Cleared only when everything is done; another import may still be counting on it.
  setProgress((at) => (at && at.done < at.total ? at : null));
  const description = skipped ? `${skipped} skipped because they’re already in the library.` : undefined;
  if (added) {
    // New references are pending, so the filter is set to where they can be seen.
    setStatusFilter("pending");
    toast.success(`Added ${countReferences(added)} to review`, { description });
  } else if (skipped) toast.info("Nothing new", { description });
}

async function listEntry(entry: FileSystemEntry, folder: string | null): Promise<FoundFile[]> {
  // Hidden files and folders are left out, such as .DS_Store.
  if (entry.name.startsWith(".")) return [];
  if (entry.isFile) {
    const file = await new Promise<File>((found, fail) => (entry as FileSystemFileEntry).file(found, fail));
    return [{ file, folder }];
  }
  const reader = (entry as FileSystemDirectoryEntry).createReader();
  const files: FoundFile[] = [];
  // A folder is told in pieces, the last of which is empty.
  for (;;) {
    const inside = await new Promise<FileSystemEntry[]>((found, fail) => reader.readEntries(found, fail));
    if (!inside.length) return files;
    // Files get the name of the innermost folder: one in “Brand/Logos” is told to lie in “Logos”.
    for (const next of inside) files.push(...(await listEntry(next, entry.name)));
  }
}

/** Dropped files, also those in dropped folders. */
export async function listDroppedFiles({ items }: DataTransfer): Promise<FoundFile[]> {
  // They can only be asked for during the drop itself.
  const entries = [...items].flatMap((item) => item.webkitGetAsEntry() ?? []);
  // What was dropped without a folder has null for it, and so gets no tags from a name.
  return (await Promise.all(entries.map((entry) => listEntry(entry, null)))).flat();
}
