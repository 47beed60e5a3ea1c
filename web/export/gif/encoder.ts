/*
 * Renders a scene twice through the same scene export, each time with a frame sink that receives
 * the pictures. The first pass counts the colours of sampled frames, from which one palette for
 * the whole film is built. The second turns each frame into palette indices and sends the writer's
 * bytes to the output. Both passes share the film taken when the job was created, the cancel flag
 * and the last finite time estimate.
 */
import type { EditorWorld } from "@document/world/core";
import { GIF_MAX_FPS } from "@export/formats";
import {
  asError,
  type ExportJob,
  type ExportProgressSample,
  type ExportResult,
  exportSceneVideo,
  type FrameSink,
  type SceneExportOptions,
  takeSceneFilm,
} from "@export/offline";
import { createGifMapper, type GifMapper } from "./mapper";
import { type GifOutput, openGifOutput } from "./output";
import { addToHistogram, buildGifPalette, createColorHistogram, sampleStride } from "./palette";
import { createGifWriter, type GifWriter } from "./writer";

const SAMPLED_FRAMES = 60;
const SAMPLES_PER_FRAME = 1_600_000;
/** Encoding a frame takes so much longer than looking at its colours. */
const ENCODE_FACTOR = 1.3;

type FilmInfo = Parameters<FrameSink["start"]>[0];

/**
 * A missing, infinite, zero or negative rate, or one that is not a number, becomes 30; a rate of
 * 60 becomes 50.
 */
const clampGifFps = (fps: number | undefined): number =>
  fps !== undefined && Number.isFinite(fps) && fps > 0 ? Math.min(GIF_MAX_FPS, fps) : 30;

const pixelsOf = (context: OffscreenCanvasRenderingContext2D, { width, height }: FilmInfo) =>
  context.getImageData(0, 0, width, height).data;

/**
 * Exports a scene as a GIF that loops. The scene is rendered twice: first for the colours of the whole film, then
 * for its frames.
 */
export async function createGifEncoder(world: EditorWorld, options: SceneExportOptions): Promise<ExportJob> {
  // The film is taken here, before render is called, so that later edits reach neither pass and
  // the palette fits the frames it is used for. The target is null because the sinks take the
  // frames; the output opens the real one.
  const film: SceneExportOptions = {
    ...options,
    format: "gif",
    target: null,
    video: { ...options.video, enabled: true, fps: clampGifFps(options.video?.fps ?? world.frameRate) },
    audio: { enabled: false },
    film: takeSceneFilm(world, options.scene),
  };
  let canceled = false;
  let running: ExportJob | null = null;

  /** Each pass has to look at some frames before it knows; the last estimate stands until then. */
  let remaining: ExportProgressSample["remaining"] | undefined;
  const tell = (sample: ExportProgressSample) => {
    if (!remaining || Number.isFinite(sample.remaining.milliseconds)) remaining = sample.remaining;
    options.onProgress?.({ ...sample, remaining });
  };

  // Cancelling can happen while the export is still being set up, when there is no new job to pass
  // it on to, so the flag is looked at before and after that wait.
  async function pass(sink: FrameSink, onProgress: SceneExportOptions["onProgress"]): Promise<ExportResult> {
    if (canceled) return { type: "canceled" };
    running = await exportSceneVideo(world, { ...film, velkFrameSink: sink, onProgress });
    if (canceled) running.cancel();
    return running.render();
  }

  async function render(): Promise<ExportResult> {
    let output: GifOutput | null = null;
    try {
      const histogram = createColorHistogram();
      let info: FilmInfo = { width: 0, height: 0, frameRate: 0, totalFrames: 0, alpha: false };
      let every = 1;
      let began = 0;
      const sampled = await pass(
        {
          start(film) {
            info = film;
            began = performance.now();
            // For 150 frames this gives 3, so frames 0, 3, 6 and so on are sampled, 50 in all.
            every = Math.max(1, Math.ceil(film.totalFrames / SAMPLED_FRAMES));
          },
          add(context, index) {
            if (index % every) return;
            const stride = sampleStride(info.width, info.height, SAMPLES_PER_FRAME);
            addToHistogram(histogram, pixelsOf(context, info), stride, info.alpha);
          },
          finish() {},
          cancel() {},
        },
        (sample) => {
          // The second pass has not run yet, so its time is guessed from this one: at 10 ms a
          // frame, 100 frames add 1300 ms.
          const perFrame = (performance.now() - began) / Math.max(1, sample.progress);
          const ahead = perFrame * sample.total * ENCODE_FACTOR;
          const remaining = { milliseconds: Math.round(sample.remaining.milliseconds + ahead) };
          tell({ ...sample, total: 2 * sample.total, phase: "encoding", remaining });
        },
      );
      if (canceled) return { type: "canceled" };
      if (sampled.type !== "success") return sampled;

      const palette = buildGifPalette(histogram);
      // Opened only after sampling has succeeded, so a first pass that fails or is canceled leaves
      // the target untouched.
      output = await openGifOutput(options.target);
      const result = await pass(encodingSink(palette, output), (sample: ExportProgressSample) => {
        // With 100 frames the first pass reports 0 to 100 of 200, and this one goes on from 100 to
        // 200.
        const total = info.totalFrames || sample.total;
        tell({ ...sample, total: 2 * total, progress: total + sample.progress });
      });
      if (result.type !== "success") await output.abort();
      return result;
    } catch (error) {
      await output?.abort();
      // An error thrown after cancelling counts as the cancelling itself.
      return canceled ? { type: "canceled" } : { type: "error", error: asError(error) };
    }
  }

  return {
    render,
    cancel() {
      canceled = true;
      running?.cancel();
    },
  };
}

function encodingSink(palette: Uint8Array, output: GifOutput): FrameSink {
  let info: FilmInfo;
  let mapper: GifMapper;
  let writer: GifWriter;
  let indices: Uint8Array;
  return {
    async start(film) {
      info = film;
      const { width, height, frameRate: fps, alpha } = film;
      mapper = createGifMapper(palette, { alpha });
      writer = createGifWriter({ width, height, fps, palette, alpha });
      // One buffer serves all frames, so its indices last only until the next frame is added.
      indices = new Uint8Array(width * height);
      await output.write(writer.header());
    },
    async add(context) {
      mapper.map(pixelsOf(context, info), info.width, info.height, indices);
      const bytes = writer.frame(indices);
      if (bytes) await output.write(bytes);
    },
    async finish() {
      await output.write(writer.finish());
      const { frames, written } = writer.stats;
      console.log(
        `[velk] gif: ${frames} frames, ${written} written (repeats held), ${mapper.colours} colours, dither ${mapper.dither.toFixed(1)}`,
      );
      return output.close();
    },
    cancel: () => output.abort(),
  };
}
