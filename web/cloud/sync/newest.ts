import { getSyncState, projectTabLock, whenLetGo } from "@document/store";
import { currentUser } from "@service/session";
import { adoptCloudVersion } from "./copies";
import { copiesOfProject } from "./device";
import { tellMerge } from "./news";

const PATIENCE_MS = 6000;

/**
 * Brings this device's copy of a project to what all have, before something is made of it. Rejects when the account can't
 * be asked: then nobody knows what others have done since.
 */
export async function fetchNewestCopy(projectId: string): Promise<void> {
  const userId = currentUser()?.id;
  const { userId: ownerId, syncedVersion = 0 } = (await getSyncState(projectId)) ?? {};
  if (!userId || ownerId !== userId) return;
  await whenLetGo(projectId);
  // A tab that shows the project keeps the copy up to date by itself.
  await navigator.locks.request(projectTabLock(projectId), { ifAvailable: true }, async (lock) => {
    if (!lock) return;
    const copies = copiesOfProject(projectId, userId, { patienceMs: PATIENCE_MS });
    const found = await adoptCloudVersion(copies).catch((error) => {
      // It has never left this device, as far as this knows.
      if (syncedVersion === 0) return null;
      throw error;
    });
    if (found) tellMerge(found.news);
  });
}
