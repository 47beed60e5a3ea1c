import type { EditorWorld } from "@document/world/core";
import { workAreaNote } from "@export/controller/work-area-note";
import { factsOfFormat } from "@export/formats";
import { recordUnfinishedVideoExport, recordVideoExport } from "@export/history";
import { configForDevice, type ExportConfig, exportFormatLabel, fitExportSize } from "@export/settings";
import {
  beginDesktopExportStatus,
  EXPORT_TOAST_MS,
  endDesktopExportStatus,
  exportErrorMessage,
  formatFileSize,
  revealAction,
  sceneLabel,
  sceneNumberOf,
} from "@export/status";
import { exportEvents } from "@export/status/events";
import { type FileTarget, finishTarget, NativeFileTarget } from "@export/targets";
import { formatDimensions, unlessAborted } from "@ground/basics";
import { toast } from "@ui/kit";
import type { FilmDestination } from "./destinations";
import { type ExportEngine, runExport } from "./run-export";

/** The place of the running export among several; `index` counts from 1. */
export interface BatchPlace {
  index: number;
  total: number;
}

export type ExportOutcome = "success" | "error" | "canceled";

export const pathOf = (target: FileTarget) => (target instanceof NativeFileTarget ? target.path : undefined);

export function tellFailure(error: unknown): string {
  const message = exportErrorMessage(error);
  // As long as a success: whoever waited for minutes has turned to something else.
  toast.error("Couldn’t export", { description: message, duration: EXPORT_TOAST_MS });
  return message;
}

export function tellSuccess(title: string, body: string, path?: string): void {
  toast.success(title, { description: body, duration: EXPORT_TOAST_MS, action: revealAction(path) });
}

async function sizeOf(target: FileTarget & { getFile?(): Promise<File> }): Promise<number | undefined> {
  if (target instanceof NativeFileTarget) return target.size;
  return (await target.getFile?.().catch(() => undefined))?.size;
}

async function describeFilm(
  world: EditorWorld,
  scene: number,
  config: ExportConfig,
  target: FileTarget,
): Promise<string> {
  const { width, height } = world.components.Computed;
  const lines = config.video?.resolution ?? 1080;
  const { hasPicture } = factsOfFormat(config.format);
  const size = hasPicture && fitExportSize(width[scene] ?? 0, height[scene] ?? 0, lines);
  const bytes = await sizeOf(target);
  // Whoever exports by a key hasn't seen it said in the panel.
  const note = workAreaNote(world, scene);
  return `${size ? `${formatDimensions(size.width, size.height)} ` : ""}${exportFormatLabel(config)}${bytes ? `, ${formatFileSize(bytes)}` : ""}${note ? `. ${note.replace(" is exported", " was exported")}` : ""}`;
}

/** Exports a scene into a file, and tells how that ended; `place` is that among several, which are told of together. */
export async function exportToTarget(
  engine: ExportEngine,
  { target, discard }: FilmDestination,
  scene: number,
  chosen: ExportConfig,
  place: BatchPlace | null,
  signal: AbortSignal,
): Promise<ExportOutcome> {
  const { world } = engine;
  const sides = world.components.Computed;
  const forDevice = configForDevice(chosen, sides.width[scene] ?? 0, sides.height[scene] ?? 0);
  // What fails here fails again in the export, which tells it and takes the file away.
  const config = await unlessAborted(forDevice, signal).catch(() => chosen);
  const label = sceneLabel(world, scene, sceneNumberOf(world, scene));
  const isAlone = place === null;
  beginDesktopExportStatus(label, place, pathOf(target));
  const start = performance.now();
  const renderMs = () => Math.round(performance.now() - start);
  const { format = "mp4", video, audio } = config;
  const film = {
    format,
    resolution: video?.resolution,
    fps: video?.fps,
    scene_duration_s: Math.round((world.components.Computed.duration[scene] ?? 0) / world.frameRate),
  };
  exportEvents.track("export_started", { ...film, video_codec: video?.codec, audio_codec: audio?.codec });
  try {
    const result = await runExport(engine, { scene, target, config, signal });
    if (result.type === "error") throw result.error;
    if (result.type === "canceled") {
      await discard();
      recordUnfinishedVideoExport(world, scene, config, "canceled", null, renderMs());
      if (isAlone) endDesktopExportStatus({ outcome: "canceled", title: "Export canceled" });
      return "canceled";
    }
    await finishTarget(target);
  } catch (error) {
    await discard();
    console.error("Export failed:", error);
    recordUnfinishedVideoExport(world, scene, config, "failed", error, renderMs());
    const message = tellFailure(error);
    exportEvents.track("export_failed", { format, duration_ms: renderMs(), error: message.slice(0, 200) });
    if (isAlone) {
      const body = `“${label}” | ${message}`;
      endDesktopExportStatus({ outcome: "failed", title: "Export failed", body });
    }
    return "error";
  }
  exportEvents.track("export_completed", { ...film, duration_ms: renderMs() });
  recordVideoExport(world, scene, config, await sizeOf(target), target, renderMs());
  if (isAlone) {
    const title = "Export finished";
    const description = await describeFilm(world, scene, config, target);
    const path = pathOf(target);
    tellSuccess(title, description, path);
    endDesktopExportStatus({ outcome: "success", title, body: `“${label}” | ${description}`, path });
  }
  return "success";
}
