import { settleEdits } from "@canvas/gestures";
import { saveIsDue, syncStatus } from "@cloud/sync";
import { holdBorrowedMedia } from "@cloud/upkeep";
import { stopPlayback } from "@document/clips";
import {
  discardUnusedProject,
  isProjectBeingDeleted,
  type ProjectStore,
  SCRATCH_PROJECT_ID,
  saveLeftProject,
  saveProjectNow,
} from "@document/store";
import { templates } from "@document/world/templates";
import { useExport } from "@export/controller";
import { askBeforeClosing, hasDesktopTabs, setPrimaryLeaveHandler } from "@ground/page";
import { importingCount } from "@picture/media/import";
import { useBeforeLeave } from "@solidjs/router";
import { useEngine } from "@ui/controls";
import { toast } from "@ui/kit";
import { onCleanup } from "solid-js";
import { clearUpdateToastSuppressor, setUpdateToastSuppressor } from "../start/version-watcher";
import { commitOpenProject, projectHasContent } from "./project-content";
import { keepProjectPicture } from "./project-picture";
import { answerSaveShortcut } from "./save-shortcut";

const refuse = (reason: string) => ({ ok: false, reason }) as const;

/** Puts everything on disk before the page is left. */
export function ProjectSaver() {
  const engine = useEngine();
  const { world } = engine;
  const { projectId, history } = world;
  const { exporting } = useExport();
  const picture = keepProjectPicture();
  holdBorrowedMedia(world);
  answerSaveShortcut(world);
  setUpdateToastSuppressor(exporting);
  onCleanup(() => clearUpdateToastSuppressor(exporting));

  const importing = () => importingCount() > 0;
  askBeforeClosing(() => importing() || saveIsDue() || syncStatus().kind === "uploading");
  useBeforeLeave((leaving) => {
    // What is dropped becomes a layer only when its file is here. A tab of the desktop asks by itself.
    if (importing() && !hasDesktopTabs()) {
      leaving.preventDefault();
      toast.info("Media is being added to this project", { description: "Please try again in a moment." });
      return;
    }
    // While the canvas still stands.
    picture.takeLastLook();
  });

  const isScratch = projectId === SCRATCH_PROJECT_ID;
  onCleanup(
    setPrimaryLeaveHandler(async () => {
      if (isProjectBeingDeleted(projectId)) return { ok: true };
      if (importing()) {
        return refuse("Media is being added to this project. Please try again in a moment.");
      }
      if (exporting()) {
        return refuse(
          "An export is running in this tab. Wait for it to finish, or cancel it before closing.",
        );
      }
      // A text under edit is as good as finished.
      settleEdits(world);
      if (history.isTransacting) return refuse("Finish the current edit before leaving this tab.");
      if (isScratch && history.undoCount > 0) {
        return refuse("This is a temporary project. Save it as a project before closing this tab.");
      }
      if (!engine.initialized) return { ok: true };
      await templates.persistTemplateNow(world);
      await commitOpenProject(world);
      stopPlayback(world);
      await saveProjectNow(world);
      if (!isScratch) await picture.saveNow();
      return { ok: true };
    }),
  );
  onCleanup(() => {
    if (!engine.initialized) return;
    const { queue, worldState } = world.store as ProjectStore;
    // Whatever still comes for it, such as a picture that is being made, finds that it has gone.
    if (isProjectBeingDeleted(projectId)) return queue.close();
    settleEdits(world);
    const hasContent = projectHasContent(world);
    if (!hasContent) {
      queue.close();
      // The view of a project that nobody made anything of would bring its database back.
      worldState.dirty = null;
    }
    const last = hasContent ? saveLeftProject(world) : discardUnusedProject(projectId);
    last.catch((error) => console.error("[velk] the project could not be saved", error));
  });
  return null;
}
