import { useEngine } from "@editor/engine-provider";
import { settleEdits } from "@engine/canvas/gestures";
import { stopPlayback } from "@engine/clips";
import { importingCount } from "@engine/media/import";
import { assetsRevision } from "@engine/media/source";
import { askBeforeClosing, hasDesktopTabs, setPrimaryLeaveHandler } from "@engine/page";
import { countVideosWithoutFrame, listPendingImageDecodes } from "@engine/render/media";
import {
  discardUnusedProject,
  getProjectEntry,
  isProjectBeingDeleted,
  type ProjectStore,
  projectRegistryRevision,
  SCRATCH_PROJECT_ID,
  saveLeftProject,
  saveProjectNow,
  setProjectThumbnail,
} from "@engine/store";
import { layersInOrder } from "@engine/world/core";
import { useExport } from "@export/controller";
import { useBeforeLeave } from "@solidjs/router";
import { toast } from "@ui/kit";
import { createEffect, createResource, on, onCleanup, onMount } from "solid-js";
import { clearUpdateToastSuppressor, setUpdateToastSuppressor } from "../start/version-watcher";
import { commitOpenProject, projectHasContent } from "./project-content";
import { captureProjectThumbnail } from "./project-thumbnail";
import { createThumbnailScheduler } from "./thumbnail-scheduler";

const AFTER_RETURN_MS = 5000;
/** So long a picture waits at most for the media of a project that was just opened. */
const READING_MS = 8000;
const refuse = (reason: string) => ({ ok: false, reason }) as const;

/** Keeps the project's picture fresh, and everything on disk before the page is left. */
export function ProjectSaver() {
  const engine = useEngine();
  const { world } = engine;
  const { projectId, history } = world;
  const { exporting } = useExport();
  const [entry] = createResource(projectRegistryRevision, () => getProjectEntry(projectId));
  setUpdateToastSuppressor(exporting);
  onCleanup(() => clearUpdateToastSuppressor(exporting));
  let readingUntil = 0;
  /** A picture without the films that are still being read would replace a better one. */
  function isReading(): boolean {
    if (performance.now() > readingUntil) return false;
    const layers = layersInOrder(world, null);
    return listPendingImageDecodes(world, layers).length + countVideosWithoutFrame(world, layers) > 0;
  }
  const capture = () => captureProjectThumbnail(world, entry.latest?.velkThumbnailScene);

  const thumbnails = createThumbnailScheduler({
    isReady: () => engine.initialized && !exporting() && !history.isTransacting && !isReading(),
    isBusy: () => world.components.Playback.playing[world.selection.scene ?? 0] === 1,
    capture,
    save: (image) => setProjectThumbnail(projectId, image),
  });
  createEffect(
    on(
      () => engine.initialized,
      (isOpen) => {
        if (isOpen && projectHasContent(world)) readingUntil = performance.now() + READING_MS;
      },
    ),
  );
  createEffect(() => {
    void [history.undoCount, history.redoCount, assetsRevision(world), exporting()];
    if (engine.initialized && projectHasContent(world)) thumbnails.request();
  });
  /** The person turns away: what they saw last, with the playhead where it stands, is what they will look for. */
  function takeLastLook() {
    if (engine.initialized && projectHasContent(world)) thumbnails.request();
    void thumbnails.flush();
  }
  onMount(() => {
    const flush = () => void thumbnails.flush();
    const onVisibility = () =>
      document.visibilityState === "hidden" ? flush() : thumbnails.defer(AFTER_RETURN_MS);
    addEventListener("blur", takeLastLook);
    addEventListener("pagehide", flush);
    document.addEventListener("visibilitychange", onVisibility);
    onCleanup(() => {
      removeEventListener("blur", takeLastLook);
      removeEventListener("pagehide", flush);
      document.removeEventListener("visibilitychange", onVisibility);
    });
  });

  const importing = () => importingCount() > 0;
  askBeforeClosing(importing);
  useBeforeLeave((leaving) => {
    // What is dropped becomes a layer only when its file is here. A tab of the desktop asks by itself.
    if (importing() && !hasDesktopTabs()) {
      leaving.preventDefault();
      toast.info("Media is being added to this project", { description: "Please try again in a moment." });
      return;
    }
    // While the canvas still stands.
    takeLastLook();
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
      await commitOpenProject(world);
      stopPlayback(world);
      await saveProjectNow(world);
      const picture = isScratch || isReading() ? null : await capture().catch(() => null);
      if (picture) await setProjectThumbnail(projectId, picture);
      return { ok: true };
    }),
  );
  onCleanup(() => {
    if (isProjectBeingDeleted(projectId) || !engine.initialized) return;
    thumbnails.dispose();
    settleEdits(world);
    const hasContent = projectHasContent(world);
    // The view of a project that nobody made anything of would bring its database back.
    if (!hasContent) (world.store as ProjectStore).worldState.dirty = null;
    const last = hasContent ? saveLeftProject(world) : discardUnusedProject(projectId);
    last.catch((error) => console.error("[velk] the project could not be saved", error));
  });
  return null;
}
