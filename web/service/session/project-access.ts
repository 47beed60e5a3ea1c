import {
  claimProjectForAccount,
  getSyncState,
  listRecentProjects,
  type ProjectRegistryEntry,
  SCRATCH_PROJECT_ID,
  touchProject,
} from "@document/store/projects";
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

/** Where new projects wait for their place in the list: whose page ends meanwhile would never be found again. */
const NEW_PROJECTS_KEY = "velk.newProjects";
type NewProjects = Record<string, string | null>;

function changeNewProjects(change: (projects: NewProjects) => void): void {
  try {
    const projects: NewProjects = JSON.parse(localStorage.getItem(NEW_PROJECTS_KEY) ?? "{}");
    change(projects);
    if (Object.keys(projects).length) localStorage.setItem(NEW_PROJECTS_KEY, JSON.stringify(projects));
    else localStorage.removeItem(NEW_PROJECTS_KEY);
  } catch (error) {
    console.warn("[velk/projects] new projects can't be noted", error);
  }
}

/** Notes a project that is about to be listed, for whoever is signed in. */
export function noteNewProject(id: string): void {
  if (id === SCRATCH_PROJECT_ID) return;
  changeNewProjects((projects) => {
    projects[id] = currentUser()?.id ?? null;
  });
}
export const forgetNewProject = (id: string): void => changeNewProjects((projects) => delete projects[id]);

/** Lists what pages that have ended could only note. */
export async function listNotedProjects(): Promise<void> {
  let noted: NewProjects = {};
  changeNewProjects((projects) => {
    noted = { ...projects };
  });
  for (const [id, ownerId] of Object.entries(noted)) {
    try {
      if (ownerId) await claimProjectForAccount(id, ownerId);
      await touchProject(id, true);
      forgetNewProject(id);
    } catch (error) {
      // The others are listed all the same, and the next page tries this one again.
      console.error("[velk/projects] could not list a new project", id, error);
    }
  }
}

/** What was made on this device without an account, the latest first. */
export async function listProjectsWithoutAccount(): Promise<ProjectRegistryEntry[]> {
  const entries = await listRecentProjects(Number.POSITIVE_INFINITY);
  const owners = await Promise.all(entries.map(({ id }) => ownerOfProject(id)));
  return entries.filter(({ id }, at) => id !== SCRATCH_PROJECT_ID && owners[at] === null);
}
