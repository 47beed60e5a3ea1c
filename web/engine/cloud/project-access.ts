import {
  claimProjectForAccount,
  getSyncState,
  listRecentProjects,
  type ProjectRegistryEntry,
  SCRATCH_PROJECT_ID,
} from "@engine/store/projects";
import { currentUser } from "./session";

// Several people may use one device. A project opens for the account that it belongs to; those that belong to none are
// everybody's there.

/** The account that a project belongs to on this device, or null. */
export const ownerOfProject = async (projectId: string): Promise<string | null> =>
  (await getSyncState(projectId))?.userId ?? null;

/** Whether the project belongs to an account that isn't signed in. */
export async function isProjectSomeoneElses(projectId: string): Promise<boolean> {
  const owner = await ownerOfProject(projectId);
  return owner !== null && owner !== currentUser()?.id;
}

/** Gives a project that belongs to no account to whoever is signed in. */
export async function addProjectToAccount(projectId: string): Promise<void> {
  const userId = currentUser()?.id;
  if (userId && projectId !== SCRATCH_PROJECT_ID) await claimProjectForAccount(projectId, userId);
}

/** What was made on this device without an account, the latest first. */
export async function listProjectsWithoutAccount(): Promise<ProjectRegistryEntry[]> {
  const entries = await listRecentProjects(Number.POSITIVE_INFINITY);
  const owners = await Promise.all(entries.map(({ id }) => ownerOfProject(id)));
  return entries.filter(({ id }, at) => id !== SCRATCH_PROJECT_ID && owners[at] === null);
}
