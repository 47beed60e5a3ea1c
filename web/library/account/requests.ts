import {
  announceLibraryChange,
  postStudioJson,
  readStudioJson,
  StudioApiError,
  uploadAssetFile,
  uploadAssetMultipart,
  withinPatience,
} from "@engine/cloud/studio";
import type { LibraryFileRow, LibraryFolderRow } from "@engine/store";

// The account's media library, as the service keeps it. Whatever fails is a `StudioApiError`.

const changing = async <Reply>(method: "PATCH" | "DELETE", path: string, change?: object): Promise<Reply> => {
  const body = change && { contentType: "application/json", body: JSON.stringify(change) };
  const reply = await readStudioJson<Reply>(path, { method, ...body, signal: withinPatience() });
  announceLibraryChange();
  return reply;
};

const rowPath = (id: string) => `/v1/library/rows/${encodeURIComponent(id)}`;
const folderPath = (id: string) => `/v1/library/folders/${encodeURIComponent(id)}`;
const binPath = (id: string) => `/v1/library/bin/${encodeURIComponent(id)}`;

// Folders

/** Whether a folder can't have this name because another one beside it has it. */
export const isNameTaken = (error: unknown): boolean =>
  error instanceof StudioApiError && error.detail?.error === "duplicate_name";

export const listLibraryFolders = async (signal?: AbortSignal): Promise<LibraryFolderRow[]> =>
  (
    await readStudioJson<{ folders: LibraryFolderRow[] }>("/v1/library?limit=0", {
      signal: withinPatience(signal),
    })
  ).folders;

export async function createLibraryFolder(
  name: string,
  parentId: string | null,
  signal?: AbortSignal,
): Promise<LibraryFolderRow> {
  const wanted = { name, parent_id: parentId };
  const { folder } = await postStudioJson<{ folder: LibraryFolderRow }>("/v1/library/folders", wanted, {
    signal: withinPatience(signal),
  });
  announceLibraryChange();
  return folder;
}

export const renameAccountFolder = (id: string, name: string): Promise<unknown> =>
  changing("PATCH", folderPath(id), { name });

/** Puts folders that lie side by side into this order. */
export async function saveAccountFolderOrder(ids: readonly string[]): Promise<void> {
  for (const [sort, id] of ids.entries()) await changing("PATCH", folderPath(id), { sort });
}

/** Deletes a folder with those in it. All their files stay, in no folder. */
export const deleteAccountFolder = (id: string): Promise<unknown> => changing("DELETE", folderPath(id));

// Files

export const renameLibraryRow = (id: string, name: string): Promise<unknown> =>
  changing("PATCH", rowPath(id), { name });

/** null takes it out of its folder. */
export const fileLibraryRowInFolder = (id: string, folderId: string | null): Promise<unknown> =>
  changing("PATCH", rowPath(id), { folder_id: folderId });

/** Moves a file to "Recently deleted"; whatever uses it can still read it. */
export const recycleLibraryFile = (id: string): Promise<unknown> => changing("DELETE", rowPath(id));

const WHOLE_UP_TO_BYTES = 64 * 2 ** 20;

/** Puts a file into the library that belongs to no project. */
export async function uploadToLibrary(
  file: Blob,
  { name, folderId, signal }: { name: string; folderId?: string | null; signal?: AbortSignal },
): Promise<{ key: string; url: string }> {
  const upload = file.size > WHOLE_UP_TO_BYTES ? uploadAssetMultipart : uploadAssetFile;
  return upload({ file, name, mimeType: file.type, folderId, signal });
}

// Recently deleted

export interface BinRow extends LibraryFileRow {
  deleted_at: string;
}

export const fetchBinListing = (signal?: AbortSignal): Promise<{ rows: BinRow[]; retentionDays: number }> =>
  readStudioJson("/v1/library/bin", { signal: withinPatience(signal) });

export async function restoreBinFile(id: string): Promise<void> {
  await postStudioJson(`${binPath(id)}/restore`, {}, { signal: withinPatience() });
  announceLibraryChange();
}

/** Deletes a file for good. Rejects with a sentence while something still uses it. */
export async function purgeBinFile(id: string): Promise<void> {
  try {
    await changing("DELETE", binPath(id));
  } catch (error) {
    const users =
      error instanceof StudioApiError && error.detail?.error === "in_use" && error.detail.projects;
    if (!Array.isArray(users)) throw error;
    const more = users.length > 2 ? ` and ${users.length - 2} more` : "";
    throw new StudioApiError("failed", `Still used in ${users.slice(0, 2).join(", ")}${more}.`, {
      status: 409,
    });
  }
}
