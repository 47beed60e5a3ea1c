import { clearProjectSyncState, projectTabLock, unloadProject } from "@engine/store";
import { forgetSharedView, sharedViewVisits } from "../share/visits";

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
