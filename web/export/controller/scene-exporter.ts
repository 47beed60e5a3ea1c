import type { ExportConfig } from "@export/settings";
import { EXPORT_TOAST_MS, endDesktopExportStatus, sceneFileLabel } from "@export/status";
import { sanitizeFileStem } from "@export/targets";
import { beginLongWork } from "@ground/page";
import { toast } from "@ui/kit";
import { type Accessor, createSignal } from "solid-js";
import { exportConfigFor } from "./config";
import { type FilmDestination, type FilmFolder, pickFilmDestination, pickFilmFolder } from "./destinations";
import { type BatchPlace, exportToTarget, pathOf, tellFailure, tellSuccess } from "./export-to-target";
import { cancelRunningExport, type ExportEngine, exportProgress } from "./run-export";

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

/** Tells of several exports together. */
function summarize(
  count: Record<"total" | "success" | "error" | "skipped", number>,
  isStopped: boolean,
  folderName: string,
  path?: string,
): void {
  const { total, success, error, skipped } = count;
  const title = success === total ? "Export finished" : `${success} of ${total} exported`;
  const notes = [error && `${error} failed`, skipped && `${skipped} skipped`, isStopped && "stopped"];
  const files = `${success} ${success === 1 ? "file" : "files"}${folderName && ` in ${folderName}`}`;
  const body = [files, notes.filter(Boolean).join(", ")].filter(Boolean).join(" | ");
  if (success) tellSuccess(title, body, path);
  else toast.info(title, { description: body, duration: EXPORT_TOAST_MS });
  const outcome = success ? "success" : isStopped ? "canceled" : "failed";
  endDesktopExportStatus({ outcome, title, body, path });
}

/** Exports the scenes of the open project. One export runs at a time; requests that come meanwhile are dropped. */
export function createSceneExporter(engine: ExportEngine): SceneExporter {
  const { world } = engine;
  const [batch, setBatch] = createSignal<BatchPlace | null>(null);
  const exporting = () => exportProgress() !== null || batch() !== null;
  /** From the first question to the last word. */
  let isTaken = false;
  /** Ends all that was asked for last. */
  let stopping = new AbortController();

  async function alone(work: () => Promise<void>): Promise<void> {
    if (isTaken || exporting()) return;
    isTaken = true;
    stopping = new AbortController();
    try {
      await work();
    } finally {
      isTaken = false;
    }
  }

  async function exportOne(scene: number, config: ExportConfig): Promise<void> {
    const stem = sanitizeFileStem(sceneFileLabel(world, scene));
    const destination = await pickFilmDestination(stem, config);
    if (destination) await exportToTarget(engine, destination, scene, config, null, stopping.signal);
  }

  async function exportBatch(scenes: readonly number[], folder: FilmFolder): Promise<void> {
    const total = scenes.length;
    const count = { total, success: 0, error: 0, skipped: 0 };
    const { signal } = stopping;
    let lastPath: string | undefined;
    setBatch({ index: 0, total });
    const endFilms = beginLongWork("film");
    try {
      for (const [at, scene] of scenes.entries()) {
        if (signal.aborted) break;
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
        const outcome = await exportToTarget(engine, destination, scene, config, batch(), signal);
        if (outcome === "canceled") {
          stopping.abort();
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
      endFilms();
    }
    summarize(count, signal.aborted, folder.name, lastPath);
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
      stopping.abort();
      cancelRunningExport();
    },
  };
}
