import { recycleUnusedFiles } from "@contracts/library";
import { getProjectEntry, getSyncState, openSyncDatabase } from "@document/store/projects";
import { fileBaseName } from "@ground/basics";
import { ask } from "./ask";
import { StudioApiError } from "./studio-api";

export interface RecycledFile {
  /** The file's key in the cloud. */
  path: string;
  name: string;
}

export interface RecycleResult {
  /** Moved to "Recently deleted". */
  deleted: RecycledFile[];
  kept: { row: RecycledFile; projects: string[] }[];
  failed: { row: RecycledFile; error: string }[];
  /** Why nothing could be checked; then everything was kept. */
  unchecked: string | null;
  /** The library doesn't know them. */
  absent: RecycledFile[];
}

/** Media that copies on this device name which the account hasn't got yet, with the names of these copies. */
async function mediaOfUnsavedCopies(exceptId: string): Promise<Map<string, string[]>> {
  const copies = new Map<string, string | undefined>();
  const users = new Map<string, string[]>();
  for (const { projectId, key } of await (await openSyncDatabase()).getAll("remotes")) {
    if (projectId === exceptId) continue;
    if (!copies.has(projectId)) {
      const isSaved = (await getSyncState(projectId))?.syncedVersion;
      copies.set(projectId, isSaved ? undefined : (await getProjectEntry(projectId))?.name);
    }
    const name = copies.get(projectId);
    if (name !== undefined) users.set(key, [...(users.get(key) ?? []), name]);
  }
  return users;
}

const fileAt = (path: string): RecycledFile => ({ path, name: fileBaseName(path) });

/**
 * Moves files to "Recently deleted", but for those that something still needs: another project, an older version, a copy
 * on any device. Of a deleted project all its media are meant, also those that `rows` doesn't name.
 */
export async function recycleUnusedProjectFiles(
  rows: readonly RecycledFile[],
  projectId: string,
  isStillUsed: (path: string) => boolean = () => false,
): Promise<RecycleResult> {
  const result: RecycleResult = { deleted: [], kept: [], failed: [], unchecked: null, absent: [] };
  const known = new Map(rows.map((row) => [row.path, row]));
  const rowOf = (path: string) => known.get(path) ?? fileAt(path);
  try {
    const copies = await mediaOfUnsavedCopies(projectId);
    const needed = new Map<string, string[]>();
    for (const { path } of rows) {
      const users = isStillUsed(path) ? ["this project"] : copies.get(path);
      if (users) needed.set(path, users);
    }
    const body = { project: projectId, paths: [...known.keys()], needed: [...needed.keys()] };
    const told = await ask(recycleUnusedFiles, { body });
    result.deleted = told.deleted.map(rowOf);
    result.absent = told.absent.map(rowOf);
    result.kept = [...told.kept, ...Array.from(needed, ([path, projects]) => ({ path, projects }))].map(
      ({ path, projects }) => ({ row: rowOf(path), projects }),
    );
    return result;
  } catch (error) {
    // A service without a library keeps no files that anybody could find again.
    if (error instanceof StudioApiError && error.kind === "unavailable")
      return { ...result, absent: [...rows] };
    return { ...result, unchecked: error instanceof Error ? error.message : String(error) };
  }
}

/** What a person is told of it; null when there is nothing to tell. */
export function describeRecycleResult({ unchecked, deleted, kept, failed }: RecycleResult): string | null {
  if (unchecked) return "Kept in your library — your other projects could not be checked.";
  const sentences: string[] = [];
  if (deleted.length > 1) sentences.push(`${deleted.length} files moved to Recently deleted.`);
  else if (deleted.length === 1) sentences.push("Moved to Recently deleted.");
  if (kept.length > 0) {
    const names = [...new Set(kept.flatMap(({ projects }) => projects))];
    const more = names.length > 2 ? ` and ${names.length - 2} more` : "";
    const where = names.slice(0, 2).join(", ") + more;
    sentences.push(
      kept.length > 1 ? `${kept.length} files still used in ${where}.` : `Still used in ${where}.`,
    );
  }
  if (failed.length > 1) sentences.push(`${failed.length} files could not be deleted from your library.`);
  else if (failed.length === 1) sentences.push("Could not be deleted from your library.");
  return sentences.join(" ") || null;
}
