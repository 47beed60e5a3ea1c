import { syncStatus } from "@cloud/sync";
import { assetsRevision, isFileAwaited } from "@document/sources";
import { getProjectEntry, projectRegistryRevision, setProjectThumbnail } from "@document/store";
import { stackingOrderOf } from "@document/world/core";
import { useExport } from "@export/controller";
import { countVideosWithoutFrame, listPendingImageDecodes } from "@picture/media/shown";
import { useEngine } from "@ui/controls";
import { createEffect, createResource, on, onCleanup, onMount } from "solid-js";
import { projectHasContent } from "./project-content";
import { captureProjectThumbnail } from "./project-thumbnail";
import { createThumbnailScheduler } from "./thumbnail-scheduler";

const AFTER_RETURN_MS = 5000;
/** So long a picture waits at most for media that have just come, as all of a project that was opened. */
const READING_MS = 8000;

/** Whether a project was changed since its picture was taken: somebody may close the browser right after an edit. */
function createDueMark(projectId: string) {
  const key = `velk:picture-due:${projectId}`;
  const dare = <T>(step: () => T) => {
    try {
      return step();
    } catch {
      // The next change takes a picture anyway.
      return null;
    }
  };
  return {
    isSet: () => dare(() => localStorage.getItem(key)) !== null,
    set: () => dare(() => localStorage.setItem(key, "")),
    clear: () => dare(() => localStorage.removeItem(key)),
  };
}

/** Keeps the picture fresh by which the person finds the project again. */
export function keepProjectPicture() {
  const engine = useEngine();
  const { world } = engine;
  const { projectId, history } = world;
  const { exporting } = useExport();
  const [entry] = createResource(projectRegistryRevision, () => getProjectEntry(projectId).catch(() => null));
  const hasContent = () => engine.initialized && projectHasContent(world);

  let readingUntil = 0;
  createEffect(
    on([() => engine.initialized, () => assetsRevision(world)], () => {
      if (hasContent()) readingUntil = performance.now() + READING_MS;
    }),
  );
  /** A picture without the films that are still being read would replace a better one. */
  function isReading(): boolean {
    if (syncStatus().kind === "loading") return true;
    const assets = [...world.assets.values()];
    // Of a project that was only looked at, the device that has its files took a better one.
    const isWorkedOn = history.undoCount + history.redoCount > 0;
    if (!isWorkedOn && assets.some(({ velkGap }) => velkGap)) return true;
    if (performance.now() > readingUntil) return false;
    // The account may be about to send them.
    if (assets.some(isFileAwaited)) return true;
    const layers = stackingOrderOf(world, null);
    return listPendingImageDecodes(world, layers).length + countVideosWithoutFrame(world, layers) > 0;
  }

  let isOpen = true;
  onCleanup(() => {
    isOpen = false;
  });
  const capture = () => engine.keepMediaFor(captureProjectThumbnail(world, entry.latest, () => isOpen));
  const due = createDueMark(projectId);
  async function save(image: Blob): Promise<void> {
    await setProjectThumbnail(projectId, image);
    due.clear();
  }
  const thumbnails = createThumbnailScheduler({
    isReady: () => engine.initialized && !exporting() && !history.isTransacting && !isReading(),
    isBusy: () => world.components.Playback.playing[world.selection.scene ?? 0] === 1,
    capture,
    save,
  });
  onCleanup(thumbnails.dispose);
  let openedMedia: number | undefined;
  createEffect(() => {
    const steps = history.undoCount + history.redoCount;
    const media = assetsRevision(world);
    void exporting();
    if (!hasContent()) return;
    openedMedia ??= media;
    if (steps === 0 && media === openedMedia) return void requestFirst();
    due.set();
    thumbnails.request();
  });
  /** What was only opened looks as it did. To draw all of a large project again would keep its person waiting. */
  async function requestFirst() {
    const known = await getProjectEntry(projectId).catch(() => null);
    if (!known?.thumbnail || due.isSet()) thumbnails.request();
  }

  /** The person turns away: what they saw last, with the playhead where it stands, is what they will look for. */
  function takeLastLook() {
    if (hasContent()) thumbnails.request();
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

  return {
    takeLastLook,
    async saveNow(): Promise<void> {
      const image = isReading() ? null : await capture().catch(() => null);
      // Nobody has to stay for a picture that the list of projects doesn't take.
      if (image)
        await save(image).catch((error) => console.warn("[velk] no new picture of the project", error));
    },
  };
}
