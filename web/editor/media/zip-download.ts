import { type AssetRecord, listFramePictures, readWholeFile } from "@document/sources";
import {
  canUseSaveFilePicker,
  caseInsensitiveNameSet,
  freeFileName,
  isAbortError,
  type NameSet,
  pickSaveFile,
  safeFileName,
} from "@export/targets";
import { downloadFile, hasFileExtension, removeEmptyFile } from "@ground/desktop";
import { downloadAssetFile } from "@library/assets";
import { tellFailure, toast, userFacingErrorMessage } from "@ui/kit";

const ZIP_NAME = "Velk media.zip";
/** What names, times and checksums of an entry take at most. */
const ENTRY_OVERHEAD = 65_536;
/** The largest archive that is put together in memory. */
const MEMORY_LIMIT = 32 * 2 ** 20;
/** By then the browser has long read a download out of the page's storage. */
const STALE_MS = 24 * 60 * 60 * 1000;
const STORAGE_FOLDER = "velk-compressor-exports";
const OWN_FILE = /^[0-9a-f-]{36}\.zip$/;

interface ZipSink {
  writable: WritableStream<Uint8Array>;
  /** "saved" where the person chose, or "started" as a download. */
  finish(): Promise<"saved" | "started">;
  abort(): Promise<unknown>;
}

/** Saves media on the person's computer: a file as it is, several files and folders of pictures in an archive. */
export const downloadMedia = (assets: readonly AssetRecord[]): Promise<void> =>
  assets.length === 1 && assets[0]!.type !== "SEQUENCE"
    ? downloadAssetFile(assets[0]!)
    : downloadAssetsAsZip(assets);

interface ZipEntry {
  name: string;
  file: File;
}

/** The files of an asset under the names that they get in an archive. */
async function zipEntriesOf(asset: AssetRecord, used: NameSet): Promise<ZipEntry[]> {
  if (asset.type !== "SEQUENCE" || !asset.directoryHandle) {
    const file = await readWholeFile(asset);
    return [{ name: uniqueZipEntryName(asset.name, file.name, used), file }];
  }
  const folder = takeName(safeFileName(asset.name) || "frames", used);
  const frames = await listFramePictures(asset.directoryHandle);
  const files = await Promise.all(frames.map((frame) => frame.getFile()));
  return files.map((file) => ({ name: `${folder}/${file.name}`, file }));
}

/** Packs media into one archive for the person's computer. It tells of its end, good or bad, itself. */
export async function downloadAssetsAsZip(assets: readonly AssetRecord[]): Promise<void> {
  if (assets.length === 0) return;
  const used = caseInsensitiveNameSet();
  const entries: ZipEntry[] = [];
  try {
    for (const asset of assets) entries.push(...(await zipEntriesOf(asset, used)));
  } catch (error) {
    tellFailure("Couldn’t zip the files")(error);
    return;
  }
  const bytes = entries.reduce((sum, { file }) => sum + file.size + ENTRY_OVERHEAD, ENTRY_OVERHEAD);
  let sink: ZipSink | null;
  try {
    sink = await openZipSink(bytes);
  } catch (error) {
    tellFailure("Couldn’t save the zip")(error);
    return;
  }
  if (!sink) return;
  const notice = toast.loading(`Zipping ${entries.length} files…`);
  try {
    const { ZipWriter } = await import("@zip.js/zip.js");
    // Media is compressed already.
    const zip = new ZipWriter(sink.writable, { level: 0, bufferedWrite: false, useWebWorkers: false });
    for (const { name, file } of entries) {
      await zip.add(
        name,
        { readable: file.stream(), size: file.size },
        { lastModDate: new Date(file.lastModified || Date.now()), uncompressedSize: file.size },
      );
    }
    await zip.close();
    const done = (await sink.finish()) === "saved" ? "Saved" : "Downloading";
    toast.success(`${done} ${entries.length} files as a zip`, { id: notice });
  } catch (error) {
    await sink.abort().catch(() => {});
    toast.error("Couldn’t zip the files", { id: notice, description: userFacingErrorMessage(error) });
  }
}

/** A name that no other entry has, wherever the archive is unpacked, and that can't lead out of the folder there. */
export function uniqueZipEntryName(displayName: string, fileName: string, used: NameSet): string {
  let name = safeFileName(displayName) || safeFileName(fileName) || "file";
  if (!hasFileExtension(name)) name += /\.[a-z0-9]{1,5}$/i.exec(fileName)?.[0] ?? "";
  return takeName(name, used);
}

function takeName(wanted: string, used: NameSet): string {
  const name = freeFileName(wanted, used.has);
  used.add(name);
  return name;
}

/** Where the archive goes: a file that the person picks, else a download. Null when they closed the picker. */
async function openZipSink(bytes: number): Promise<ZipSink | null> {
  if (canUseSaveFilePicker()) {
    try {
      return await openPickedFile();
    } catch (error) {
      // To look at thousands of pictures took so long that the click no longer counts.
      if ((error as Error).name !== "SecurityError") throw error;
    }
  }
  if ("storage" in navigator && "getDirectory" in navigator.storage) return openStoredFile(bytes);
  return openMemory(bytes);
}

async function openPickedFile(): Promise<ZipSink | null> {
  const type = { description: "ZIP archive", accept: { "application/zip": [".zip"] } };
  const options = { suggestedName: ZIP_NAME, types: [type], excludeAcceptAllOption: true };
  const handle = await pickSaveFile(options).catch((error) => {
    if (isAbortError(error)) return null;
    throw error;
  });
  if (!handle) return null;
  if (!/\.zip$/i.test(handle.name) || (await handle.getFile()).size > 0) {
    throw new Error("Choose a new ZIP filename. Existing files are never replaced.");
  }
  const writable = await handle.createWritable();
  return {
    writable,
    finish: async () => "saved",
    abort: () => writable.abort().then(() => removeEmptyFile(handle)),
  };
}

async function openStoredFile(bytes: number): Promise<ZipSink> {
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle(STORAGE_FOLDER, { create: true });
  await removeStaleFiles(folder);
  const { quota, usage } = await navigator.storage.estimate();
  if (quota !== undefined && usage !== undefined && quota - usage < bytes) {
    throw new Error("Not enough browser storage for this ZIP. Use desktop or download files individually.");
  }
  const name = `${crypto.randomUUID()}.zip`;
  const remove = () => folder.removeEntry(name).catch(() => {});
  const handle = await folder.getFileHandle(name, { create: true });
  try {
    const writable = await handle.createWritable();
    return {
      writable,
      async finish() {
        // The file stays for the browser to read from; a later archive clears it away.
        await downloadFile(await handle.getFile(), ZIP_NAME);
        return "started";
      },
      abort: () =>
        writable
          .abort()
          .catch(() => {})
          .then(remove),
    };
  } catch (error) {
    await remove();
    throw error;
  }
}

async function removeStaleFiles(folder: FileSystemDirectoryHandle): Promise<void> {
  for await (const [name, entry] of folder.entries()) {
    if (entry.kind !== "file" || !OWN_FILE.test(name)) continue;
    try {
      const { lastModified } = await (entry as FileSystemFileHandle).getFile();
      if (Date.now() - lastModified > STALE_MS) await folder.removeEntry(name);
    } catch {
      // Another tab may be writing or removing it.
    }
  }
}

function openMemory(bytes: number): ZipSink {
  if (bytes > MEMORY_LIMIT) {
    throw new Error(
      "This browser cannot safely save a ZIP this large. Use desktop or download files individually.",
    );
  }
  let parts: Uint8Array<ArrayBuffer>[] = [];
  let written = 0;
  const writable = new WritableStream<Uint8Array>({
    write(chunk) {
      written += chunk.length;
      if (written > MEMORY_LIMIT) throw new Error("This ZIP exceeds the browser’s safe download size.");
      parts.push(chunk.slice());
    },
  });
  return {
    writable,
    async finish() {
      await downloadFile(new Blob(parts, { type: "application/zip" }), ZIP_NAME);
      parts = [];
      return "started";
    },
    async abort() {
      parts = [];
      await writable.abort();
    },
  };
}
