import { assetsRevision } from "@document/sources";
import { isUnseenProject, type ProjectStore } from "@document/store";
import { createFolderTree } from "@picture/media/import";
import { forgetNewProject, noteNewProject } from "@service/session/project-access";
import { useEngine } from "@ui/controls";
import { toast } from "@ui/kit";
import { createEffect, onCleanup } from "solid-js";
import { ensureProjectRegistered, projectHasContent } from "./project-content";

/**
 * A browser may clear what pages have stored when the device fills up, unless a page asks it not to. Chromium decides
 * without a question to the person; others would interrupt them.
 */
function keepStorage() {
  if ("userAgentData" in navigator) void navigator.storage.persist().catch(() => {});
}

/** A new project enters the list as soon as there is something in it. */
export function NewProjectRegistrar() {
  const engine = useEngine();
  const { world } = engine;
  const { hasSaved } = (world.store as ProjectStore).queue;
  const folders = createFolderTree(world);
  let isRegistered = false;
  let isBusy = false;

  async function registerOnceFilled() {
    if (isRegistered || isBusy || !engine.initialized || !projectHasContent(world)) return;
    // An edit may still be taken back; what is on disk already must be found again whatever happens.
    if (world.history.isTransacting && !hasSaved()) return;
    isBusy = true;
    // Before anything that takes time: the page may end now.
    if (isUnseenProject(world)) noteNewProject(world.projectId);
    try {
      await ensureProjectRegistered(world.projectId);
      isRegistered = true;
      forgetNewProject(world.projectId);
      keepStorage();
    } catch (error) {
      console.error("[velk/projects] could not save the new project", error);
      // One that was here before is in the list, though that can't be read now.
      if (!isUnseenProject(world)) return;
      toast.error("Couldn’t save this project", {
        // The next change tries again.
        id: "project-not-listed",
        description: "Keep it open and try again.",
      });
    } finally {
      isBusy = false;
    }
  }

  createEffect(() => {
    // Each step of the history may have been the first; media and folders come without one.
    void [engine.initialized, world.history.undoCount, world.history.redoCount, hasSaved()];
    void [assetsRevision(world), folders.all()];
    void registerOnceFilled();
  });
  onCleanup(() => void registerOnceFilled());
  return null;
}
