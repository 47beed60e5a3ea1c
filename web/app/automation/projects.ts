/*
 * Lets the command line list, make, open and delete projects. Creating and opening go through
 * `showProject`, which changes the address and waits until a tab shows the project. Deleting takes
 * another path when the project is the one on this page.
 */
import { projectOfRoute } from "@contracts/tabs";
import { waitForProjectReady } from "@document/loop";
import { SCRATCH_PROJECT_ID } from "@document/store";
import { createProject, getProjectEntry, getProjectName, listRecentProjects } from "@document/store/projects";
import { pause } from "@ground/basics";
import { desktopTabsState } from "@ground/page";
import { isProjectSomeoneElses } from "@service/session/project-access";
import { deletePersonsProject } from "../projects/delete-project";
import { studioRoute } from "../root/routes";
import { deleteOpenProject } from "../studio/project-deletion";
import { type Procedure, procedure, shownProjectId, text } from "./procedure";

const OPENING_MS = 30_000;

/** Goes where a link in this page would lead: another tab may show the project, or come to show it. */
async function showProject(id: string): Promise<void> {
  location.hash = studioRoute(id);
  // Looks about every 50 ms until the time is up. Without a state of the tabs it keeps looking and
  // finally throws.
  for (const end = Date.now() + OPENING_MS; Date.now() < end; ) {
    const state = desktopTabsState();
    const active = state?.tabs.find((tab) => tab.id === state.activeId);
    if (active && projectOfRoute(active.route) === id) {
      // Readiness can be awaited only in this page. If another tab shows the project, being active
      // is enough.
      if (active.id === state!.ownId) await waitForProjectReady(id);
      return;
    }
    await pause(50);
  }
  throw new Error("The project could not be opened.");
}

export const projectProcedures: Record<string, Procedure> = {
  "project.active": procedure({}, async () => {
    const id = shownProjectId();
    return id && id !== SCRATCH_PROJECT_ID ? { id, name: await getProjectName(id) } : null;
  }),
  "project.list": procedure({}, async () => {
    const entries = await listRecentProjects(Number.POSITIVE_INFINITY);
    // Several people may use one device.
    const areOthers = await Promise.all(entries.map(({ id }) => isProjectSomeoneElses(id)));
    // The answers stand in the order of `entries`, so the index joins the two.
    return entries
      .filter((_, at) => !areOthers[at])
      .map(({ id, name, createdAt, lastAccessedAt }) => ({ id, name, createdAt, lastAccessedAt }));
  }),
  "project.create": procedure({ name: text }, async (input) => {
    const { id, name } = await createProject(input.name);
    await showProject(id);
    return { id, name };
  }),
  "project.open": procedure({ id: text }, async ({ id }) => {
    const entry = await getProjectEntry(id);
    // An unknown id is answered with null here, whereas deletion throws.
    if (!entry) return null;
    await showProject(id);
    return { id, name: entry.name };
  }),
  "project.delete": procedure({ id: text }, async ({ id }) => {
    if (id === SCRATCH_PROJECT_ID) throw new Error("Cannot delete the default project");
    if (!(await getProjectEntry(id))) throw new Error(`No such project: ${id}`);
    // Read before deletion, for the answer.
    const name = await getProjectName(id);
    if (id === shownProjectId()) {
      // The callback leads the page away from the project that is being deleted.
      await deleteOpenProject(id, () => {
        location.hash = "/projects";
      });
    } else await deletePersonsProject(id);
    return { id, name };
  }),
};
