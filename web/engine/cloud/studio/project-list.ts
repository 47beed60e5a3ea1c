import {
  addProjectEntry,
  adoptProjectName,
  claimProjectForAccount,
  getSyncState,
  giveUpProject,
  type ProjectRegistryEntry,
  type ProjectSyncState,
  putSyncState,
  SCRATCH_PROJECT_ID,
  withProjectRegistry,
} from "@engine/store/projects";
import { currentUser } from "../session";
import { isProjectDeletePending } from "./pending-deletions";
import { listCloudProjects, registerProjectInCloud, renameCloudProject } from "./projects";
import { type CloudProject, StudioApiError } from "./studio-api";

const isKind = (error: unknown, kind: StudioApiError["kind"]) =>
  error instanceof StudioApiError && error.kind === kind;

// Renames

/** Keeps a name until the cloud has heard it. */
export async function rememberPendingRename(id: string, name: string): Promise<void> {
  const state: ProjectSyncState = (await getSyncState(id)) ?? {
    projectId: id,
    syncedVersion: 0,
    syncedHash: "",
    syncedAt: new Date().toISOString(),
  };
  await putSyncState({ ...state, pendingName: name });
}

/** Tells the cloud of a rename, now or when it can be reached. */
export async function pushProjectRename(id: string, name: string): Promise<void> {
  if (id === SCRATCH_PROJECT_ID) return;
  try {
    await renameCloudProject(id, name, (await getSyncState(id))?.userId);
  } catch (error) {
    if (isKind(error, "unavailable")) return;
    await rememberPendingRename(id, name).catch(() => {});
    if (!isKind(error, "unauthenticated")) {
      console.warn("[velk/cloud] rename did not reach the cloud", id, error);
    }
  }
}

/** Sends a rename that still waits, and answers its name; it goes on waiting when that fails. */
export async function flushPendingRename(id: string): Promise<string | null> {
  const { pendingName: name, userId } = (await getSyncState(id)) ?? {};
  if (!name) return null;
  try {
    await renameCloudProject(id, name, userId);
    const state = await getSyncState(id);
    // Another rename may have come meanwhile.
    if (state?.pendingName === name) {
      const { pendingName: _, ...rest } = state;
      await putSyncState(rest);
    }
  } catch {
    // The next reconciliation tries again.
  }
  return name;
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
}

/** Brings this device's list of projects and the account's in step. */
export async function reconcileProjectList(): Promise<ReconciledProjects> {
  const result: ReconciledProjects = { added: [], pushed: [], removed: [] };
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
  const isSomeoneElses = async (id: string) => {
    const owner = (await getSyncState(id))?.userId;
    return owner !== undefined && owner !== userId;
  };
  const isStillSignedIn = () => currentUser()?.id === userId;

  for (const project of cloud) {
    if (!isStillSignedIn()) return result;
    if (isProjectDeletePending(project.id) || (await isSomeoneElses(project.id))) continue;
    const known = local.get(project.id);
    if (known) {
      const name = (await flushPendingRename(project.id)) ?? project.name;
      if (name !== known.name) await adoptProjectName(project.id, name);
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
    if (inCloud.has(id) || id === SCRATCH_PROJECT_ID || (await isSomeoneElses(id))) continue;
    if (!isStillSignedIn()) return result;
    const name = entry.name || "Untitled";
    try {
      await registerProjectInCloud(id, name);
      await claimProjectForAccount(id, userId);
      result.pushed.push(entry);
    } catch (error) {
      if (isKind(error, "unavailable")) return result;
      if (isKind(error, "deleted")) {
        if (await giveUpProject(id)) result.removed.push(name);
      } else console.warn("[velk/cloud] could not register project", id, error);
    }
  }
  return result;
}
