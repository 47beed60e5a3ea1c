import { currentUser } from "@engine/cloud";
import { deleteProject, duplicateProject, getProjectEntry, renameProject } from "@engine/store/projects";
import { ConfirmDialog, toast } from "@ui/kit";
import { createMemo, createSignal } from "solid-js";

/**
 * Renaming, duplicating and deleting from a list of projects: what every list does the same way. Lists hear of the
 * changes from the registry.
 */
export function createProjectActions() {
  const [doomed, setDoomed] = createSignal<{ id: string; name: string } | null>(null);
  const [renaming, setRenaming] = createSignal<string | null>(null);

  const askToOpenFirst = () => toast.info("Open this project once on this device first");

  return {
    renaming,
    async startRename(id: string) {
      if (await getProjectEntry(id)) setRenaming(id);
      else askToOpenFirst();
    },
    async finishRename(id: string, name: string | null) {
      setRenaming(null);
      const text = name?.trim();
      try {
        if (text) await renameProject(id, text);
      } catch {
        toast.error("Couldn’t rename project");
      }
    },
    async duplicate(id: string) {
      try {
        // One that is listed may still lie in the account alone.
        if (!(await duplicateProject(id))) askToOpenFirst();
      } catch {
        toast.error("Couldn’t duplicate project");
      }
    },
    askDelete: (project: { id: string; name: string }) => setDoomed(project),
    /** Stands once in each list. */
    DeleteDialog() {
      // While it leaves, the question still names the project.
      const name = createMemo<string>((last) => doomed()?.name ?? last, "");
      return (
        <ConfirmDialog
          open={doomed() !== null}
          onClose={() => setDoomed(null)}
          title={`Delete “${name()}”?`}
          description={`The project and its layers are deleted from ${currentUser() ? "your account and this device" : "this device"}. This can’t be undone.`}
          confirmLabel="Delete"
          destructive
          onConfirm={async () => {
            const project = doomed();
            setDoomed(null);
            if (!project) return;
            try {
              await deleteProject(project.id);
            } catch {
              toast.error("Couldn’t delete project");
            }
          }}
        />
      );
    },
  };
}

export type ProjectActions = ReturnType<typeof createProjectActions>;
