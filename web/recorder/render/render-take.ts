/*
 * Makes a film file on this device from an edited recording. The size, bitrate and codecs are
 * checked first, so that a take which can't be made fails before its file is created. Then each
 * film frame takes one path: a decoded picture is painted onto one of a few canvases used in turn,
 * and a queue passes it to the encoder in order. The sound follows once the last picture is
 * encoded, and only then is the output finalized and read back. A failure after the directory is
 * open drops the half-written file and leaves as a RenderError.
 */
import { openMediaInput } from "@document/sources/container";
import {
  chooseEncoderSetup,
  createTvRangeFrames,
  type EncoderSetup,
  ensureAacEncoder,
} from "@picture/media/encode";
import type { RecordingEdit } from "@templates/families/recording/edit";
import {
  AudioSampleSource,
  canEncodeAudio,
  canEncodeVideo,
  type InputAudioTrack,
  type InputVideoTrack,
  Mp4OutputFormat,
  Output,
  Quality,
  StreamTarget,
  VideoSample,
  VideoSampleSink,
  VideoSampleSource,
  WebMOutputFormat,
} from "mediabunny";
import { removeFile, takeDirectory, takeFiles } from "../takes/directory";
import { createFramePainter } from "./frame-painter";
import { RenderError, type RenderedTake, type TakeCodec } from "./job";
import { renderSound } from "./sound";
import {
  type FrameTimeline,
  fittingBitrate,
  renderFileName,
  takeFrameTimeline,
  takeOutputSize,
  takeRenderBitrate,
} from "./timeline";

const AUDIO_BITS = 160_000;
/**
 * The film is written to disk in pieces of 2 ** 20 = 1,048,576 bytes, not in many small writes.
 */
const PIECE_BYTES = 2 ** 20;
/**
 * Progress is told at most about this often, except for the last picture, which is always told.
 */
const PROGRESS_MS = 100;
/** Of the whole, while the sound is still to come. */
const PICTURE_SHARE = 0.9;
/** While the encoder works on some pictures, the next one is drawn, each on a canvas that nobody reads any more. */
const PICTURES_AHEAD = 3;

interface TakeInput {
  picture: InputVideoTrack;
  /**
   * Null when the sound is off, or when no track was found and the document doesn't claim that
   * there is one.
   */
  sound: InputAudioTrack | null;
  codec: TakeCodec;
}

/** Looks whether this device can make the film, and says what to do where it can't. */
async function preflightTake(
  document: RecordingEdit,
  input: Awaited<ReturnType<typeof openMediaInput>>,
  bitrate: number,
): Promise<TakeInput> {
  const size = takeOutputSize(document);
  const container = document.output.format;
  const video = container === "webm" ? "vp9" : "avc";
  if (
    !(await canEncodeVideo(video, { ...size, quality: new Quality({ bitrate }), latencyMode: "quality" }))
  ) {
    throw new RenderError(
      "unsupported",
      container === "webm"
        ? "VP9 is unavailable at this size. Try a smaller size or choose MP4."
        : "H.264 is unavailable at this size. Try a smaller size or choose WebM.",
    );
  }
  const picture = await input.getPrimaryVideoTrack();
  if (!picture) throw new RenderError("failed", "The recording has no video.");
  if (!(await picture.canDecode())) {
    throw new RenderError("unsupported", "This browser cannot decode the recording. Try Velk for desktop.");
  }
  // A volume of 0 counts as muted: no track is looked for, so a missing or unreadable one can't
  // stop a silent film.
  const isOff = document.audio.muted || document.audio.volume === 0;
  const sound = isOff ? null : await input.getPrimaryAudioTrack();
  // A missing track is an error only where the document says that the source has audio. Otherwise
  // the film is made without sound.
  if (!isOff && document.source.hasAudio && !sound) {
    throw new RenderError(
      "audio",
      "The audio track could not be found. Turn Sound off only if you want a silent video.",
    );
  }
  if (sound && !(await sound.canDecode())) {
    throw new RenderError(
      "audio",
      "This device cannot read the recording’s audio. Try Velk for desktop, or turn Sound off for a silent video.",
    );
  }
  const audio = container === "webm" ? "opus" : "aac";
  if (sound) {
    // Comes before canEncodeAudio, because the library counts encoders that were registered
    // beforehand as available.
    await ensureAacEncoder();
    const shape = {
      numberOfChannels: await sound.getNumberOfChannels(),
      sampleRate: await sound.getSampleRate(),
      quality: new Quality({ bitrate: AUDIO_BITS }),
    };
    if (!(await canEncodeAudio(audio, shape))) {
      throw new RenderError(
        "audio",
        container === "webm"
          ? "Opus audio is unavailable on this device. Choose MP4 to try AAC, or turn Sound off for a silent video."
          : "AAC audio is unavailable on this device. Choose WebM to try Opus, or turn Sound off for a silent video.",
      );
    }
  }
  // Without sound this gives null as the audio codec, and renderTake then adds no audio track.
  return { picture, sound, codec: { container, video, audio: sound && audio } };
}

/** The pictures of a take, one for each frame of the film; before the first one the first is shown. */
async function* picturesOf(track: InputVideoTrack, { count, sourceMsAt }: FrameTimeline) {
  const sink = new VideoSampleSink(track);
  const first = await track.getFirstTimestamp();
  // In seconds, and never before the first picture. If that lies at 0.12 s, frames meant for 0, 33
  // and 100 ms all ask for 0.12, and one for 133 ms asks for 0.133.
  const times = Array.from({ length: count }, (_, frame) => Math.max(first, sourceMsAt(frame) / 1000));
  let last: VideoSample | null = null;
  try {
    for await (const sample of sink.samplesAtTimestamps(times)) {
      // Where no picture is found for a time, the previous one is given again. A picture is closed
      // only when its successor is there, so whoever reads this must be done with one before
      // asking for the next, and must not close it.
      if (sample) {
        last?.close();
        last = sample;
      }
      if (!last) throw new Error("No video frames could be decoded from this recording.");
      yield last;
    }
  } finally {
    // Also runs when the reading loop is left early, by an error or a cancel, so the last picture
    // is released then too.
    last?.close();
  }
}

/**
 * The bitmap belongs to the caller, who has to close it. A file passed along with any other kind
 * of background is ignored.
 */
async function openBackground({ frame }: RecordingEdit, file: Blob | null): Promise<ImageBitmap | null> {
  if (frame.background.kind !== "image") return null;
  const advice = "Choose another background before rendering.";
  if (!file) throw new RenderError("failed", `The background image is unavailable. ${advice}`);
  return createImageBitmap(file).catch(() => {
    throw new RenderError("failed", `The background image could not be read. ${advice}`);
  });
}

/** Gives drawn frames to the encoder. Whoever adds one waits while too many are on their way. */
function createFrameQueue(frames: VideoSampleSource, encoder: EncoderSetup, fps: number) {
  const tvRange = createTvRangeFrames(encoder);
  const ahead: Promise<void>[] = [];
  let last: Promise<void> = Promise.resolve();
  return {
    async add(canvas: OffscreenCanvas, timestamp: number): Promise<void> {
      const before = last;
      // Called at once, without waiting for earlier frames. The time is in whole microseconds
      // here: 1/30 s becomes 33,333.
      const taken = tvRange.take(canvas, Math.round(timestamp * 1e6));
      // Waits for its own picture and for the frame before it, so frames reach the encoder in
      // order even if a later picture is ready sooner. When one fails, all that follow it in the
      // chain fail as well.
      last = Promise.all([taken, before]).then(async ([picture]) => {
        const drawn = new VideoSample(picture, { timestamp, duration: 1 / fps });
        try {
          await frames.add(drawn);
        } finally {
          drawn.close();
        }
      });
      // Whoever waits for a later one hears of it.
      last.catch(() => {});
      ahead.push(last);
      // The fourth frame waits for the first, the fifth for the second: at most three are
      // unfinished when this returns.
      if (ahead.length > PICTURES_AHEAD) await ahead.shift();
    },
    // The last promise settles after all earlier ones, so waiting for it is waiting for the whole
    // queue, failures included.
    whenEmpty: () => last,
    close: () => tvRange.close(),
  };
}

export interface RenderOptions {
  /** Names the file that the film is written to. */
  id: string;
  signal: AbortSignal;
  background: Blob | null;
  /**
   * Can only lower the bitrate of the pictures. Left out or 0, it changes nothing.
   */
  mostBytes?: number | undefined;
  onProgress(fraction: number): void;
}

/** Makes a film of a take as it was edited. It lies among the takes' files afterwards. */
export async function renderTake(
  document: RecordingEdit,
  file: Blob,
  { id, signal, background, mostBytes, onProgress }: RenderOptions,
): Promise<RenderedTake> {
  // Cancelling works by asking between steps: a step that has begun runs on until the next check.
  const checkAbort = () => {
    if (signal.aborted) throw new RenderError("cancelled", "Rendering was canceled.");
  };
  if (typeof VideoEncoder === "undefined" || typeof VideoDecoder === "undefined") {
    throw new RenderError(
      "unsupported",
      "This browser cannot render video. Use Chrome, or Velk for desktop.",
    );
  }
  checkAbort();
  const size = takeOutputSize(document);
  const timeline = takeFrameTimeline(document);
  if (!timeline.count) {
    throw new RenderError("failed", "Nothing left to render: every part of the take is cut.");
  }
  const { fps, count } = timeline;
  const extension = document.output.format;
  const bitrate = Math.min(
    takeRenderBitrate(size.width, size.height, fps),
    mostBytes ? fittingBitrate(mostBytes, timeline.durationMs, AUDIO_BITS) : Number.POSITIVE_INFINITY,
  );
  const input = await openMediaInput(file);
  // Run in this order at the end, whether the film was made or not. What is opened later adds its
  // own closer.
  const closers: (() => void)[] = [() => input.dispose()];
  let output: Output | null = null;
  let staging: FileSystemWritableFileStream | null = null;
  const name = takeFiles.output(id, extension);
  const directory = await takeDirectory("This browser cannot stage a rendered video on this device.");
  try {
    const { picture, sound, codec } = await preflightTake(document, input, bitrate);
    const recorded = { width: await picture.getDisplayWidth(), height: await picture.getDisplayHeight() };
    const ground = await openBackground(document, background);
    closers.push(() => ground?.close());
    const setup = await chooseEncoderSetup(codec.video, size.width, size.height, bitrate, fps);
    checkAbort();

    staging = await (await directory.getFileHandle(name, { create: true })).createWritable();
    output = new Output({
      format: extension === "webm" ? new WebMOutputFormat() : new Mp4OutputFormat({ fastStart: false }),
      target: new StreamTarget(staging, { chunked: true, chunkSize: PIECE_BYTES }),
    });
    // The bitrate mode goes into the quality, the rest of the setup straight to the source.
    const { bitrateMode, ...encoder } = setup;
    const frames = new VideoSampleSource({
      codec: codec.video,
      quality: new Quality({ bitrate, bitrateMode }),
      ...encoder,
    });
    output.addVideoTrack(frames, { frameRate: fps });
    // Both tracks have to be added before the output starts, though the sound is written only
    // after all pictures.
    const heard =
      codec.audio &&
      new AudioSampleSource({ codec: codec.audio, quality: new Quality({ bitrate: AUDIO_BITS }) });
    if (heard) output.addAudioTrack(heard);
    await output.start();

    // Five canvases: up to three are still with the encoder while a fourth is drawn, which leaves
    // one to spare. With fewer than four, a picture could be painted over before it was read.
    const contexts = Array.from({ length: PICTURES_AHEAD + 2 }, () =>
      new OffscreenCanvas(size.width, size.height).getContext("2d", {
        alpha: false,
        willReadFrequently: true,
      }),
    );
    const queue = createFrameQueue(frames, setup, fps);
    closers.push(queue.close);
    const paint = createFramePainter(document, { size, recorded, ground });
    const share = sound ? PICTURE_SHARE : 1;
    let told = 0;
    let frame = 0;
    for await (const sample of picturesOf(picture, timeline)) {
      checkAbort();
      const context = contexts[frame % contexts.length];
      if (!context) throw new RenderError("failed", "Could not create a drawing surface.");
      // The edit is looked up by the time in the recording, while the film counts its own time as
      // frame / fps. The two part where something is cut or its speed changed.
      await paint(context, sample, timeline.sourceMsAt(frame));
      await queue.add(context.canvas, frame / fps);
      frame++;
      // With sound, picture 150 of 300 tells 0.5 * 0.9 = 0.45, and the last one 0.97 * 0.9 =
      // 0.873. The rest is left for the sound and for finalizing.
      if (frame === count || performance.now() - told > PROGRESS_MS) {
        told = performance.now();
        onProgress(Math.min(0.97, frame / count) * share);
      }
    }
    // Up to three frames are still on their way after the loop. Their errors surface here, and the
    // source may be closed only after them.
    await queue.whenEmpty();
    frames.close();

    if (sound && heard) {
      const any = await renderSound(sound, heard, document, timeline.stretches, checkAbort).catch((error) => {
        // A cancel and errors that already carry advice pass unchanged; anything else is told as a
        // problem with the audio.
        if (error instanceof RenderError || signal.aborted) throw error;
        throw new RenderError(
          "audio",
          "The recording’s audio could not be rendered. Try again, or turn Sound off for a silent video.",
        );
      });
      if (!any) {
        throw new RenderError(
          "audio",
          "No audio could be read in the selected clip. Check the trim or turn Sound off for a silent video.",
        );
      }
      onProgress(0.97);
    }
    checkAbort();
    await output.finalize();
    // What goes through a writable file stream appears in the file only when the stream is closed,
    // so the file is read after finalizing.
    const film = await (await directory.getFileHandle(name)).getFile();
    onProgress(1);
    return {
      name: renderFileName(document.source.name, extension),
      size: film.size,
      extension,
      mimeType: `video/${extension}`,
      codec,
      ...size,
      durationMs: timeline.durationMs,
    };
  } catch (error) {
    // Each step swallows its own failure, so that the next ones still run and the first error is
    // the one told.
    await staging?.abort().catch(() => {});
    await output?.cancel().catch(() => {});
    await removeFile(directory, name).catch(() => {});
    if (error instanceof RenderError) throw error;
    // After a cancel, other errors are mostly its consequence, so they are told as a cancel.
    checkAbort();
    if ((error as Error | null)?.name === "QuotaExceededError") {
      throw new RenderError("storage", "There is not enough local disk space to render this recording.");
    }
    throw new RenderError("failed", (error as Error | null)?.message || "Rendering failed.");
  } finally {
    for (const close of closers) close();
  }
}
