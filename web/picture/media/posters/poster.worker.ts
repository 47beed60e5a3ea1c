/*
 * Does the slow reading and decoding away from the page. Each message carries an id and either
 * asks for an image, a film's picture or a waveform, or cancels an earlier request. The handler
 * picks the maker by kind and answers with the result or an error's text under the same id.
 * Requests may overlap, so each has its own abort controller while it runs.
 */
import { downsamplePeaks } from "@document/store/media-metadata";
import {
  ALL_FORMATS,
  AudioSampleSink,
  BlobSource,
  CanvasSink,
  Input,
  MATROSKA,
  MP4,
  QTFF,
  type Source,
  UrlSource,
  WEBM,
} from "mediabunny";
import { samplePeaks } from "../audio/loudness";
import { finishPoster, type Poster } from "./encode";
import { createLimitedFetch } from "./limited-fetch";
import { fitThumbnailSize } from "./size";

/** A file, or an address at which it can be read. */
export type PosterSource = Blob | { url: string };

/** How loud a sound is, in at most 2048 parts of its length. */
export interface Waveform {
  peaks: Uint8Array;
  /** Seconds. */
  duration: number;
}

export interface Makes {
  image: Poster;
  video: Poster;
  audio: Waveform;
}

/**
 * The form without a source cancels the request with that id.
 */
export type PosterRequest =
  ({ id: number; source: PosterSource; kind: keyof Makes } & Wish) | { id: number; source?: undefined };

export interface Wish {
  /** The side of the square that holds the picture. */
  box?: number | undefined;
  /** Of a film, where the picture is taken. */
  seconds?: number | undefined;
}

/**
 * The page tells success from failure by whether "made" is there.
 */
export type PosterReply = { id: number; made: Makes[keyof Makes] } | { id: number; error: string };

const MAX_VIDEO_BYTES = 8 * 2 ** 20;
const MAX_IMAGE_BYTES = 50 * 2 ** 20;
/** The very first picture of many films is black. */
const SECONDS_INTO_FILM = 0.3;

const scope = self as unknown as {
  onmessage: (event: MessageEvent<PosterRequest>) => void;
  postMessage(reply: PosterReply): void;
};
/**
 * Holds a request from its start until it is answered, so that a cancellation can find it.
 */
const running = new Map<number, AbortController>();

/**
 * The limit stops a download midway but doesn't apply to a Blob, which comes back as it is. Sounds
 * are read through this as well.
 */
const readWhole = async (source: PosterSource, signal: AbortSignal): Promise<Blob> =>
  source instanceof Blob ? source : (await createLimitedFetch(signal, MAX_IMAGE_BYTES)(source.url)).blob();

async function makeImagePoster(source: PosterSource, signal: AbortSignal, { box }: Wish): Promise<Poster> {
  const file = await readWhole(source, signal);
  if (file.size === 0 || file.size > MAX_IMAGE_BYTES) throw new Error("Thumbnail image is too large.");
  const image = await createImageBitmap(file).catch(() => {
    throw new Error("Thumbnail image could not be decoded.");
  });
  try {
    const { width, height } = fitThumbnailSize(image.width, image.height, false, box);
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext("2d")!;
    context.imageSmoothingQuality = "high";
    context.drawImage(image, 0, 0, width, height);
    return await finishPoster(canvas, signal);
  } finally {
    // Frees the decoded pixels now instead of whenever the garbage is collected.
    image.close();
  }
}

async function makeVideoPoster(
  source: PosterSource,
  signal: AbortSignal,
  { box, seconds }: Wish,
): Promise<Poster> {
  // An address is read in parts: a server that ignores ranges is refused, and all reads for this
  // film share one allowance of 8 MB. They run one at a time, and a failed one isn't tried again.
  const opened: Source =
    source instanceof Blob
      ? new BlobSource(source)
      : new UrlSource(source.url, {
          fetchFn: createLimitedFetch(signal, MAX_VIDEO_BYTES, true),
          maxCacheSize: MAX_VIDEO_BYTES,
          parallelism: 1,
          getRetryDelay: () => null,
          handleUnhandledError: () => {},
        });
  const input = new Input({ source: opened, formats: [MP4, QTFF, WEBM, MATROSKA] });
  const dispose = () => input.dispose();
  // Disposing of the input is what ends reads in progress, as the library isn't given the signal
  // itself.
  signal.addEventListener("abort", dispose, { once: true });
  try {
    const track = await input.getPrimaryVideoTrack();
    if (!track) throw new Error("No video thumbnail is available.");
    const [across, down] = [await track.getDisplayWidth(), await track.getDisplayHeight()];
    const size = fitThumbnailSize(across, down, false, box);
    const sink = new CanvasSink(track, {
      ...size,
      fit: "contain",
      alpha: await track.canBeTransparent(),
    });
    const begin = await track.getFirstTimestamp();
    // Counted from the first picture, which needn't be at 0: a film that begins at 2 s is shown at
    // 2.3 s by default. If nothing is found there, its first picture is taken.
    const at = begin + (seconds ?? SECONDS_INTO_FILM);
    const found = (await sink.getCanvas(at)) ?? (await sink.getCanvas(begin));
    if (!found) throw new Error("No video thumbnail is available.");
    const canvas = new OffscreenCanvas(size.width, size.height);
    canvas.getContext("2d")!.drawImage(found.canvas, 0, 0);
    // A recording has no index and is read to its end for that. Whoever names the moment wants the picture alone.
    const duration = seconds === undefined ? (await track.computeDuration()) - Math.max(0, begin) : 0;
    const { picture, meta } = await finishPoster(canvas, signal);
    // A duration of 0 is left out. A film from 0.5 s to 10.5 s lasts 10 s; with a beginning before
    // 0, only the time from 0 counts.
    return { picture, meta: { ...meta, ...(duration > 0 && { duration }) } };
  } finally {
    signal.removeEventListener("abort", dispose);
    dispose();
  }
}

/**
 * Decodes the sound from beginning to end, but keeps only the peaks of each piece, which are
 * joined and then reduced to the final number.
 */
async function makeWaveform(source: PosterSource, signal: AbortSignal): Promise<Waveform> {
  const file = await readWhole(source, signal);
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
  try {
    const track = await input.getPrimaryAudioTrack();
    if (!track) throw new Error("No sound is available.");
    const parts: Uint8Array[] = [];
    let duration = 0;
    for await (const sample of new AudioSampleSink(track).samples()) {
      parts.push(samplePeaks(sample));
      // Adds up what was decoded, so gaps between pieces don't count.
      duration += sample.duration;
      // Closed before the check for an abort, so a cancelled run leaves no decoded piece open.
      sample.close();
      signal.throwIfAborted();
    }
    const peaks = new Uint8Array(await new Blob(parts as BlobPart[]).arrayBuffer());
    return { peaks: downsamplePeaks(peaks), duration };
  } finally {
    input.dispose();
  }
}

/**
 * The mapped type ties each kind to its own result, so a new kind in Makes won't compile without a
 * maker here.
 */
const make: {
  [kind in keyof Makes]: (source: PosterSource, signal: AbortSignal, wish: Wish) => Promise<Makes[kind]>;
} = { image: makeImagePoster, video: makeVideoPoster, audio: makeWaveform };

scope.onmessage = async ({ data: { id, ...asked } }) => {
  // An id that has been answered is no longer in the map, and cancelling it does nothing.
  if (!asked.source) return running.get(id)?.abort();
  const ending = new AbortController();
  running.set(id, ending);
  try {
    scope.postMessage({ id, made: await make[asked.kind](asked.source, ending.signal, asked) });
  } catch (error) {
    // Only the message is sent, and the page wraps it in a new Error. A cancelled request usually
    // ends here too, though nobody waits for it any more.
    scope.postMessage({ id, error: error instanceof Error ? error.message : String(error) });
  } finally {
    running.delete(id);
  }
};
