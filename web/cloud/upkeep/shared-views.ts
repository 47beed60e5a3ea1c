import { clearProjectSyncState, projectTabLock, unloadProject } from "@document/store";
import { forgetSharedView, sharedViewVisits } from "../share/visits";
import { readAllReferences } from "./references";

const KEPT_MS = 30 * 24 * 60 * 60_000;

/**
 * Gives up the copies of shared projects that nobody has looked at for 30 days, or whose link is off. Answers their ids:
 * their files go with the next sweep, but for those that something else needs.
 */
export async function freeOldViews(now = Date.now()): Promise<string[]> {
  const freed: string[] = [];
  for (const [id, visitedAt] of Object.entries(sharedViewVisits())) {
    if (now - visitedAt < KEPT_MS) continue;
    await navigator.locks.request(projectTabLock(id), { ifAvailable: true }, async (lock) => {
      if (!lock) return;
      await unloadProject(id);
      await clearProjectSyncState(id);
      forgetSharedView(id);
      freed.push(id);
    });
  }
  return freed;
}

/**
 * Removes what an earlier copy of a shared project left behind: files from before `openedAt` that neither the open one
 * nor any project names. `inUse` are the names of the open one's.
 */
export async function removeReplacedFiles(
  id: string,
  inUse: ReadonlySet<string>,
  openedAt: number,
): Promise<void> {
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle("assets").catch(() => null);
  if (!folder) return;
  const left: string[] = [];
  for await (const handle of folder.values()) {
    if (handle.kind !== "file" || !handle.name.startsWith(`${id}-`) || inUse.has(handle.name)) continue;
    const file = await (handle as FileSystemFileHandle).getFile().catch(() => null);
    if (file && file.lastModified < openedAt) left.push(file.name);
  }
  if (left.length === 0) return;
  const { held = [] } = await navigator.locks.query();
  // Another tab may show the earlier copy: then the sweep takes them one day.
  if (held.filter(({ name }) => name === projectTabLock(id)).length > 1) return;
  const { files } = await readAllReferences();
  for (const name of left) if (!files.has(name)) await folder.removeEntry(name);
}
