import { deleteProject, isProjectOnDevice } from "@document/store/projects";
import { addProjectToAccount, isProjectSomeoneElses, ownerOfProject } from "@service/session/project-access";

async function isTeams(id: string): Promise<boolean> {
  if ((await ownerOfProject(id)) === null) return false;
  const { fetchCloudHead } = await import("@service/studio");
  return !!(await fetchCloudHead(id))?.team_id;
}

/**
 * Deletes a project that this page doesn't show, here and in its account. Rejects, and changes nothing, when it is another
 * person's, or when somebody of its team is at work in it.
 */
export async function deletePersonsProject(id: string, isOfTeam?: boolean): Promise<void> {
  if (await isProjectSomeoneElses(id)) throw new Error("The project belongs to another account.");
  // It would else go behind their back later.
  if (isOfTeam ?? (await isTeams(id))) {
    await (await import("@service/studio")).deleteCloudProject(id);
  }
  // A new device lists what the account has a moment before it notes whose that is: the account must hear of it.
  if (!(await isProjectOnDevice(id))) await addProjectToAccount(id);
  await deleteProject(id);
}
