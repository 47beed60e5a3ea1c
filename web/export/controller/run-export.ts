import { scanMediaInUse } from "@canvas/edit/media-uses";
import { describeAwaitedFile, MissingFilesError } from "@canvas/offline";
import type { EditorEngine } from "@canvas/run";
import { isFileAwaited } from "@document/sources";
import { ancestorsOf, type EditorWorld, hasComponent } from "@document/world/core";
import { factsOfFormat } from "@export/formats";
import {
  type ExportEncoderFactory,
  type ExportJob,
  type ExportProgressSample,
  type ExportResult,
  exportSceneVideo,
} from "@export/offline";
import { type ExportConfig, fitExportSize, isProResExport } from "@export/settings";
import { sceneLabel } from "@export/status";
import type { FileTarget } from "@export/targets";
import { pause } from "@ground/basics";
import { desktopBridge } from "@ground/desktop";
import { beginLongWork } from "@ground/page";
import { holdFilmPictures } from "@picture/media/decode";
import { createSignal } from "solid-js";

/** The export that runs in this page, for whatever shows it. */
export interface ExportProgressState {
  /** What the scene is called. */
  sceneName: string;
  config: ExportConfig;
  /** Seconds. */
  duration: number;
  /** Whole percent. */
  progress: number;
  width?: number;
  height?: number;
  phase: ExportProgressSample["phase"];
  /** Shows the frame being encoded. */
  preview: CanvasImageSource | null;
  remainingMs?: number;
  framesDone: number;
  /** It ends as soon as the step that runs now is done. */
  isCanceled: boolean;
}

export const [exportProgress, setExportProgress] = createSignal<ExportProgressState | null>(null);

let cancelJob: (() => void) | null = null;
/** Holds from the first moment to the last: an export that is still being set up writes nothing. */
export const cancelRunningExport = (): void => cancelJob?.();

/** The parts of the editor's engine that an export holds still. */
export type ExportEngine = Pick<EditorEngine, "world" | "start" | "stop">;

export async function encoderFor(config: ExportConfig): Promise<ExportEncoderFactory> {
  const { writer } = factsOfFormat(config.format);
  if ("loadEncoder" in writer) return writer.loadEncoder();
  if (isProResExport(config)) {
    const { createProResEncoder, hasProResEncoder } = await import("@export/prores");
    if (await hasProResEncoder()) return createProResEncoder;
    throw new Error(
      desktopBridge()
        ? "ProRes needs ffmpeg. Install it, or choose another Codec under Advanced."
        : "ProRes can’t be exported here. Choose another Codec under Advanced.",
    );
  }
  return exportSceneVideo;
}

/** Whoever brings a file may have gone. */
const MEDIA_PATIENCE_MS = 30_000;

/**
 * Files of a project that was just opened, or that a teammate adds, may still be on their way. Fails when a template or
 * a sound would have to do without: pictures of layers are looked at as they are drawn.
 */
async function waitForMedia(world: EditorWorld, scene: number, signal: AbortSignal): Promise<void> {
  const { Hidden } = world.components;
  const isComing = (id: string) => isFileAwaited(world.assets.get(id));
  const coming = [...world.assets.keys()].filter(isComing);
  if (!coming.length) return;
  const uses = await scanMediaInUse(world).catch(() => null);
  /** Nothing is seen or heard of what is hidden, be it with the group around it. */
  const isInFilm = (layer: number) => {
    const line = [layer, ...ancestorsOf(world, layer)];
    const at = line.indexOf(scene);
    return at >= 0 && !line.slice(0, at).some((eid) => hasComponent(world, eid, Hidden));
  };
  const usesOf = (id: string) => uses?.get(id)?.filter((use) => !use.deleted && isInFilm(use.layer)) ?? [];
  const needed = coming.filter((id) => usesOf(id).length > 0);
  const until = Date.now() + MEDIA_PATIENCE_MS;
  while (needed.some(isComing) && Date.now() < until && !signal.aborted) {
    await pause(200);
  }
  const missed = needed.find(
    (id) => isComing(id) && usesOf(id).some(({ kind }) => kind === "template" || kind === "audio"),
  );
  if (missed && !signal.aborted)
    throw new MissingFilesError(describeAwaitedFile(world.assets.get(missed)!.name || "A file"));
}

interface ExportRequest {
  scene: number;
  target?: FileTarget | null;
  config: ExportConfig;
  /** Ends the export, whenever it comes. */
  signal?: AbortSignal;
}

/** Exports one scene; the live editor rests meanwhile. Fails when the export can't be set up. */
export async function runExport(
  engine: ExportEngine,
  { scene, target, config, signal: outer }: ExportRequest,
): Promise<ExportResult> {
  if (outer?.aborted) return { type: "canceled" };
  const { world } = engine;
  const { Computed } = world.components;
  const lines = config.video?.resolution ?? 1080;
  const wasAudible = world.audio.state === "running";
  let job: ExportJob | null = null;
  const canceling = new AbortController();
  const { signal } = canceling;
  const cancel = () => {
    canceling.abort();
    job?.cancel();
    setExportProgress((state) => state && { ...state, isCanceled: true });
  };
  cancelJob = cancel;
  outer?.addEventListener("abort", cancel);
  setExportProgress({
    sceneName: sceneLabel(world, scene),
    config,
    duration: (Computed.duration[scene] ?? 0) / world.frameRate,
    progress: 0,
    ...fitExportSize(Computed.width[scene] ?? 0, Computed.height[scene] ?? 0, lines),
    phase: "encoding",
    preview: null,
    framesDone: 0,
    isCanceled: false,
  });
  const letSleep = beginLongWork("film");
  // Nobody sees the timeline's pictures now, and decoding them would take as long as the film.
  const letPicturesCome = holdFilmPictures();
  try {
    await waitForMedia(world, scene, signal);
    engine.stop();
    // What plays would go on sounding without its picture.
    if (wasAudible) void world.audio.suspend();
    const createJob = await encoderFor(config);
    job = await createJob(world, { ...config, scene, target, onProgress: publish, signal });
    if (signal.aborted) job.cancel();
    return await job.render();
  } catch (error) {
    if (signal.aborted) return { type: "canceled" };
    throw error;
  } finally {
    cancelJob = null;
    outer?.removeEventListener("abort", cancel);
    setExportProgress(null);
    letSleep();
    letPicturesCome();
    if (wasAudible) void world.audio.resume().catch(() => {});
    engine.start();
  }
}

const publish = ({ progress, total, phase, remaining, preview }: ExportProgressSample): void => {
  setExportProgress(
    (state) =>
      state && {
        ...state,
        progress: Math.round((progress / total) * 100),
        phase: phase ?? "encoding",
        remainingMs: remaining.milliseconds,
        framesDone: progress,
        preview: preview ?? state.preview,
      },
  );
};
