import { formatDimensions } from "@engine/basics";
import { recordUnfinishedVideoExport, recordVideoExport } from "@export/history";
import { configForDevice, type ExportConfig, exportFormatLabel, fitExportSize } from "@export/settings";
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
import { exportEvents } from "@export/status/events";
import { type FileTarget, finishTarget, NativeFileTarget, sanitizeFileStem } from "@export/targets";
import { toast } from "@ui/kit";
import { type Accessor, createSignal } from "solid-js";
import { exportConfigFor } from "./config";
import { type FilmDestination, type FilmFolder, pickFilmDestination, pickFilmFolder } from "./destinations";
import { cancelRunningExport, type ExportEngine, exportProgress, runExport } from "./run-export";

/** The place of the running export among several; `index` counts from 1. */
export interface BatchPlace {
  index: number;
  total: number;
}

export interface SceneExporter {
  /** Asks where to save a scene, then exports it. */
  exportScene(scene: number | null, config: ExportConfig): Promise<void>;
  /** Exports scenes one after another into one folder, each by its own settings. */
  exportScenes(scenes: readonly number[]): Promise<void>;
  /** Ends what runs, and the batch that it belongs to. */
  cancel(): void;
  exporting: Accessor<boolean>;
  batch: Accessor<BatchPlace | null>;
}

type Outcome = "success" | "error" | "canceled";

const pathOf = (target: FileTarget) => (target instanceof NativeFileTarget ? target.path : undefined);

function tellFailure(error: unknown): string {
  const message = exportErrorMessage(error);
  toast.error("Couldn’t export", { description: message });
  return message;
}

function tellSuccess(title: string, body: string, path?: string): void {
  toast.success(title, { description: body, duration: EXPORT_TOAST_MS, action: revealAction(path) });
}

async function sizeOf(target: FileTarget & { getFile?(): Promise<File> }): Promise<number | undefined> {
  if (target instanceof NativeFileTarget) return target.size;
  return (await target.getFile?.().catch(() => undefined))?.size;
}

/** Exports the scenes of the open project. One export runs at a time; requests that come meanwhile are dropped. */
export function createSceneExporter(engine: ExportEngine): SceneExporter {
  const { world } = engine;
  const [batch, setBatch] = createSignal<BatchPlace | null>(null);
  const exporting = () => exportProgress() !== null || batch() !== null;
  /** From the first question to the last word. */
  let isTaken = false;
  let isStopped = false;

  async function alone(work: () => Promise<void>): Promise<void> {
    if (isTaken || exporting()) return;
    isTaken = true;
    try {
      await work();
    } finally {
      isTaken = false;
    }
  }

  async function describeFilm(scene: number, config: ExportConfig, target: FileTarget): Promise<string> {
    const { width, height } = world.components.Computed;
    const lines = config.video?.resolution ?? 1080;
    const size = config.format !== "ogg" && fitExportSize(width[scene] ?? 0, height[scene] ?? 0, lines);
    const bytes = await sizeOf(target);
    return `${size ? `${formatDimensions(size.width, size.height)} ` : ""}${exportFormatLabel(config)}${bytes ? `, ${formatFileSize(bytes)}` : ""}`;
  }

  async function exportToTarget(
    { target, discard }: FilmDestination,
    scene: number,
    chosen: ExportConfig,
  ): Promise<Outcome> {
    const sides = world.components.Computed;
    // What fails here fails again in the export, which tells it and takes the file away.
    const config = await configForDevice(chosen, sides.width[scene] ?? 0, sides.height[scene] ?? 0).catch(
      () => chosen,
    );
    const label = sceneLabel(world, scene, sceneNumberOf(world, scene));
    const isAlone = batch() === null;
    beginDesktopExportStatus(label, batch(), pathOf(target));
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
      const result = await runExport(engine, { scene, target, config });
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
      const description = await describeFilm(scene, config, target);
      const path = pathOf(target);
      tellSuccess(title, description, path);
      endDesktopExportStatus({ outcome: "success", title, body: `“${label}” | ${description}`, path });
    }
    return "success";
  }

  async function exportOne(scene: number, config: ExportConfig): Promise<void> {
    const stem = sanitizeFileStem(sceneFileLabel(world, scene));
    const destination = await pickFilmDestination(stem, config);
    if (destination) await exportToTarget(destination, scene, config);
  }

  async function exportBatch(scenes: readonly number[], folder: FilmFolder): Promise<void> {
    const total = scenes.length;
    const count = { success: 0, error: 0, skipped: 0 };
    let lastPath: string | undefined;
    isStopped = false;
    setBatch({ index: 0, total });
    try {
      for (const [at, scene] of scenes.entries()) {
        if (isStopped) break;
        setBatch({ index: at + 1, total });
        const config = exportConfigFor(world, scene);
        let destination: FilmDestination | null;
        try {
          destination = await folder.place(sanitizeFileStem(sceneFileLabel(world, scene, at + 1)), config);
        } catch (error) {
          tellFailure(error);
          count.error++;
          continue;
        }
        if (!destination) {
          count.skipped++;
          continue;
        }
        const outcome = await exportToTarget(destination, scene, config);
        if (outcome === "canceled") {
          isStopped = true;
          break;
        }
        count[outcome]++;
        if (outcome === "success") lastPath = pathOf(destination.target) ?? lastPath;
      }
    } catch (error) {
      console.error("Batch export failed:", error);
      count.error++;
    } finally {
      setBatch(null);
    }
    summarize(total, count, folder.name, lastPath);
  }

  function summarize(
    total: number,
    { success, error, skipped }: { success: number; error: number; skipped: number },
    folderName: string,
    path?: string,
  ): void {
    const title = success === total ? "Export finished" : `${success} of ${total} exported`;
    const notes = [error && `${error} failed`, skipped && `${skipped} skipped`, isStopped && "stopped"];
    const files = `${success} ${success === 1 ? "file" : "files"}${folderName && ` in ${folderName}`}`;
    const body = [files, notes.filter(Boolean).join(", ")].filter(Boolean).join(" | ");
    if (success) tellSuccess(title, body, path);
    else toast.info(title, { description: body, duration: EXPORT_TOAST_MS });
    const outcome = success ? "success" : isStopped ? "canceled" : "failed";
    endDesktopExportStatus({ outcome, title, body, path });
  }

  return {
    exporting,
    batch,
    exportScene: (scene, config) =>
      alone(async () => {
        if (scene !== null) await exportOne(scene, config);
      }),
    exportScenes: (scenes) =>
      alone(async () => {
        if (scenes.length === 1) return exportOne(scenes[0]!, exportConfigFor(world, scenes[0]!));
        const folder = scenes.length ? await pickFilmFolder() : null;
        if (folder) await exportBatch(scenes, folder);
      }),
    cancel() {
      isStopped = true;
      cancelRunningExport();
    },
  };
}
