import { getSyncState, isProjectId, listRemoteMappings, type RemoteMapping } from "@document/store";
import { signMediaUrls } from "@service/studio";
import { projectsInUse } from "./borrowed";
import { readAllReferences } from "./references";

const MINUTE_MS = 60_000;
/** So long a file must have been without use: somebody may just be about to name it. */
export const GRACE_MS = 10 * MINUTE_MS;
const REMOVED_AT_MOST = 2000;
const REMOVED_IN_A_TURN = 25;
const UNUSED_SINCE_KEY = "velk:local-sweep:unused-since";

/** Documents carry these files whole, so older versions in the account need none of them. */
const CARRIED = /\.(?:js|srt|vtt)$/;

/** As the own storage names its files: project, asset, a random part and an extension. */
const OWN_FILE = /^([\w-]{21})-(.+)-[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}(?:\.\w+)?$/;

export interface SweepResult {
  removed: number;
  bytes: number;
  /** Without use, but not for long enough yet. */
  waiting: number;
}

export interface StoredFile {
  name: string;
  size: number;
  lastModified: number;
}

export interface SweepFacts {
  now: number;
  /** Deleted just now by the person: their files need not wait. */
  deleted: ReadonlySet<string>;
  /** Projects on this device. */
  projects: ReadonlySet<string>;
  /** Projects whose files some tab may need. */
  inUse: ReadonlySet<string>;
  /** Files that a project on this device names. */
  referenced: ReadonlySet<string>;
  unusedSince: Readonly<Record<string, number>>;
  /** Whether older versions in the account may need this file, because only this device has it. */
  isOnlyCopy(projectId: string, assetId: string, file: StoredFile): boolean;
}

/** Tells the files that can go now, and since when the others have been without use. */
export function pickSweepCandidates(files: readonly StoredFile[], facts: SweepFacts) {
  const removable: StoredFile[] = [];
  const waiting: Record<string, number> = {};
  for (const file of files) {
    const [, projectId, assetId] = OWN_FILE.exec(file.name) ?? [];
    if (!projectId || !assetId) continue;
    if (facts.referenced.has(file.name) || facts.inUse.has(projectId)) continue;
    const isThere = facts.projects.has(projectId);
    if (isThere && facts.isOnlyCopy(projectId, assetId, file)) continue;
    const since = facts.unusedSince[file.name] ?? facts.now;
    const isRipe = facts.now - Math.max(since, file.lastModified) >= GRACE_MS;
    const canGo = isRipe || (facts.deleted.has(projectId) && !isThere);
    if (canGo && removable.length < REMOVED_AT_MOST) removable.push(file);
    else waiting[file.name] = since;
  }
  return { removable, waiting };
}

function readUnusedSince(): Record<string, number> {
  try {
    const stored = JSON.parse(localStorage.getItem(UNUSED_SINCE_KEY) ?? "{}");
    return Object.fromEntries(Object.entries(stored).filter(([, time]) => Number.isFinite(time))) as never;
  } catch {
    return {};
  }
}

/**
 * What the account has just now of the projects that were ever saved there: older versions and other devices may need it.
 * Without an answer it has nothing.
 */
async function readCloudCopies(files: readonly StoredFile[], projects: ReadonlySet<string>) {
  const unused = new Map<string, Set<string>>();
  for (const { name } of files) {
    const [, projectId = "", assetId = ""] = OWN_FILE.exec(name) ?? [];
    if (!projects.has(projectId)) continue;
    unused.set(projectId, (unused.get(projectId) ?? new Set()).add(assetId));
  }
  const copies = new Map<string, ReadonlyMap<string, RemoteMapping>>();
  for (const [id, assetIds] of unused) {
    const { syncedVersion = 0, userId: ownerId } = (await getSyncState(id)) ?? {};
    if (syncedVersion === 0) continue;
    const mappings = [...(await listRemoteMappings(id))].filter(([assetId]) => assetIds.has(assetId));
    const keys = mappings.map(([, { key }]) => key);
    const present = keys.length > 0 ? await signMediaUrls(keys, { ownerId }).catch(() => null) : null;
    copies.set(id, new Map(mappings.filter(([, { key }]) => present?.has(key))));
  }
  return copies;
}

/** Removes the media files that no project, no open tab and no undo needs any more. */
export async function sweepLocalMedia(
  deleted: ReadonlySet<string> = new Set(),
  now = Date.now(),
): Promise<SweepResult> {
  const result: SweepResult = { removed: 0, bytes: 0, waiting: 0 };
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle("assets").catch(() => null);
  if (!folder) return result;
  // A tab that closes meanwhile may have written its last undo after its project was read.
  const inUseBefore = await projectsInUse();
  const files: StoredFile[] = [];
  for await (const handle of folder.values()) {
    if (handle.kind !== "file" || !isProjectId(handle.name.slice(0, 21))) continue;
    // One that is gone by now needs no clean-up.
    const file = await (handle as FileSystemFileHandle).getFile().catch(() => null);
    if (file) files.push({ name: file.name, size: file.size, lastModified: file.lastModified });
  }
  const { projects, files: referenced } = await readAllReferences();
  const unreferenced = files.filter(({ name }) => !referenced.has(name));
  const copies = await readCloudCopies(unreferenced, projects);
  const { removable, waiting } = pickSweepCandidates(unreferenced, {
    now,
    deleted,
    projects,
    inUse: new Set([...inUseBefore, ...(await projectsInUse())]),
    referenced,
    unusedSince: readUnusedSince(),
    isOnlyCopy(projectId, assetId, { name, size, lastModified }) {
      if (CARRIED.test(name)) return false;
      const mappings = copies.get(projectId);
      const copy = mappings?.get(assetId);
      return mappings !== undefined && !(copy?.bytes === size && copy.sourceModified === lastModified);
    },
  });
  for (const [i, { name, size }] of removable.entries()) {
    try {
      await folder.removeEntry(name);
      result.removed++;
      result.bytes += size;
    } catch {
      // Somebody reads it at this moment; the next sweep takes it.
      waiting[name] = now;
    }
    if (i % REMOVED_IN_A_TURN === 0) await new Promise((next) => setTimeout(next));
  }
  result.waiting = Object.keys(waiting).length;
  localStorage.setItem(UNUSED_SINCE_KEY, JSON.stringify(waiting));
  return result;
}
