/*
 * Carries out what a person can do to a project from a list, along with the questions and messages
 * around it. Renaming, duplicating and deleting pass through one wrapper, which checks the owner
 * just before acting and turns a failure into a toast, so list code needn't catch it. The only
 * state is the id of the project being renamed, separate for each call of createProjectActions.
 */
import {
  announceProjectChange,
  duplicateProject,
  getProjectEntry,
  renameProject,
} from "@document/store/projects";
import { isProjectSomeoneElses, ownerOfProject } from "@service/session/project-access";
import { toast } from "@ui/kit";
import { createSignal } from "solid-js";
import { askPerson } from "../root/question";
import { trackEvent } from "../start/analytics";
import { deletePersonsProject } from "./delete-project";
import { moveToAccount } from "./device-projects";
import { type DashboardProject, isTeamProject } from "./project-list";

/** Asks before a project goes for good. */
export async function confirmProjectDelete(
  project: { id: string; name: string },
  isOfTeam = false,
): Promise<boolean> {
  const owner = await ownerOfProject(project.id).catch(() => null);
  // No entry on this device means that the project was listed from the account, so the account is
  // named then too. Only an entry without a known owner gives "this device" alone. A failed lookup
  // counts as null, so the question is asked regardless.
  const isKnownHere = owner !== null || (await getProjectEntry(project.id).catch(() => null)) === null;
  return askPerson({
    title: `Delete “${project.name}”?`,
    description: `The project and its layers are deleted ${isOfTeam ? "for everyone in the team" : `from ${isKnownHere ? "your account and this device" : "this device"}`}. This can’t be undone.`,
    confirmLabel: "Delete",
    destructive: true,
  });
}

/** Says why, where it is somebody else's work that speaks against it. */
export function tellProjectFailure(failure: string, error: unknown): void {
  console.warn(`[velk] ${failure}`, error);
  // Only a "locked" error has its message shown, with a full stop added here, so that message must
  // come without one. Other errors reach just the console.
  const isTaken = (error as { kind?: unknown } | null)?.kind === "locked";
  toast.error(failure, isTaken ? { description: `${(error as Error).message}.` } : undefined);
}

/**
 * Renaming, duplicating and deleting from a list of projects: what every list does the same way. Lists hear of the
 * changes from the registry.
 */
export function createProjectActions() {
  const [renaming, setRenaming] = createSignal<string | null>(null);

  const askToOpenFirst = () => toast.info("Open this project once on this device first");
  /** Somebody else may have signed in while a menu or a question was open. */
  async function whileTheirs(id: string, failure: string, act: () => Promise<unknown>) {
    // The owner check is inside the try as well: if it fails, act doesn't run and the person gets
    // the same message.
    try {
      if (await isProjectSomeoneElses(id)) throw new Error("The project belongs to another account.");
      await act();
    } catch (error) {
      tellProjectFailure(failure, error);
    }
  }

  return {
    renaming,
    async startRename(id: string) {
      if (await getProjectEntry(id)) setRenaming(id);
      else askToOpenFirst();
    },
    async finishRename(id: string, name: string | null) {
      // Cleared first, so the field closes on every outcome: a cancel (null), a blank name, which
      // renames nothing, or a rename that fails.
      setRenaming(null);
      const text = name?.trim();
      if (text) await whileTheirs(id, "Couldn’t rename project", () => renameProject(id, text));
    },
    duplicate: (id: string) =>
      whileTheirs(id, "Couldn’t duplicate project", async () => {
        const { fetchNewestCopy } = await import("@cloud/sync/newest");
        // A failed fetch becomes false instead of ending the duplication: the copy is then made
        // from what the device holds, and the last message says that it may be behind.
        const isNewest = await fetchNewestCopy(id).then(
          () => true,
          (error) => {
            console.warn("[velk] the newest version of a project can't be had", error);
            return false;
          },
        );
        // One that is listed may still lie in the account alone.
        if (!(await duplicateProject(id))) return askToOpenFirst();
        trackEvent("project_duplicated");
        if (isNewest) return;
        toast.info("The copy has what is on this device", {
          description: "Your account can’t be reached, so newer changes from elsewhere may be missing.",
        });
      }),
    moveToAccount: (id: string) => moveToAccount([id]),
    async askDelete(project: DashboardProject) {
      // Read once, so that the question and the deletion go by the same answer. Passing false also
      // counts as an answer and spares deletePersonsProject its own lookup in the cloud.
      const isOfTeam = isTeamProject(project);
      if (!(await confirmProjectDelete(project, isOfTeam))) return;
      await whileTheirs(project.id, "Couldn’t delete project", async () => {
        await deletePersonsProject(project.id, isOfTeam);
        trackEvent("project_deleted");
        announceProjectChange();
      });
    },
  };
}

export type ProjectActions = ReturnType<typeof createProjectActions>;
