import { extensionForMimeType } from "@document/sources";
import { getMediaRootDirectory } from "@document/store";

export interface StoredFile {
  handle: FileSystemFileHandle;
  /** Takes the file away again, for when what it was made for fails. */
  discard(): Promise<void>;
}

const assetsFolder = async () =>
  (await getMediaRootDirectory()).getDirectoryHandle("assets", { create: true });

/** Writes a new file into the project's own storage. Whatever fails leaves no file behind. */
export async function storeAssetFile(
  projectId: string,
  assetId: string,
  mimeType: string,
  content: Blob | ReadableStream<Uint8Array>,
): Promise<StoredFile> {
  const folder = await assetsFolder();
  const name = `${projectId}-${assetId}-${crypto.randomUUID()}${extensionForMimeType(mimeType)}`;
  const discard = () => folder.removeEntry(name).catch(() => {});
  const handle = await folder.getFileHandle(name, { create: true });
  try {
    // A new file is empty as it is.
    if (!(content instanceof Blob && content.size === 0)) await writeFile(handle, content);
  } catch (error) {
    await discard();
    throw error;
  }
  return { handle, discard };
}

/** Removes all files that were stored for a project. */
export async function removeAssetFiles(projectId: string): Promise<void> {
  const folder = await assetsFolder();
  const names: string[] = [];
  for await (const name of folder.keys()) if (name.startsWith(`${projectId}-`)) names.push(name);
  for (const name of names) await folder.removeEntry(name).catch(() => {});
}

/** Replaces a file's content, wholly or not at all: closing a broken write would keep its half. */
export async function writeFile(
  handle: FileSystemFileHandle,
  content: Blob | ReadableStream<Uint8Array>,
): Promise<void> {
  const writer = await handle.createWritable();
  try {
    if (content instanceof Blob) await writer.write(content);
    else {
      const reader = content.getReader();
      for (let part = await reader.read(); !part.done; part = await reader.read()) {
        await writer.write(part.value as Uint8Array<ArrayBuffer>);
      }
    }
    await writer.close();
  } catch (error) {
    await writer.abort().catch(() => {});
    throw error;
  }
}

/** Whether a file lies in the project's own storage, so that writing to it touches nothing of the person's. */
export async function isOwnFile(handle: unknown): Promise<boolean> {
  if (!(handle instanceof FileSystemFileHandle)) return false;
  return (await (await assetsFolder()).resolve(handle)) !== null;
}
