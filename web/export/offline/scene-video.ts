import {
  fillEdges,
  hasGraphicsCard,
  OfflineScene,
  OfflineSound,
  paintGround,
  type SoundBlock,
} from "@canvas/offline";
import type { EditorWorld } from "@document/world/core";
import { type ExportVideoCodec, factsOfFormat } from "@export/formats";
import { exportScale, fitExportSize, keepsTransparency, scaledExportBitrate } from "@export/settings";
import { createOutputFormat, ExportFileWriter } from "@export/targets/writer";
import { pause, unlessAborted } from "@ground/basics";
import { createLayerCanvas, drawUnlessPressed } from "@ground/page";
import {
  addSoundPiece,
  chooseEncoderSetup,
  createTvRangeFrames,
  type EncoderSetup,
  ensureAacEncoder,
  isOwnEncoder,
  type TvRangeFrames,
} from "@picture/media/encode";
import {
  AudioSampleSource,
  Output,
  type OutputFormat,
  Quality,
  VideoSample,
  VideoSampleSource,
} from "mediabunny";
import { version } from "../../../package.json";
import { cleanUpMemory } from "./clean-up";
import { assertEncoderSupports } from "./encoder";
import { takeSceneFilm } from "./film";
import { asError, type ExportJob, type ExportResult, type SceneExportOptions, type SceneFilm } from "./job";
import { createPageTurns } from "./page-turn";
import { createExportProgressTracker, createThrottledCallback } from "./progress";
import { convertFrameCount, type SceneGround } from "./range";

const PROGRESS_INTERVAL_MS = 1000 / 3;
/** Frames that wait for the encoder while the next is drawn. */
const FRAMES_AHEAD = 3;
/** One being drawn, and those whose pixels are still being read. */
const CANVASES = FRAMES_AHEAD + 2;
const CLEAN_UP_FRAMES = 150;
const CHECK_MS = 1000;
/** After so many checks an encoder that was given a single frame won't answer any more. */
const MOST_CHECKS = 30;
const LONGEST_CANCEL_MS = 300;

/**
 * Waits for the encoder, though not for ever: after a reset of the graphics card some never answer. Checks are counted, as a
 * computer may sleep meanwhile.
 */
async function unlessStuck(work: Promise<void>): Promise<void> {
  let timer: ReturnType<typeof setInterval> | undefined;
  const stuck = new Promise<void>((_, reject) => {
    let checks = 0;
    timer = setInterval(() => {
      if (++checks >= MOST_CHECKS)
        reject(new Error("The film’s encoder doesn’t answer any more. Export again."));
    }, CHECK_MS);
  });
  try {
    await Promise.race([work, stuck]);
  } finally {
    clearInterval(timer);
  }
}

/** What an export asks for, with everything filled in. */
interface Film {
  format: NonNullable<SceneExportOptions["format"]>;
  hasVideo: boolean;
  hasAudio: boolean;
  width: number;
  height: number;
  /** Pixels per unit of the scene. */
  scale: number;
  fps: number;
  frames: number;
  /** Seconds. */
  start: number;
  duration: number;
  codec: ExportVideoCodec;
  bitrate: number;
  /** What the scene leaves free stays clear. */
  isClear: boolean;
  /** Half-clear pixels would lose their ground, and with it their look. */
  needsGround: boolean;
}

function planFilm(world: EditorWorld, options: SceneExportOptions, scene: SceneFilm): Film {
  const { format = "mp4", video = {}, audio = {}, velkFrameSink } = options;
  const { range, ground } = scene;
  if (range.frames <= 0) throw new Error("This scene has no length, so there is nothing to export.");
  const lines = video.resolution ?? 1080;
  const isSound = !factsOfFormat(format).hasPicture;
  const size = fitExportSize(scene.width, scene.height, lines);
  if (!size && !isSound) throw new Error("This scene has no size, so there is nothing to export.");
  const { width, height } = size ?? { width: 2, height: 2 };
  const fps = video.fps || world.frameRate;
  const isClear = keepsClearness(options, ground);
  return {
    format,
    hasVideo: !isSound && (video.enabled ?? true),
    hasAudio: (!velkFrameSink || Boolean(velkFrameSink.addSound)) && (isSound || (audio.enabled ?? true)),
    width,
    height,
    scale: size ? exportScale(scene.height, lines) : 1,
    fps,
    frames: convertFrameCount(range.frames, world.frameRate, fps),
    start: range.start / world.frameRate,
    duration: range.frames / world.frameRate,
    codec: !video.codec || video.codec === "prores" ? "avc" : video.codec,
    bitrate: scaledExportBitrate(video.bitrate ?? 10_000_000, width, height, fps, video.exactBitrate),
    isClear,
    needsGround: ground !== "opaque" && !isClear,
  };
}

function keepsClearness({ format, video, velkFrameSink }: SceneExportOptions, ground: SceneGround): boolean {
  // A ground that fades would come all at once.
  if (factsOfFormat(format).clearness(video?.codec) === "whole") return ground === "clear";
  return ground !== "opaque" && (Boolean(velkFrameSink) || keepsTransparency(format, video?.codec));
}

/**
 * A frame with clear parts. Films keep colours and clearness apart, while a canvas hands out colours that are already
 * darkened by theirs: players would darken them once more.
 */
function clearSample(
  context: OffscreenCanvasRenderingContext2D,
  timestamp: number,
  duration: number,
): VideoSample {
  const { width, height } = context.canvas;
  const { data } = context.getImageData(0, 0, width, height);
  return new VideoSample(data, {
    format: "RGBA",
    codedWidth: width,
    codedHeight: height,
    timestamp,
    duration,
  });
}

/** The file on its way, and the encoders that feed it. */
class FilmOutput {
  encodedFrames = 0;
  lastVideoPacketAt = 0;
  lastAudioPacketAt = 0;
  onVideoPacket: () => void = () => {};
  readonly picture: VideoSampleSource | null = null;
  readonly sound: AudioSampleSource | null = null;
  private readonly output: Output;
  private readonly tvRange: TvRangeFrames | null = null;
  /** Settles once the encoder has every frame so far. */
  private added: Promise<void> = Promise.resolve();
  private readonly ahead: Promise<void>[] = [];

  constructor(
    private readonly writer: ExportFileWriter,
    format: OutputFormat,
    private readonly film: Film,
    private readonly scene: OfflineScene,
    encoder: EncoderSetup,
    audio: NonNullable<SceneExportOptions["audio"]>,
  ) {
    this.output = new Output({ format, target: writer.target });
    this.output.setMetadataTags({ comment: `Made with Velk v${version}` });
    if (film.hasAudio) {
      const { audioCodecs } = factsOfFormat(film.format);
      const codec = audioCodecs?.length === 1 ? audioCodecs[0] : (audio.codec ?? "aac");
      this.sound = new AudioSampleSource({
        codec,
        quality: new Quality({ bitrate: audio.bitrate ?? 128_000 }),
        onEncodedPacket: () => {
          this.lastAudioPacketAt = performance.now();
        },
      });
      this.output.addAudioTrack(this.sound);
    }
    if (film.hasVideo) {
      const { bitrateMode, ...setup } = encoder;
      this.picture = new VideoSampleSource({
        codec: film.codec,
        quality: new Quality({ bitrate: film.bitrate, bitrateMode }),
        ...setup,
        alpha: film.isClear ? "keep" : "discard",
        onEncodedPacket: () => {
          this.encodedFrames++;
          this.lastVideoPacketAt = performance.now();
          this.onVideoPacket();
        },
        onEncoderConfig: ({ codec, width, height, latencyMode, hardwareAcceleration }) =>
          console.log(
            `[velk] export video encoder config: ${codec} ${width}x${height} ${latencyMode ?? "quality"} ${hardwareAcceleration ?? "no-preference"}`,
          ),
      });
      this.output.addVideoTrack(this.picture, { frameRate: film.fps });
      // A graphics card would first have to hand over its pictures, which costs more than it is worth, unless the encoder
      // needs them from there anyway.
      const isInMemory = !hasGraphicsCard() || isOwnEncoder(encoder);
      if (!film.isClear && isInMemory) this.tvRange = createTvRangeFrames(encoder);
    }
  }

  start(): Promise<void> {
    return this.output.start();
  }

  /** Takes what the canvas shows. Resolves when the next frame can be drawn. */
  async addPicture(timestamp: number, duration: number): Promise<void> {
    const before = this.added;
    const taken = this.sample({ timestamp, duration });
    this.added = Promise.all([taken, before]).then(async ([sample]) => {
      try {
        await this.picture!.add(sample);
      } finally {
        sample.close();
      }
    });
    this.added.catch(() => {}); // Who adds the next frame, or finishes, hears of it.
    this.ahead.push(this.added);
    if (this.ahead.length > FRAMES_AHEAD) await unlessStuck(this.ahead.shift()!);
  }

  private async sample(time: { timestamp: number; duration: number }): Promise<VideoSample> {
    const { canvas, context } = this.scene;
    if (this.film.isClear) return clearSample(context, time.timestamp, time.duration);
    if (!this.tvRange) return new VideoSample(canvas, time);
    return new VideoSample(await this.tvRange.take(canvas, Math.round(time.timestamp * 1e6)), time);
  }

  addSound(block: SoundBlock, { sampleRate, channels }: OfflineSound): Promise<void> {
    return addSoundPiece(this.sound!, block, sampleRate, channels);
  }

  /** Until the file takes its place, the signal still ends it. */
  async finish(signal: AbortSignal): Promise<Blob | null> {
    await unlessAborted(unlessStuck(this.added), signal);
    this.tvRange?.close();
    await unlessAborted(this.output.finalize(), signal);
    return this.writer.close(this.film.format);
  }

  /** The target first: the library would complete the file on its way out. */
  async cancel(): Promise<void> {
    this.tvRange?.close();
    await this.writer.abort();
    // It waits for an encoder that may not answer.
    await Promise.race([this.output.cancel().catch(() => {}), pause(LONGEST_CANCEL_MS)]);
  }
}

/** Sets up the export of a scene as a film or a sound file, or as frames for a sink. */
export async function exportSceneVideo(
  world: EditorWorld,
  options: SceneExportOptions,
): Promise<ExportJob<unknown>> {
  const taken = options.film ?? takeSceneFilm(world, options.scene);
  const film = planFilm(world, options, taken);
  const { velkFrameSink: sink, audio = {} } = options;
  const { width, height, fps, codec, bitrate, hasVideo, hasAudio } = film;
  const ending = new AbortController();
  const signal = options.signal ? AbortSignal.any([options.signal, ending.signal]) : ending.signal;
  if (hasVideo && !sink) await unlessAborted(assertEncoderSupports(codec, width, height, bitrate), signal);
  if (hasAudio && !sink) await unlessAborted(ensureAacEncoder(), signal);

  const sound = hasAudio
    ? new OfflineSound(film.duration, audio.sampleRate ?? 48_000, audio.numberOfChannels ?? 2)
    : null;
  const canvas = createLayerCanvas(width, height);
  const opening = OfflineScene.open(world, {
    entity: taken.copy,
    mode: hasVideo ? "offline-video" : "offline-audio",
    frameRate: fps,
    audio: sound?.context ?? new OfflineAudioContext(1, 1, 48_000),
    canvas,
    silent: !hasAudio,
    readable: Boolean(sink) || film.isClear || !hasGraphicsCard(),
  });
  const scene = await unlessAborted(opening, signal).catch((error) => {
    void opening.then((late) => late.dispose()).catch(() => {});
    throw error;
  });
  const progress = createExportProgressTracker(film.frames, () => scene.canvas);
  const letPageTurn = createPageTurns();
  let writer: ExportFileWriter | null = null;
  let output: FilmOutput | null = null;
  let encoder: EncoderSetup = {
    latencyMode: "quality",
    hardwareAcceleration: "no-preference",
    bitrateMode: "variable",
  };
  try {
    scene.frame(0, 0, film.scale);
    scene.startSoundAt(film.start);
    // A first look: it opens the media, whose sound could only begin a frame late otherwise, and the person sees
    // the film while an encoder is being looked for.
    await unlessAborted(scene.step(film.start), signal);
    if (hasVideo) drawUnlessPressed(() => scene.draw(false));
    options.onProgress?.(progress.sample(0));
    await letPageTurn();
    signal.throwIfAborted();
    if (!sink) {
      if (hasVideo) {
        encoder = await unlessAborted(chooseEncoderSetup(codec, width, height, bitrate, fps), signal);
        console.log(
          `[velk] export video encoder: ${codec} · ${encoder.latencyMode} · ${encoder.hardwareAcceleration} · ${encoder.bitrateMode} bitrate · ${(bitrate / 1e6).toFixed(1)} Mbps · ${width}×${height}@${fps}`,
        );
      }
      writer = await ExportFileWriter.open(options.target);
      const format = await createOutputFormat(writer, film.format);
      output = new FilmOutput(writer, format, film, scene, encoder, audio);
    }
  } catch (error) {
    await writer?.abort();
    scene.dispose();
    throw error;
  }

  return {
    cancel: () => ending.abort(),
    async render() {
      try {
        return await renderFilm({ film, scene, sound, output, encoder, progress, options, signal });
      } finally {
        scene.dispose();
      }
    },
  };
}

interface FilmRun {
  film: Film;
  scene: OfflineScene;
  sound: OfflineSound | null;
  output: FilmOutput | null;
  encoder: EncoderSetup;
  progress: ReturnType<typeof createExportProgressTracker>;
  options: SceneExportOptions;
  signal: AbortSignal;
}

async function renderFilm(run: FilmRun): Promise<ExportResult> {
  const { film, scene, sound, output, encoder, progress, options, signal } = run;
  const { velkFrameSink: sink, onProgress } = options;
  const { frames, fps, width, height, hasVideo } = film;
  const release = async () => {
    if (output) await output.cancel();
    else await sink?.cancel();
  };
  const wait = <Result>(work: Promise<Result>) => unlessAborted(work, signal);
  try {
    if (sink) await sink.start({ width, height, frameRate: fps, totalFrames: frames, alpha: film.isClear });
    else await output!.start();
    const began = performance.now();
    const report = createThrottledCallback(onProgress, PROGRESS_INTERVAL_MS);
    const addSound = async (until: number) => {
      if (!sound) return;
      for (const block of sound.blocksUntil(until)) {
        await wait(Promise.resolve(sink ? sink.addSound!(block) : output!.addSound(block, sound)));
      }
    };

    const letPageTurn = createPageTurns();
    for (let frame = 0; frame < frames; frame++) {
      await letPageTurn();
      if (frame % CLEAN_UP_FRAMES === 0) cleanUpMemory();
      signal.throwIfAborted();
      await wait(scene.step(film.start + frame / fps));
      if (hasVideo) {
        if (output && !hasGraphicsCard()) scene.turnCanvas(CANVASES);
        // What was pressed may be the button that ends the export.
        while (!drawUnlessPressed(() => scene.draw()) || (await wait(scene.sharpen()))) {
          await letPageTurn();
          signal.throwIfAborted();
        }
        fillEdges(scene);
        if (film.needsGround) paintGround(scene, "#000");
      }
      if (hasVideo && sink) await wait(Promise.resolve(sink.add(scene.context, frame)));
      else if (hasVideo) await wait(output!.addPicture(frame / fps, 1 / fps));
      // What begins before the next frame is only known with that.
      await addSound(frame / fps);
      const encoded = output?.picture ? output.encodedFrames : frame + 1;
      report(progress.sample(Math.min(frame + 1, Math.max(1, encoded)), frame + 1));
    }

    const tell = () => {
      const encoded = output?.picture ? output.encodedFrames : frames;
      onProgress?.(encoded < frames ? progress.sample(encoded, frames) : progress.finalizing());
    };
    tell();
    if (output) output.onVideoPacket = tell;
    const rendered = performance.now();
    const rate = (count: number) => (count * 1000) / (performance.now() - began);
    console.log(`Encoded frames at ${rate(frames).toFixed(2)}FPS`);
    // Its sound goes on until the scene ends, by less than a frame.
    if (sound) for (const end of [frames / fps, film.duration]) await wait(scene.step(film.start + end));
    await addSound(Infinity);
    signal.throwIfAborted();
    console.log("Finalizing file");
    const finalizing = performance.now();
    const data = sink ? await sink.finish() : await output!.finish(signal);
    onProgress?.(progress.finalizing());
    if (output) {
      const after = (time: number) => Math.round(Math.max(0, time - finalizing));
      console.log(
        `[velk] export tail: audio render ${Math.round(finalizing - rendered)}ms · finalize ${after(performance.now())}ms (last video packet +${after(output.lastVideoPacketAt)}ms, last audio packet +${after(output.lastAudioPacketAt)}ms, then mux + file close) · ${output.encodedFrames} frames, ${rate(output.encodedFrames).toFixed(1)} fps end to end · encoder ${encoder.latencyMode}/${encoder.hardwareAcceleration}/${encoder.bitrateMode}`,
      );
    }
    console.log("Export complete");
    return { type: "success", data };
  } catch (error) {
    await release().catch(() => {});
    return signal.aborted ? { type: "canceled" } : { type: "error", error: asError(error) };
  }
}
