import { useEngine } from "@editor/engine-provider";
import { saveProjectNow, setProjectThumbnail } from "@engine/store";
import { createEffect, onCleanup, onMount } from "solid-js";
import { captureProjectThumbnail } from "./project-thumbnail";
import { createThumbnailScheduler } from "./thumbnail-scheduler";

/** Keeps the project's picture fresh, and everything on disk when the page is left. */
export function ProjectSaver() {
  const engine = useEngine();
  const { world } = engine;
  const thumbnails = createThumbnailScheduler({
    isReady: () => engine.initialized && !world.history.isTransacting,
    isBusy: () => world.components.Playback.playing[world.selection.scene ?? 0] === 1,
    capture: () => captureProjectThumbnail(engine),
    save: (image) => setProjectThumbnail(world.projectId, image),
  });
  createEffect(() => {
    void [world.history.undoCount, world.history.redoCount];
    if (engine.initialized) thumbnails.request();
  });
  onMount(() => {
    const flush = () => void thumbnails.flush();
    const onVisibility = () => (document.visibilityState === "hidden" ? flush() : thumbnails.defer(5000));
    addEventListener("blur", flush);
    addEventListener("pagehide", flush);
    document.addEventListener("visibilitychange", onVisibility);
    onCleanup(() => {
      removeEventListener("blur", flush);
      removeEventListener("pagehide", flush);
      document.removeEventListener("visibilitychange", onVisibility);
    });
  });
  onCleanup(() => {
    void thumbnails.flush();
    thumbnails.dispose();
    saveProjectNow(world).catch((error) => console.error("[velk] the project could not be saved", error));
  });
  return null;
}
