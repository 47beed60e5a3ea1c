import {
  getProjectEntry,
  hasUserContent,
  isProjectBeingDeleted,
  isUnseenProject,
  SCRATCH_PROJECT_ID,
  touchProject,
} from "@document/store";
import { type EditorWorld, noneOf, queryEntities } from "@document/world/core";
import { addProjectToAccount } from "@service/session/project-access";
import { trackEvent } from "../start/analytics";

/** Whether there is anything in the project that its person would miss. */
export function projectHasContent(world: EditorWorld): boolean {
  const { Computed, Deleted } = world.components;
  return hasUserContent({
    entities: queryEntities(world, [Computed, noneOf(Deleted)]).length,
    undo: world.history.undoCount,
    redo: world.history.redoCount,
    assets: [...world.assets.values()],
    folders: [...world.folders.values()],
  });
}

/**
 * Puts a project into the list of projects, where it isn't yet. It belongs to whoever is signed in, before anybody can
 * see it there.
 */
export async function ensureProjectRegistered(projectId: string): Promise<void> {
  if (projectId === SCRATCH_PROJECT_ID || isProjectBeingDeleted(projectId)) return;
  if (await getProjectEntry(projectId)) return;
  await addProjectToAccount(projectId);
  await touchProject(projectId, true);
  trackEvent("project_created");
}

/** Ends a rename that is going on, and sees that the project can be found again. */
export async function commitOpenProject(world: EditorWorld): Promise<void> {
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && focused.dataset.velkProjectName === world.projectId) {
    focused.blur();
  }
  if (!projectHasContent(world)) return;
  try {
    await ensureProjectRegistered(world.projectId);
  } catch (error) {
    // One that was here before is in the list, though that can't be read now.
    if (isUnseenProject(world)) throw error;
  }
}
