import { MAIN_CHANNELS } from "@contracts/channels";
import { downloadFile, mainBridgeClient, removeEmptyFile } from "@ground/desktop";
import { caseInsensitiveNameSet, freeFileName, splitFileName } from "./file-names";
import { type FileTarget, NativeFileTarget, releaseWriteGrant } from "./file-targets";
import type { FilesDestination, ImageDestination } from "./save-routes";

export interface SavedFile {
  name: string;
  /** Only of files that the desktop process wrote. */
  path?: string;
  bytes: number;
}

/**
 * Writes a file of the desktop; answers its size. A failure leaves the file that was there; an `exclusive` one fails where
 * there is any.
 */
export async function writeFileNative(
  path: string,
  blob: Blob,
  options: { exclusive?: boolean } = {},
): Promise<number> {
  const target = new NativeFileTarget(path, { atomic: true });
  try {
    const writer = (await target.createWritable(options)).getWriter();
    let position = 0;
    // Long films don't fit into the page's memory.
    for await (const data of blob.stream() as unknown as AsyncIterable<Uint8Array<ArrayBuffer>>) {
      await writer.write({ type: "write", data, position });
      position += data.length;
    }
    await writer.close();
    await target.finish();
  } catch (error) {
    await target.dispose().catch(() => {});
    throw error;
  }
  return target.size ?? blob.size;
}

export async function writeFileHandle(handle: FileTarget, blob: Blob): Promise<void> {
  const writer = (await handle.createWritable()).getWriter();
  try {
    await writer.write(blob);
    await writer.close();
  } catch (error) {
    await writer.abort().catch(() => {});
    throw error;
  }
}

export async function saveToDestination(destination: ImageDestination, blob: Blob): Promise<SavedFile> {
  const { name } = destination;
  if (destination.kind === "native") {
    return { name, path: destination.path, bytes: await writeFileNative(destination.path, blob) };
  }
  if (destination.kind === "handle") await writeFileHandle(destination.handle, blob);
  else await downloadFile(blob, name);
  return { name, bytes: blob.size };
}

/** For a chosen destination that nothing will be written to after all. */
export async function releaseDestination(destination: ImageDestination): Promise<void> {
  if (destination.kind === "native") await releaseWriteGrant(destination.path);
  if (destination.kind === "handle") await removeEmptyFile(destination.handle);
}

/** Adds a file under its name, or a free one beside it: "a (2).png", or "a (1).png" for a copy. */
export async function addFileToDestination(
  destination: FilesDestination,
  fileName: string,
  blob: Blob,
  style: "paren" | "copy" = "paren",
): Promise<SavedFile> {
  const first = style === "copy" ? 1 : 2;
  if (destination.kind === "native") {
    const { path, name } = await mainBridgeClient.call(MAIN_CHANNELS.EXPORT_FREE_NAME, {
      folder: destination.path,
      ...splitFileName(fileName),
      style,
    });
    return { name, path, bytes: await writeFileNative(path, blob) };
  }
  if (destination.kind === "handle") {
    const taken = caseInsensitiveNameSet();
    for await (const name of destination.handle.keys()) taken.add(name);
    const name = freeFileName(fileName, taken.has, first);
    const handle = await destination.handle.getFileHandle(name, { create: true });
    try {
      await writeFileHandle(handle, blob);
    } catch (error) {
      await removeEmptyFile(handle);
      throw error;
    }
    return { name, bytes: blob.size };
  }
  const taken = caseInsensitiveNameSet(destination.files.map((file) => file.name));
  const name = freeFileName(fileName, taken.has, first);
  destination.files.push({ name, blob });
  return { name, bytes: blob.size };
}

/** Downloads the archive of a destination that collects files in one. */
export async function finishZipDestination(destination: FilesDestination): Promise<void> {
  if (destination.kind !== "zip" || !destination.files.length) return;
  const { BlobWriter, ZipWriter } = await import("@zip.js/zip.js");
  // Images are compressed already.
  const archive = new ZipWriter(new BlobWriter("application/zip"), {
    level: 0,
    bufferedWrite: false,
    useWebWorkers: false,
  });
  for (const { name, blob } of destination.files) {
    await archive.add(
      name,
      { readable: blob.stream(), size: blob.size },
      { lastModDate: new Date(), uncompressedSize: blob.size },
    );
  }
  await downloadFile(await archive.close(), destination.name);
}
