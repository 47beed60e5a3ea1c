/*
 * Turns one scene or layer, or a batch of them, into image files, from the choice of a destination
 * to the toast, desktop status and history entry that tell how it went. Single stills pass through
 * `saveSingle`, which picks the place first, then renders, then writes. A batch picks one place
 * for everything, renders and adds its pictures one after another, and finishes the archive last.
 * Once a destination is chosen, errors in rendering or writing are caught and reported, and
 * callers tell the outcomes apart by the `StillResult`.
 */
import type { EditorWorld } from "@document/world/core";
import { recordStillExport, type SavedStills } from "@export/history";
import { readExportPrefs, type StillImageSettings, stillFormatLabel } from "@export/settings";
import {
  beginDesktopExportStatus,
  EXPORT_TOAST_MS,
  endDesktopExportStatus,
  exportErrorMessage,
  formatFileSize,
  revealAction,
  sceneFileLabel,
  sceneLabel,
  sceneNumberOf,
} from "@export/status";
import {
  addFileToDestination,
  finishZipDestination,
  imageFileName,
  pickFilesDestination,
  pickImageDestination,
  releaseDestination,
  sanitizeFileStem,
  saveToDestination,
  splitFileName,
} from "@export/targets";
import { formatDimensions } from "@ground/basics";
import { toast } from "@ui/kit";
import { assetBehind, isScene } from "./members";
import { renderStill } from "./render";

/** "nothing" also when the person closes the picker. */
export type StillResult = "done" | "nothing" | "failed";

const rememberedSettings = (world: EditorWorld): StillImageSettings => readExportPrefs(world.projectId).image;

const sceneTitle = (world: EditorWorld, scene: number) =>
  sceneLabel(world, scene, sceneNumberOf(world, scene));

/** What the picture of a scene or layer is called. Layers of media are named like their files. */
function fileStem(world: EditorWorld, eid: number): string {
  if (isScene(world, eid)) return sanitizeFileStem(sceneFileLabel(world, eid));
  const name = world.components.Name[eid] ?? "";
  // A layer still named after its file loses the extension, so "photo.png" saved as JPEG doesn't
  // become "photo.png.jpg". Any other name stays whole: "v1.2" keeps its ".2".
  const isFileName = assetBehind(world, eid)?.name === name;
  return sanitizeFileStem(isFileName ? splitFileName(name).stem : name, "Export");
}

interface SingleStill {
  eid: number;
  label: string;
  settings: StillImageSettings;
  size: { resolution?: number; scale?: number };
  /** What the desktop says of a failure. */
  failure(message: string): { title: string; body: string };
}

/** Tells the account of pictures, and how long they took from now on. */
function recordingFrom(world: EditorWorld, { format }: StillImageSettings) {
  // The clock starts when this is called, and each call of the returned function measures from
  // there. In a batch, the time recorded for a failure of the third picture therefore includes the
  // first two.
  const start = performance.now();
  return (entities: readonly number[], saved: SavedStills | null, error?: unknown) =>
    recordStillExport(world, entities, format, saved, Math.round(performance.now() - start), error);
}

async function saveSingle(world: EditorWorld, still: SingleStill): Promise<StillResult> {
  const { eid, label, settings, size } = still;
  const fileName = imageFileName(fileStem(world, eid), size.scale ?? 1, settings.format);
  // Asked before anything is rendered: closing the picker costs no work and leaves no status,
  // record or toast.
  const destination = await pickImageDestination(fileName, settings.format);
  if (!destination) return "nothing";
  beginDesktopExportStatus(label, null, destination.kind === "native" ? destination.path : undefined);
  // Taken after the picker has closed, so the time spent choosing a place isn't counted.
  const record = recordingFrom(world, settings);
  try {
    const { blob, width, height } = await renderStill(world, eid, settings, size);
    const { name, path, bytes } = await saveToDestination(destination, blob);
    const title = "Export finished";
    const format = stillFormatLabel(settings.format);
    const description = `${formatDimensions(width, height)} ${format}, ${formatFileSize(bytes)}`;
    toast.success(title, { description, duration: EXPORT_TOAST_MS, action: revealAction(path) });
    endDesktopExportStatus({ outcome: "success", title, body: `“${name}” | ${description}`, path });
    record([eid], { width, height, bytes, files: 1 });
    return "done";
  } catch (error) {
    console.error("Export failed:", error);
    const message = exportErrorMessage(error);
    record([eid], null, error);
    // Rendering may have failed before the first write. This gives back the leave to replace a
    // native path, or removes the empty file that a picked handle may have left.
    await releaseDestination(destination);
    endDesktopExportStatus({ outcome: "failed", ...still.failure(message) });
    toast.error("Couldn’t export", { description: message });
    return "failed";
  }
}

/** Saves a layer as it shows now, `resolution` pixels high or at its own size. */
export function exportStill(
  world: EditorWorld,
  eid: number,
  resolution?: number,
  settings = rememberedSettings(world),
): Promise<StillResult> {
  const label = fileStem(world, eid);
  return saveSingle(world, {
    eid,
    label,
    settings,
    size: resolution ? { resolution } : { scale: 1 },
    failure: () => ({ title: "Export failed", body: label }),
  });
}

/** Saves a scene as it shows now. */
export function exportSceneImage(
  world: EditorWorld,
  scene: number,
  settings = rememberedSettings(world),
): Promise<StillResult> {
  const label = sceneTitle(world, scene);
  return saveSingle(world, {
    eid: scene,
    label,
    settings,
    size: { scale: settings.scale },
    failure: (message) => ({ title: "Couldn’t export", body: `“${label}” | ${message}` }),
  });
}

/** Saves the open scene as it shows now. */
export async function exportCurrentFrame(world: EditorWorld): Promise<StillResult> {
  const { scene } = world.selection;
  if (scene !== null) return exportSceneImage(world, scene);
  toast.info("Open a scene to export");
  return "nothing";
}

/** Saves several scenes or layers into one folder or archive. One that fails stops none of the others. */
export async function exportStills(
  world: EditorWorld,
  entries: readonly { eid: number }[],
  settings = rememberedSettings(world),
): Promise<StillResult> {
  if (!entries.length) return "nothing";
  const { format, scale } = settings;
  const destination = await pickFilesDestination("Velk images.zip");
  if (!destination) return "nothing";
  const label = `${entries.length} images`;
  beginDesktopExportStatus(label, { index: 1, total: entries.length });

  const record = recordingFrom(world, settings);
  const exported: number[] = [];
  let saved: SavedStills | null = null;
  let lastPath: string | undefined;
  const fail = (title: string, entities: readonly number[], error: unknown) => {
    console.error("Export failed:", error);
    record(entities, null, error);
    toast.error(title, { description: exportErrorMessage(error) });
  };
  // One at a time, since a free name is found by looking at the names already there: two pictures
  // added at once could both settle on "Same.png".
  for (const { eid } of entries) {
    const stem = fileStem(world, eid);
    try {
      const { blob, width, height } = await renderStill(world, eid, settings, { scale });
      const { path } = await addFileToDestination(destination, imageFileName(stem, scale, format), blob);
      lastPath = path ?? lastPath;
      exported.push(eid);
      // The first picture that succeeds gives the recorded width and height; bytes and count add
      // up over those that succeed.
      saved ??= { width, height, bytes: 0, files: 0 };
      saved.bytes += blob.size;
      saved.files++;
    } catch (error) {
      fail(`Couldn’t export “${stem}”`, [eid], error);
    }
  }
  try {
    await finishZipDestination(destination);
  } catch (error) {
    // The collected pictures reach the person only inside the archive, so its failure undoes them
    // all: `saved` goes back to null, and everything in `exported` is recorded as failed instead
    // of done.
    saved = null;
    fail("Couldn’t save the zip", exported, error);
  }

  if (!saved) {
    endDesktopExportStatus({ outcome: "failed", title: "Export failed", body: label });
    return "failed";
  }
  record(exported, saved);
  const { files } = saved;
  const failed = entries.length - files;
  const where = `${destination.kind === "zip" ? "as" : "to"} ${destination.name}`;
  const title = `Exported ${files} ${files === 1 ? "image" : "images"} ${where}`;
  const kind = `${stillFormatLabel(format)}${scale > 1 ? ` @${scale}x` : ""}`;
  const body = failed ? `${kind} | ${failed} failed` : kind;
  toast.success(title, { description: body, duration: EXPORT_TOAST_MS, action: revealAction(lastPath) });
  endDesktopExportStatus({ outcome: "success", title, body, path: lastPath });
  // Partial success still answers "failed", though toast and status speak of success: three
  // entries with one broken give `files` 2 and `failed` 1.
  return failed ? "failed" : "done";
}
