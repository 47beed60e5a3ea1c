import * as library from "@contracts/library";
import type { LibraryFileRow, LibraryFolderRow } from "@document/store";
import {
  announceLibraryChange,
  ask,
  StudioApiError,
  uploadAssetFile,
  uploadAssetMultipart,
  withinPatience,
} from "@service/studio";

// The account's media library, as the service keeps it. Whatever fails is a `StudioApiError`.

/** Tells the views of this page of a change. */
async function changing<T>(change: Promise<T>): Promise<T> {
  const answer = await change;
  announceLibraryChange();
  return answer;
}

// Folders

/** Whether a folder can't have this name because another one beside it has it. */
export const isNameTaken = (error: unknown): boolean =>
  error instanceof StudioApiError && error.detail?.error === "duplicate_name";

export const listLibraryFolders = async (signal?: AbortSignal): Promise<LibraryFolderRow[]> =>
  (await ask(library.listLibrary, { query: { limit: 0 }, signal: withinPatience(signal) })).folders!;

export async function createLibraryFolder(
  name: string,
  parentId: string | null,
  signal?: AbortSignal,
): Promise<LibraryFolderRow> {
  const body = { name, parent_id: parentId };
  const made = ask(library.createLibraryFolder, { body, signal: withinPatience(signal) });
  return (await changing(made)).folder;
}

const changeFolder = (id: string, body: { name: string } | { sort: number }) =>
  changing(ask(library.changeLibraryFolder, { path: { id }, body, signal: withinPatience() }));

export const renameAccountFolder = (id: string, name: string): Promise<unknown> => changeFolder(id, { name });

/** Puts folders that lie side by side into this order. */
export async function saveAccountFolderOrder(ids: readonly string[]): Promise<void> {
  for (const [sort, id] of ids.entries()) await changeFolder(id, { sort });
}

/** Deletes a folder with those in it. All their files stay, in no folder. */
export const deleteAccountFolder = (id: string): Promise<unknown> =>
  changing(ask(library.removeLibraryFolder, { path: { id }, signal: withinPatience() }));

// Files

const changeFile = (id: string, body: { name: string } | { folder_id: string | null }) =>
  changing(ask(library.changeLibraryFile, { path: { id }, body, signal: withinPatience() }));

export const renameLibraryRow = (id: string, name: string): Promise<unknown> => changeFile(id, { name });

/** null takes it out of its folder. */
export const fileLibraryRowInFolder = (id: string, folderId: string | null): Promise<unknown> =>
  changeFile(id, { folder_id: folderId });

/** Moves a file to "Recently deleted"; whatever uses it can still read it. */
export const recycleLibraryFile = (id: string): Promise<unknown> =>
  changing(ask(library.recycleLibraryFile, { path: { id }, signal: withinPatience() }));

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
  ask(library.readLibraryBin, { signal: withinPatience(signal) });

export async function restoreBinFile(id: string): Promise<void> {
  await changing(ask(library.restoreLibraryFile, { path: { id }, signal: withinPatience() }));
}

/** Deletes a file for good. Rejects with a sentence while something still uses it. */
export async function purgeBinFile(id: string): Promise<void> {
  try {
    await changing(ask(library.removeLibraryFile, { path: { id }, signal: withinPatience() }));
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
