/*
 * Names outputs as files, lays folders out as an indented list and copies outputs into the
 * person's media library. Failures of the library calls pass through one translation that turns
 * service errors into sentences with a kind, while cancellations come out unchanged. Saving
 * fetches the output, checks its size, derives a name from job and content type and then uploads.
 * Nothing is remembered between calls.
 */
import { createLibraryFolder, listLibraryFolders, uploadToLibrary } from "@library/account";
import { StudioApiError } from "@service/studio";
import { modelDisplayName } from "./drafts";
import type { GenerationJob, GenerationOutput } from "./jobs/record";

export interface LibraryFolder {
  id: string;
  parentId: string | null;
  name: string;
}

export interface FolderOption {
  /** null for no folder. */
  id: string | null;
  /** With the names of the folders around it. */
  label: string;
  /**
   * 0 for no folder, 1 for folders at the top, one more for each level below.
   */
  depth: number;
}

export type LibraryErrorKind =
  "unauthenticated" | "quota" | "too_large" | "offline" | "unavailable" | "failed";

/** Why the library didn't take something, in words for the person. */
export class ProductionLibraryError extends Error {
  override name = "ProductionLibraryError";
  constructor(
    message: string,
    readonly kind: LibraryErrorKind,
  ) {
    super(message);
  }
}

const OFFLINE = "You’re offline. Try again when you’re back online.";
const TOO_LARGE = "This file is larger than your library accepts.";
/**
 * 2 GiB, or 2,147,483,648 bytes; a file of exactly that size still passes.
 */
const MAX_FILE_BYTES = 2 * 2 ** 30;

const isCancelled = (error: unknown) => (error as Error | null)?.name === "AbortError";

/** A cancellation stays what it is. */
function librarySaveError(error: unknown, fallback = "Couldn’t save to your library. Try again."): unknown {
  // Errors already worded for the person pass through too, so a precise message isn't replaced by
  // the fallback.
  if (isCancelled(error) || error instanceof ProductionLibraryError) return error;
  const told = (message: string, kind: LibraryErrorKind) => new ProductionLibraryError(message, kind);
  if (!(error instanceof StudioApiError)) return told(fallback, "failed");
  switch (error.kind) {
    case "unauthenticated":
      return told("Sign in to save to your library.", error.kind);
    case "too_large":
      // The service reports a full library under the same kind as an oversized file; the detail
      // tells them apart, since the person must act differently.
      return error.detail?.error === "quota_exceeded"
        ? told("Your media library is full. Free up space and try again.", "quota")
        : told(TOO_LARGE, error.kind);
    case "offline":
      return told(OFFLINE, error.kind);
    case "unavailable":
      return told("Saving to the library isn’t available on this server.", error.kind);
    default:
      return told(fallback, "failed");
  }
}

const FOLDER_REFUSALS: Readonly<Record<string, string>> = {
  duplicate_name: "A folder with this name already exists.",
  name_required: "Give the folder a name.",
};

function folderCreateError(error: unknown): unknown {
  // Without a detail the key becomes "undefined", which has no entry, so the general translation
  // below takes over.
  const known = error instanceof StudioApiError && FOLDER_REFUSALS[String(error.detail?.error)];
  if (known) return new ProductionLibraryError(known, "failed");
  return librarySaveError(error, "Couldn’t create the folder. Try again.");
}

const ENDINGS: Readonly<Record<string, string>> = {
  "image/png": "png",
  "image/jpeg": "jpg",
  "image/webp": "webp",
  "image/gif": "gif",
  "video/mp4": "mp4",
  "video/webm": "webm",
  "video/quicktime": "mov",
};

function outputFileExtension(type: string, url: string): string {
  // Parameters are cut off first: "image/jpeg; charset=x" is looked up as "image/jpeg". An
  // unlisted type falls back to the ending in the address, then to "bin".
  const known = ENDINGS[type.split(";")[0]!.trim().toLowerCase()];
  // The path leaves out the query, so ".../CLIP.MOV?x" still yields "mov".
  const path = URL.canParse(url) ? new URL(url).pathname : "";
  return known ?? /\.([a-z\d]{1,5})$/i.exec(path)?.[1]?.toLowerCase() ?? "bin";
}

/** What an output is called as a file: the prompt's beginning, and its number where there are several. */
export function outputFileName(job: GenerationJob, { url, index }: GenerationOutput, type: string): string {
  // Characters that file systems refuse become spaces before runs of spaces are collapsed: "one
  // two / three" gives "one two three". The last trim is needed because the cut at 60 can fall
  // right after a space.
  const base = (job.prompt.trim() || modelDisplayName(job.model))
    .replace(/[\\/:*?"<>|]/g, " ")
    .replace(/\s+/g, " ")
    .trim()
    .slice(0, 60)
    .trim();
  // Either number suffices, so one finished output of a job that asked for several is still
  // numbered.
  const isOneOfMany = job.count > 1 || job.outputs.length > 1;
  return `${base || "Velk creation"}${isOneOfMany ? ` ${index + 1}` : ""}.${outputFileExtension(type, url)}`;
}

/** Whether the way up from a folder leads back to it. */
function liesOnLoop(folder: LibraryFolder, byId: ReadonlyMap<string, LibraryFolder>): boolean {
  // Stops the walk when it enters a circle further up that doesn't contain this folder; without it
  // the loop would never end.
  const seen = new Set<string>();
  let at = folder.parentId ? byId.get(folder.parentId) : undefined;
  while (at && !seen.has(at.id)) {
    if (at.id === folder.id) return true;
    seen.add(at.id);
    at = at.parentId ? byId.get(at.parentId) : undefined;
  }
  return false;
}

/** All places for a file: none, then each folder before those inside it. */
export function folderOptions(folders: readonly LibraryFolder[]): FolderOption[] {
  // A map keeps the last entry for an id, so reversing lets the first of several duplicates win.
  const byId = new Map([...folders].reverse().map((folder) => [folder.id, folder]));
  // Folders without a known parent, or that are part of a circle, count as top ones. Otherwise
  // they couldn't be reached from the top and would be missing from the list.
  const parentOf = (folder: LibraryFolder) =>
    folder.parentId && byId.has(folder.parentId) && !liesOnLoop(folder, byId) ? folder.parentId : null;
  // Duplicates resolve to the same object here, so the set leaves one of each in the given order.
  const placed = [...new Set(folders.map(({ id }) => byId.get(id)!))].map((folder) => ({
    folder,
    parent: parentOf(folder),
  }));
  // Ends because no circles are left among the parents; siblings keep their given order.
  const list = (parentId: string | null, path: string, depth: number): FolderOption[] =>
    placed
      .filter(({ parent }) => parent === parentId)
      .flatMap(({ folder: { id, name } }) => {
        const label = path ? `${path} / ${name}` : name;
        return [{ id, label, depth }, ...list(id, label, depth + 1)];
      });
  return [{ id: null, label: "Unorganized", depth: 0 }, ...list(null, "", 1)];
}

export const folderLabel = (options: readonly FolderOption[], id: string | null): string =>
  options.find((option) => option.id === id)?.label ?? "Unorganized";

const describeFolder = ({ id, parent_id, name }: { id: string; parent_id: string | null; name: string }) => ({
  id,
  parentId: parent_id,
  name,
});

/** The person's media library, as this page uses it. */
export const productionLibrary = {
  async folders(signal?: AbortSignal): Promise<LibraryFolder[]> {
    try {
      return (await listLibraryFolders(signal)).map(describeFolder);
    } catch (error) {
      throw librarySaveError(error, "Couldn’t load your library folders.");
    }
  },

  async createFolder(name: string): Promise<LibraryFolder> {
    try {
      return describeFolder(await createLibraryFolder(name, null));
    } catch (error) {
      throw folderCreateError(error);
    }
  },

  /** Copies an output into the library, where it stays whatever becomes of the creation. */
  async save(
    job: GenerationJob,
    output: GenerationOutput,
    folderId: string | null,
  ): Promise<{ key: string; url: string }> {
    // Throws rather than returns, so what follows the catch can count on a real response. It also
    // covers a connection that breaks while the body is being read.
    const offline = () => {
      throw new ProductionLibraryError(OFFLINE, "offline");
    };
    const answer = await fetch(output.url, { credentials: "omit" }).catch(offline);
    const file = answer.ok ? await answer.blob().catch(offline) : null;
    // A refused request and an empty body end alike: neither leaves anything worth uploading.
    if (!file?.size) {
      throw new ProductionLibraryError("This output could not be read. Reload and try again.", "unavailable");
    }
    if (file.size > MAX_FILE_BYTES) throw new ProductionLibraryError(TOO_LARGE, "too_large");
    const name = outputFileName(job, output, file.type);
    try {
      return await uploadToLibrary(file, { name, folderId });
    } catch (error) {
      throw librarySaveError(error);
    }
  },
};
