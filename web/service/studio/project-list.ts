import {
  addProjectEntry,
  adoptProjectName,
  claimProjectForAccount,
  getProjectEntry,
  getSyncState,
  giveUpProject,
  isProjectDeletePending,
  type ProjectRegistryEntry,
  SCRATCH_PROJECT_ID,
  updateSyncState,
  withProjectRegistry,
} from "@document/store/projects";
import { notices } from "@ground/page";
import { currentUser } from "@service/session/session";
import { listCloudProjects, registerProjectInCloud, renameCloudProject } from "./projects";
import { type CloudProject, StudioApiError } from "./studio-api";

const isKind = (error: unknown, kind: StudioApiError["kind"]) =>
  error instanceof StudioApiError && error.kind === kind;

// Renames

/** Tells the cloud of a rename, now or when it can be reached. */
export async function pushProjectRename(id: string, name: string): Promise<void> {
  const known = await getSyncState(id);
  // What belongs to no account has its name here alone.
  if (id === SCRATCH_PROJECT_ID || !known?.userId) return;
  // A later name may stand there already.
  await updateSyncState(id, (state) => (state?.pendingName ? {} : { pendingName: name }));
  // The account may not know the project yet, and hears its name with the first save.
  if (known.syncedVersion > 0) await flushPendingRename(id);
}

let sending: Promise<unknown> = Promise.resolve();

/** Sends a rename that still waits, and answers its name; it goes on waiting when that fails. */
function flushPendingRename(id: string): Promise<string | null> {
  // Of two names that are on their way at once, the older might arrive last.
  const sent = sending.then(() => sendRename(id));
  sending = sent.catch(() => {});
  return sent;
}

async function sendRename(id: string): Promise<string | null> {
  const { pendingName: name, pendingNameAt: at, userId: ownerId } = (await getSyncState(id)) ?? {};
  if (!name) return null;
  try {
    const kept = await renameCloudProject(id, name, { at, ownerId });
    let isNewest = false;
    await updateSyncState(id, (state) => {
      // Another rename may have come meanwhile.
      isNewest = state?.pendingName === name;
      return isNewest ? { pendingName: undefined, pendingNameAt: undefined } : {};
    });
    if (isNewest && kept !== name) {
      await adoptProjectName(id, kept);
      notices.info("Renamed on another device", `“${name}” got its name “${kept}” later than here.`);
      return kept;
    }
  } catch (error) {
    // The next reconciliation tries again.
    if (!isKind(error, "unauthenticated") && !isKind(error, "unavailable")) {
      console.warn("[velk/cloud] rename did not reach the cloud", id, error);
    }
  }
  return name;
}

/** Calls a project as it was renamed elsewhere, unless it got a later name here. */
export async function takeOverProjectName({ id, name: theirs }: CloudProject): Promise<void> {
  const name = (await flushPendingRename(id)) ?? theirs;
  if (name !== (await getProjectEntry(id))?.name) await adoptProjectName(id, name);
}

// The two lists

/** Lists a project of the account on this device. */
export async function registerCloudProject(project: CloudProject): Promise<ProjectRegistryEntry | null> {
  const { id, name, created_at: createdAt, updated_at: lastAccessedAt } = project;
  const entry = { id, name, createdAt, lastAccessedAt };
  return (await addProjectEntry(entry)) ? entry : null;
}

export interface ReconciledProjects {
  /** New here, from the cloud. */
  added: ProjectRegistryEntry[];
  /** New in the cloud, from here. */
  pushed: ProjectRegistryEntry[];
  /** Names of those that were deleted on another device. */
  removed: string[];
  /** Names of copies of such, with work that only this device had. */
  kept: string[];
  /** Names of those of a team that the person isn't in any more. */
  left: string[];
}

/** Brings this device's list of projects and the account's in step. */
export async function reconcileProjectList(): Promise<ReconciledProjects> {
  const result: ReconciledProjects = { added: [], pushed: [], removed: [], kept: [], left: [] };
  const userId = currentUser()?.id;
  if (!userId) return result;
  let cloud: CloudProject[];
  try {
    cloud = await listCloudProjects();
  } catch (error) {
    if (isKind(error, "failed")) {
      console.warn("[velk/cloud] could not list projects", (error as Error).message);
    }
    return result;
  }
  const entries = await withProjectRegistry((database) => database.getAll("projects"), []);
  const local = new Map(entries.map((entry) => [entry.id, entry]));
  /** Several people may use this device: what one of them owns is none of the others' business. */
  const ownerOf = async (id: string) => (await getSyncState(id))?.userId;
  const isStillSignedIn = () => currentUser()?.id === userId;

  for (const project of cloud) {
    if (!isStillSignedIn()) return result;
    const owner = await ownerOf(project.id);
    if (isProjectDeletePending(project.id) || (owner && owner !== userId)) continue;
    const known = local.get(project.id);
    if (known) {
      // It reached the account, and the page ended before that was noted here.
      if (!owner) await claimProjectForAccount(project.id, userId);
      await takeOverProjectName(project);
      continue;
    }
    // It was never saved: here it would look empty.
    if (project.version === 0) continue;
    // The owner is known before the project can be seen: else the next person to sign in would take it for theirs.
    await claimProjectForAccount(project.id, userId);
    const added = await registerCloudProject(project);
    if (added) result.added.push(added);
  }

  const inCloud = new Set(cloud.map(({ id }) => id));
  for (const entry of entries) {
    const { id } = entry;
    // What was made here without an account stays out of it until the person says that it is theirs.
    if (inCloud.has(id) || id === SCRATCH_PROJECT_ID || (await ownerOf(id)) !== userId) continue;
    if (!isStillSignedIn()) return result;
    const name = entry.name || "Untitled";
    try {
      await registerProjectInCloud(id, name);
      result.pushed.push(entry);
    } catch (error) {
      if (isKind(error, "unavailable")) return result;
      const hasLeft = isKind(error, "failed") && (error as StudioApiError).message === "no_such_project";
      if (isKind(error, "deleted") || hasLeft) {
        const gone = await giveUpProject(id);
        if (gone?.copy) result.kept.push(gone.copy.name);
        else if (gone) result[hasLeft ? "left" : "removed"].push(name);
      } else console.warn("[velk/cloud] could not register project", id, error);
    }
  }
  return result;
}
