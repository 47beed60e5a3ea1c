/*
 * Moves a project's files to "Recently deleted" unless some other project's stored document still
 * names them. The check comes first and in full: library ids and the project list are fetched, the
 * other projects' documents are read for their media keys, and only then is anything deleted, one
 * file after another. A failure during the check keeps every file, while a failed deletion costs
 * only its own file. Media keys are remembered per project and version, so a repeated check
 * fetches only documents whose version has changed. The outside calls come in as a set of steps,
 * which lets a caller replace them.
 */
import { listProjectMedia, parseProjectDocument } from "@engine/store";
import { decodeDocumentBody } from "./document-body";
import { fetchCloudHead, fetchVersionBody, listCloudProjects } from "./projects";
import { type CloudProject, readStudioJson, StudioApiError, studioApiRequest } from "./studio-api";

const PROJECTS_READ_AT_ONCE = 6;

export interface RecycledFile {
  /** The file's key in the cloud. */
  path: string;
  name: string;
}

/**
 * Unless `unchecked` is set, each row given ends in exactly one of the four lists.
 */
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

export interface RecycleSteps {
  listProjects(): Promise<CloudProject[]>;
  mediaPaths(project: CloudProject): Promise<ReadonlySet<string>>;
  /** Ids of the library's files by their keys. */
  libraryIds(): Promise<ReadonlyMap<string, string>>;
  deleteLibraryFile(id: string): Promise<void>;
}

/**
 * Holds one entry per project id, and a newer version overwrites the older one. Failed reads never
 * get here, so they are tried again next time.
 */
const knownPaths = new Map<string, { version: number; paths: ReadonlySet<string> }>();
export const forgetProjectMediaPaths = (id: string): void => void knownPaths.delete(id);

/** Keys of the media that a project's stored document names. */
export async function projectMediaPaths(
  project: CloudProject,
  signal?: AbortSignal,
): Promise<ReadonlySet<string>> {
  const { id, version } = project;
  const known = knownPaths.get(id);
  if (known?.version === version) return known.paths;
  let paths: ReadonlySet<string> = new Set();
  // A project with no stored document, or still at version 0, names no media. That empty answer is
  // remembered like any other.
  if (project.doc_bytes !== null && version > 0) {
    const json = await decodeDocumentBody(await fetchVersionBody(id, version, signal));
    const document = await parseProjectDocument(json);
    // Throwing here, before the cache is written, makes the whole check fail, so files are kept
    // rather than judged by another project's document.
    if (document.projectId !== id) throw new Error("The project document did not match this project.");
    const { entries } = listProjectMedia({ projectId: id, document, fallbackCreatedAt: project.created_at });
    paths = new Set(entries.map(({ row }) => row.path));
  }
  knownPaths.set(id, { version, paths });
  return paths;
}

export async function listSavedMediaPaths(id: string): Promise<string[]> {
  const project = await fetchCloudHead(id);
  return project ? [...(await projectMediaPaths(project))] : [];
}

async function libraryIds(): Promise<Map<string, string>> {
  try {
    const { rows } = await readStudioJson<{ rows: { id: string; path: string }[] }>("/v1/library");
    // Keyed by path because rows carry paths, while deletion needs the id.
    return new Map(rows.map(({ id, path }) => [path, id]));
  } catch (error) {
    // A service without a library keeps no files that anybody could find again.
    if (error instanceof StudioApiError && error.kind === "unavailable") return new Map();
    throw error;
  }
}

export const accountRecycleSteps: RecycleSteps = {
  listProjects: () => listCloudProjects(),
  mediaPaths: (project) => projectMediaPaths(project),
  libraryIds,
  deleteLibraryFile: async (id) =>
    void (await studioApiRequest(`/v1/library/rows/${encodeURIComponent(id)}`, { method: "DELETE" })),
};

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** Moves the files of a project to "Recently deleted", but for those that another project still uses. */
export async function recycleUnusedProjectFiles(
  rows: readonly RecycledFile[],
  projectId: string,
  steps: RecycleSteps = accountRecycleSteps,
  isStillUsed: (path: string) => boolean = () => false,
): Promise<RecycleResult> {
  const result: RecycleResult = { deleted: [], kept: [], failed: [], unchecked: null, absent: [] };
  if (rows.length === 0) return result;
  // Every path starts with an empty list of users; rows that share a path share that list.
  const users = new Map<string, string[]>(rows.map(({ path }) => [path, []]));
  let ids: ReadonlyMap<string, string>;
  try {
    const [library, projects] = await Promise.all([steps.libraryIds(), steps.listProjects()]);
    ids = library;
    // The project being cleared must not count as a user of its own files, and projects with
    // `provisional_since` set are passed over as well.
    const others = projects.filter(({ id, provisional_since }) => id !== projectId && !provisional_since);
    // Each batch finishes before the next starts: 14 projects are read as 6, 6 and 2.
    for (let at = 0; at < others.length; at += PROJECTS_READ_AT_ONCE) {
      const batch = others.slice(at, at + PROJECTS_READ_AT_ONCE);
      const used = await Promise.all(batch.map((project) => steps.mediaPaths(project)));
      for (const [i, project] of batch.entries()) {
        for (const [path, names] of users) if (used[i]?.has(path)) names.push(project.name);
      }
    }
  } catch (error) {
    // Nothing has been sorted or deleted by now, so all lists are still empty. One unreadable
    // project is enough to end here, since it might use any of the files.
    return { ...result, unchecked: messageOf(error) };
  }
  for (const row of rows) {
    const projects = users.get(row.path) ?? [];
    const id = ids.get(row.path);
    // Use is tested before the library id, so a file that is both in use and unknown to the
    // library counts as kept, not absent.
    if (projects.length > 0) result.kept.push({ row, projects });
    else if (isStillUsed(row.path)) result.kept.push({ row, projects: ["this project"] });
    else if (!id) result.absent.push(row);
    else {
      try {
        await steps.deleteLibraryFile(id);
        result.deleted.push(row);
      } catch (error) {
        // Caught per file, so that the remaining rows still get their turn.
        result.failed.push({ row, error: messageOf(error) });
      }
    }
  }
  return result;
}

/** What a person is told of it; null when there is nothing to tell. */
export function describeRecycleResult({ unchecked, deleted, kept, failed }: RecycleResult): string | null {
  if (unchecked) return "Kept in your library — your other projects could not be checked.";
  const sentences: string[] = [];
  if (deleted.length > 1) sentences.push(`${deleted.length} files moved to Recently deleted.`);
  else if (deleted.length === 1) sentences.push("Moved to Recently deleted.");
  if (kept.length > 0) {
    // Projects of the same name are named once. With A, B, C and D the text reads "A, B and 2
    // more".
    const names = [...new Set(kept.flatMap(({ projects }) => projects))];
    const more = names.length > 2 ? ` and ${names.length - 2} more` : "";
    const where = names.slice(0, 2).join(", ") + more;
    sentences.push(
      kept.length > 1 ? `${kept.length} files still used in ${where}.` : `Still used in ${where}.`,
    );
  }
  if (failed.length > 1) sentences.push(`${failed.length} files could not be deleted from your library.`);
  else if (failed.length === 1) sentences.push("Could not be deleted from your library.");
  // Absent files get no sentence, so a result with nothing else gives null.
  return sentences.join(" ") || null;
}
