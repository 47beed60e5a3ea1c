import { copiesOfProject } from "@cloud/sync";
import {
  isProjectOnDevice,
  listRecentProjects,
  type ProjectRegistryEntry,
  projectDocumentMatchesHash,
  projectTabLock,
  unloadProject,
} from "@document/store";
import { currentUser } from "@service/session";
import { PUBLIC_KEYS, signMediaUrls } from "@service/studio";

const OLD_MS = 60 * 24 * 60 * 60_000;
/** The next run takes more. */
const FREED_AT_MOST = 10;

/** Frees the copy of a project that the account holds as it is here. Answers null, or why the copy stays. */
async function offloadProjectCopy({ id }: ProjectRegistryEntry, userId: string): Promise<string | null> {
  const copies = copiesOfProject(id, userId);
  const state = await copies.readState();
  if (!state?.syncedVersion || !state.syncedHash) return "never saved to the account";
  if (state.userId !== userId) return "another account";
  if (state.restore || state.pendingName || state.installing || state.sentHash || state.waitingFiles)
    return "work waiting";
  const head = await copies.fetchHead();
  if (head?.version !== state.syncedVersion) return "account copy differs";
  const local = await copies.readLocal();
  if (!(await projectDocumentMatchesHash(local, state.syncedHash))) return "unsaved changes";
  const isWhole = local.document.assets.every(({ remote, inline }) => remote || inline);
  if (!isWhole) return "a file is not in the account";
  const keys = local.document.assets.flatMap(({ remote }) => remote?.key ?? []);
  const present = await signMediaUrls(keys, { ownerId: userId });
  if (!keys.every((key) => present.has(key) || key.startsWith(PUBLIC_KEYS)))
    return "the account lacks a file";
  await unloadProject(id);
  return null;
}

/**
 * Makes room on this device: projects that nobody has opened for 60 days and that are safe in the account are read from
 * there when they are opened again. Answers those that went.
 */
export async function offloadOldProjects(now = Date.now()): Promise<string[]> {
  const userId = currentUser()?.id;
  if (!userId) return [];
  const freed: string[] = [];
  const old = (await listRecentProjects(Number.POSITIVE_INFINITY)).filter(
    ({ lastAccessedAt }) => now - Date.parse(lastAccessedAt) >= OLD_MS,
  );
  for (const project of old.reverse()) {
    if (freed.length === FREED_AT_MOST || currentUser()?.id !== userId) break;
    if (!(await isProjectOnDevice(project.id))) continue;
    // No tab can open it meanwhile.
    await navigator.locks.request(projectTabLock(project.id), { ifAvailable: true }, async (lock) => {
      const reason = lock ? await offloadProjectCopy(project, userId).catch(String) : "open";
      if (reason === null) freed.push(project.id);
    });
  }
  if (freed.length > 0) {
    console.info(
      `[velk/local-sweep] freed the local copy of ${freed.length} project(s) not opened for 60 days; they open from the account`,
    );
  }
  return freed;
}
