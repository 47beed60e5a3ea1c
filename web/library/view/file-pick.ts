import type { LibraryFileRow } from "@document/store";
import { downloadMediaFile, signMediaUrls } from "@service/studio";
import type { LibraryPickerTarget, PickedMedia } from "../picker";

const MB = 2 ** 20;

export interface FilePickOptions {
  /** One call for each file, or one for all. */
  filePick?: (file: File) => void | Promise<void>;
  filePickBatch?: (files: File[], origin: "library" | "computer") => void | Promise<void>;
  filePickMedia?: PickedMedia;
  /** What the computer's file dialog offers. */
  filePickAccept?: string;
  filePickAccepts?: (file: { name: string; type: string }) => boolean;
  /** What the files are for. */
  filePickLabel?: string;
  filePickMax?: number;
  /** Of all files together. */
  filePickMaxBytes?: number;
}

/** Hands files instead of a project's assets to whoever opened the library; null when nobody asked for files. */
export function createFilePick(options: FilePickOptions) {
  const {
    filePick,
    filePickBatch,
    filePickAccepts: accepts,
    filePickMaxBytes: maxBytes = Infinity,
  } = options;
  if (!filePick && !filePickBatch) return null;
  const max = Math.max(1, options.filePickMax ?? 1);
  const media = options.filePickMedia ?? "images";
  const label = options.filePickLabel ?? "background";
  const target: LibraryPickerTarget = {
    kind: "files",
    label,
    max,
    media,
    action: filePickBatch ? "add" : "use",
  };
  const tooMany = max === 1 ? "Choose one file." : `Choose up to ${max} files for this batch.`;
  const tooLarge = `Choose up to ${Math.round(maxBytes / MB)} MB at a time.`;

  /** Hands over in the given order until `signal` says that nobody waits any more. */
  async function handOver(files: File[], origin: "library" | "computer", signal: AbortSignal): Promise<void> {
    signal.throwIfAborted();
    if (filePickBatch) return filePickBatch(files, origin);
    for (const file of files) {
      signal.throwIfAborted();
      await filePick?.(file);
    }
  }

  async function download(rows: readonly LibraryFileRow[], signal: AbortSignal): Promise<File[]> {
    const urls = await signMediaUrls(
      rows.map(({ path }) => path),
      { signal },
    );
    const files: File[] = [];
    let bytes = 0;
    for (const { path, name, mime, created_at } of rows) {
      const url = urls.get(path);
      if (!url) throw new Error("A file could not be signed.");
      const content = await downloadMediaFile(url, signal);
      bytes += content.size;
      if (bytes > maxBytes) throw new Error(tooLarge);
      files.push(
        new File([content], name, { type: mime, lastModified: Date.parse(created_at) || undefined }),
      );
    }
    return files;
  }

  return {
    target,
    isBatch: Boolean(filePickBatch),
    input: {
      multiple: max > 1,
      accept: options.filePickAccept ?? (media === "images" ? "image/*" : "image/*,video/*"),
      label: max > 1 ? `Import ${label}` : `Import ${label} image`,
    },
    /** What a person is told when a pick fails. */
    failure: filePickBatch
      ? "These files could not be added. Try selecting fewer files or choosing them from your computer."
      : "This image could not be used. Try a PNG, JPEG or WebP image.",
    /** Why these files can't be taken together, or null. */
    refuse(sizes: readonly (number | null)[]): string | null {
      if (sizes.length > max) return tooMany;
      return sizes.reduce<number>((sum, size) => sum + (size ?? 0), 0) > maxBytes ? tooLarge : null;
    },
    async pickLibraryFiles(rows: readonly LibraryFileRow[], signal: AbortSignal): Promise<void> {
      if (accepts && !rows.every(({ name, mime }) => accepts({ name, type: mime })))
        throw new Error("Not every file can be used.");
      await handOver(await download(rows, signal), "library", signal);
    },
    pickComputerFiles: (files: File[], signal: AbortSignal) => handOver(files, "computer", signal),
    /** Somebody who takes files one by one gets the first ones. */
    takeable: (files: File[]): File[] => (filePickBatch ? files : files.slice(0, max)),
  };
}

export type FilePick = NonNullable<ReturnType<typeof createFilePick>>;
