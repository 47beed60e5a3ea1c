/*
 * Deletes and renames files and reorders folders in a project that is looked at from outside. A
 * delete makes a plan, asks the person, and then carries out what was agreed; the two requests run
 * as busy work, the question between them does not. When a change gives back a saved project, it
 * goes to noteSaved, so the list and the shown media follow without another load.
 */
import { tellFailure, toast } from "@ui/kit";
import { renameLibraryRow } from "../account";
import type { LibraryEntry } from "../assets/entries";
import {
  type CrossProjectDeletePlan,
  deleteFromOtherProject,
  previewOtherProjectDelete,
  renameInOtherProject,
  reorderOtherProjectFolders,
} from "../assets/other-projects";
import type { FileActions } from "./file-actions";
import type { LibraryPlaces } from "./places";
import { askOtherProjectDelete } from "./questions";

const GONE = "These files are no longer in that project.";

/** Changes media of the other project that is looked at, without opening it. */
export function createOtherProjectActions(options: {
  places: LibraryPlaces;
  files: FileActions;
  openProjectInStudio: (id: string) => void;
}) {
  const { places, files, openProjectInStudio } = options;
  const { projects } = places;
  // Looked up in the list at each call, so it gives the project as last listed, or undefined once
  // it has left the list or nothing is shown.
  const shown = () => projects.projects().find(({ id }) => id === projects.shown()?.id);

  async function runOtherProjectDelete(entries: readonly LibraryEntry[]): Promise<void> {
    const project = shown();
    // Entries without a row drop out, and files with the same path count once.
    const paths = new Set(entries.flatMap(({ row }) => row?.path ?? []));
    if (!project || paths.size === 0 || files.busy()) return;
    const { id, name } = project;
    const failed = tellFailure("Couldn’t delete from that project");

    let plan: CrossProjectDeletePlan | undefined;
    await files.runBusy(async () => {
      plan = await previewOtherProjectDelete(id, paths).catch(failed);
    });
    // The person may have moved to another project while the plan was made. The question would
    // then be about files no longer in view.
    if (!plan || shown()?.id !== id) return;
    const { removed, inUse } = plan;
    if (removed.length + inUse.length === 0) {
      toast.info("Nothing to delete", { description: GONE });
      return projects.loadProjectList();
    }
    const isAgreed = await askOtherProjectDelete(
      name,
      removed.map((file) => file.name),
      inUse.map((file) => file.name),
    );
    if (!isAgreed) return;
    // If the plan holds only files in use, there is nothing to delete, and agreeing opens the
    // project instead.
    if (removed.length === 0) return openProjectInStudio(id);
    await files.runBusy(async () => {
      try {
        // The film of a camera goes only with its screen's, which the project may use by now.
        const chosen = removed.flatMap(({ path }) => (paths.has(path) ? path : []));
        const done = await deleteFromOtherProject(id, new Set(chosen));
        if (done.saved) projects.noteSaved(done.saved);
        // Files that stayed are added up from both steps: 2 in use by the plan and 1 more found
        // during the delete are told as 3.
        tellDeleted(done.removed.length, inUse.length + done.inUse.length, id, name);
      } catch (error) {
        failed(error);
      }
    });
  }

  function tellDeleted(deleted: number, stayed: number, id: string, name: string): void {
    const rest =
      stayed > 0
        ? {
            description:
              stayed === 1
                ? "1 file stayed because that project uses it."
                : `${stayed} files stayed because that project uses them.`,
            action: { label: "Open project", onClick: () => openProjectInStudio(id) },
          }
        : {};
    // The later spread wins: if files stayed, their description replaces GONE; if none did, rest
    // is empty and GONE remains.
    if (deleted === 0) toast.info("Nothing was deleted", { description: GONE, ...rest });
    else toast.success(deleted > 1 ? `Deleted ${deleted} files from ${name}` : `Deleted from ${name}`, rest);
  }

  return {
    runOtherProjectDelete,
    async renameFile({ row }: LibraryEntry, name: string): Promise<void> {
      const project = shown();
      if (!project || !row) return;
      const saved = await renameInOtherProject(project.id, row.path, name);
      if (saved) projects.noteSaved(saved);
      // The library calls it the same, if it can.
      if (!row.library_id) return;
      // A failure is only logged, because the project has taken the new name by then.
      await renameLibraryRow(row.library_id, name).catch((error) =>
        console.warn("[velk/media] library rename skipped:", error),
      );
    },
    /** The person may look at another project by the time that this one's turn comes. */
    async reorderFolders(projectId: string, ids: readonly string[]): Promise<void> {
      const saved = await reorderOtherProjectFolders(projectId, ids);
      if (saved) projects.noteSaved(saved);
    },
  };
}

export type OtherProjectActions = ReturnType<typeof createOtherProjectActions>;
