/*
 * Makes small pictures and waveforms for the page. Drawings are rendered here, while other media
 * go to one shared worker that starts with the first request and ends after ten idle seconds. Each
 * request has an id under which its promise waits in a map, until a reply, a failure of the worker
 * or an abort takes it out and settles it.
 */
import { limitSignal } from "@ground/basics";
import { drawingAddress } from "../decode/still-image";
import { readSvgSize } from "../import/svg";
import { finishPoster, type Poster } from "./encode";
import { createLimitedFetch } from "./limited-fetch";
import type { Makes, PosterReply, PosterRequest, PosterSource, Waveform, Wish } from "./poster.worker";
import { fitThumbnailSize } from "./size";

export { encodeThumbnailWebp, type Poster } from "./encode";
export { createLimitedFetch } from "./limited-fetch";
export { fitThumbnailSize } from "./size";
export type { PosterSource, Waveform };

const TIMEOUT_MS = 15_000;
const MAX_DRAWING_BYTES = 50 * 2 ** 20;
/** A thread that nobody needs for so long ends. */
const IDLE_MS = 10_000;

interface Job {
  resolve(made: Makes[keyof Makes]): void;
  reject(error: unknown): void;
}
let thread: Worker | null = null;
let ending: ReturnType<typeof setTimeout> | undefined;
let lastId = 0;
const jobs = new Map<number, Job>();

function startThread(): Worker {
  const worker = new Worker(new URL("./poster.worker.ts", import.meta.url), { type: "module" });
  worker.onmessage = ({ data: reply }: MessageEvent<PosterReply>) => {
    // A request that was cancelled is gone from the map by now, so its late reply is dropped.
    const job = take(reply.id);
    if ("made" in reply) job?.resolve(reply.made);
    else job?.reject(new Error(reply.error));
  };
  // An error that the worker didn't catch belongs to no single request, so all that wait are
  // rejected and the next request starts a new worker.
  worker.onerror = ({ message }) => {
    for (const id of [...jobs.keys()]) take(id)?.reject(new Error(message));
    worker.terminate();
    if (thread === worker) thread = null;
  };
  return worker;
}

/**
 * Hands a job over at most once, as it leaves the map with the first call. When none is left, the
 * idle time starts anew.
 */
function take(id: number): Job | undefined {
  const job = jobs.get(id);
  jobs.delete(id);
  clearTimeout(ending);
  if (jobs.size === 0) {
    ending = setTimeout(() => {
      thread?.terminate();
      thread = null;
    }, IDLE_MS);
  }
  return job;
}

function makeOnThread<Kind extends keyof Makes>(
  request: { source: PosterSource; kind: Kind } & Wish,
  signal: AbortSignal,
): Promise<Makes[Kind]> {
  const id = ++lastId;
  // Stops the countdown before the thread is chosen, or it could end the worker that this job is
  // given to.
  clearTimeout(ending);
  thread ??= startThread();
  // Kept for the cancellation, which has to reach the worker that got the request even if another
  // has replaced it since.
  const worker = thread;
  return new Promise((resolve, reject) => {
    // An id without a source tells the worker to stop. The promise rejects at once with the
    // signal's reason and doesn't wait for an answer.
    const cancel = () => {
      worker.postMessage({ id } satisfies PosterRequest);
      take(id)?.reject(signal.reason);
    };
    // Whichever way a job settles, its listener goes too, so a signal shared by many requests
    // doesn't gather them.
    const settling =
      <T>(settle: (value: T) => void) =>
      (value: T) => {
        signal.removeEventListener("abort", cancel);
        settle(value);
      };
    jobs.set(id, { resolve: settling(resolve) as Job["resolve"], reject: settling(reject) });
    signal.addEventListener("abort", cancel, { once: true });
    worker.postMessage({ ...request, id });
  });
}

/** No thread can read drawings, so they are drawn here. */
async function drawPoster(source: PosterSource, signal: AbortSignal, box?: number): Promise<Poster> {
  const file =
    source instanceof Blob
      ? source
      : await (await createLimitedFetch(signal, MAX_DRAWING_BYTES)(source.url)).blob();
  // Files given directly pass no limited fetch, so their size is checked here.
  if (file.size === 0 || file.size > MAX_DRAWING_BYTES) throw new Error("Thumbnail image is too large.");
  // Comes before the decoding, since it rejects drawings with too many elements, which would hold
  // up the page.
  const size = await readSvgSize(file);
  const image = new Image();
  try {
    image.src = drawingAddress(new Uint8Array(await file.arrayBuffer()));
    await image.decode().catch(() => {
      throw new Error("Thumbnail image could not be decoded.");
    });
    signal.throwIfAborted();
    // A drawing without a size of its own may report 0, and then the one read from its text
    // counts.
    const { width, height } = fitThumbnailSize(
      image.naturalWidth || size.width,
      image.naturalHeight || size.height,
      true,
      box,
    );
    const canvas = new OffscreenCanvas(width, height);
    canvas.getContext("2d")!.drawImage(image, 0, 0, width, height);
    return await finishPoster(canvas, signal);
  } finally {
    image.src = "";
  }
}

/**
 * A small picture of a media file, with what lists tell of it; of a film that one so many seconds after its beginning.
 * Ends after 15 seconds at the latest.
 */
export async function makePoster(
  source: PosterSource,
  mimeType: string,
  signal: AbortSignal,
  box?: number,
  seconds?: number,
): Promise<Poster> {
  const limit = limitSignal(signal, TIMEOUT_MS);
  // A signal that is already aborted fires no further event, so the listeners set later would miss
  // it.
  limit.throwIfAborted();
  if (mimeType.startsWith("image/svg")) return drawPoster(source, limit, box);
  return makeOnThread(
    { source, kind: mimeType.startsWith("video/") ? "video" : "image", box, seconds },
    limit,
  );
}

/** How loud a sound is from its beginning to its end. */
export const makeWaveform = (source: PosterSource, signal: AbortSignal): Promise<Waveform> =>
  makeOnThread({ source, kind: "audio" }, signal);

/** The same as a WebP picture alone. */
export const makeThumbnail = async (
  source: PosterSource,
  isVideo: boolean,
  signal: AbortSignal,
  box?: number,
  seconds?: number,
): Promise<Blob> => {
  // Only the beginning of a type is compared, so "video/" is enough. A file's own type lets an SVG
  // reach the drawing path; an address counts as a plain image.
  const type = isVideo ? "video/" : source instanceof Blob ? source.type : "image/";
  return (await makePoster(source, type, signal, box, seconds)).picture;
};
