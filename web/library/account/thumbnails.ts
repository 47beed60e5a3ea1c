/*
 * Makes posters and waveforms from library files on this device and queues them for upload to the
 * account. A request is keyed by person and file, is turned down if it failed lately, and then
 * waits for one of two places in the loader; the file's address is signed only once it has a
 * place. When another person signs in or out, running work is aborted and everything kept is
 * dropped.
 */
import { getAudioPeaks, type LibraryFileRow } from "@document/store";
import { limitSignal } from "@ground/basics";
import { makePoster, makeWaveform, type Poster, type Waveform } from "@picture/media/posters";
import { currentUser, onAuthEvent } from "@service/session";
import {
  LIBRARY_POSTER_BOX,
  MAX_SOUND_BYTES,
  signMediaUrls,
  uploadRowPeaks,
  uploadRowThumbnail,
} from "@service/studio";
import { createRowUploads } from "./row-uploads";

// Small pictures and waveforms of files that were uploaded without them.

const MAX_IMAGE_BYTES = 50 * 2 ** 20;
const MAX_POSTER_BYTES = 256 * 1024;
const TIMEOUT_MS = 20_000;
const KEPT = 256;
const AT_ONCE = 2;

/**
 * An image of unknown size counts as 0 bytes and passes; videos pass at any size.
 */
export const canThumbnailLibraryFile = ({ mime, size_bytes }: LibraryFileRow): boolean =>
  mime.startsWith("video/") || (mime.startsWith("image/") && (size_bytes ?? 0) <= MAX_IMAGE_BYTES);

interface Waiting {
  start(): void;
}

/** Makes things a few at a time, those asked for first first, and keeps the latest of them. */
export function createThumbnailLoader<Made>(capacity = 96, concurrency = 2) {
  const kept = new Map<string, Made>();
  const waiting = new Set<Waiting>();
  let running = 0;

  const remember = (key: string, made: Made) => {
    // Deleting first moves the key to the end, so the map runs from the longest unused to the
    // latest. With room for two, loading a, b, a and c drops b.
    kept.delete(key);
    kept.set(key, made);
    const [oldest] = kept.keys();
    if (kept.size > capacity && oldest !== undefined) kept.delete(oldest);
  };

  function pump() {
    for (const next of waiting) {
      if (running >= concurrency) return;
      waiting.delete(next);
      // Counted here and not in `load`, which goes on only after this loop: otherwise the loop
      // would start all that wait.
      running++;
      next.start();
    }
  }

  return {
    async load(key: string, signal: AbortSignal, make: () => Promise<Made>): Promise<Made> {
      signal.throwIfAborted();
      const known = kept.get(key);
      if (known !== undefined) {
        remember(key, known);
        return known;
      }
      await new Promise<void>((start, reject) => {
        const job = { start };
        waiting.add(job);
        // `delete` is true only while the job still waits. Once started it holds a place, and only
        // the `finally` below may give that back.
        signal.addEventListener("abort", () => waiting.delete(job) && reject(signal.reason), { once: true });
        pump();
      });
      try {
        // An abort may come between the start and this line. The check stands inside the `try`, or
        // the place would be lost for good.
        signal.throwIfAborted();
        const made = await make();
        // What was finished after an abort is not kept, so nothing made for the last person gets
        // into the emptied cache.
        signal.throwIfAborted();
        remember(key, made);
        return made;
      } finally {
        running--;
        pump();
      }
    },
    clear: () => kept.clear(),
  };
}

const thumbnailUploadQueue = createRowUploads<Poster>({
  isWanted: (row, { picture }) => !row.thumb_url && picture.size <= MAX_POSTER_BYTES,
  upload: (id, { picture, meta }) => uploadRowThumbnail(id, picture, meta),
});

export const peaksUploadQueue = createRowUploads<Waveform>({
  isWanted: (row) => !getAudioPeaks(row),
  upload: (id, { peaks, duration }) => uploadRowPeaks(id, peaks, { duration }),
});

const loader = createThumbnailLoader<Poster | Waveform>(KEPT, AT_ONCE);
/** When files could not be shown. They are not loaded again each time that somebody scrolls past them. */
const failures = new Map<string, number>();
const REST_MS = 5 * 60_000;
let ending = new AbortController();

/** Makes something of a row's file for whoever is signed in. */
async function makeOnce<Made extends Poster | Waveform>(
  row: LibraryFileRow,
  signal: AbortSignal,
  make: (url: string, signal: AbortSignal) => Promise<Made>,
): Promise<Made> {
  const ownerId = currentUser()?.id;
  if (!ownerId) throw new Error("Sign in to preview media.");
  const key = JSON.stringify([ownerId, row.path, row.mime]);
  // A file without a failure counts from 0 and passes. One that failed at 12:00 is refused until
  // 12:05.
  if (Date.now() - (failures.get(key) ?? 0) < REST_MS) throw new Error("Preview unavailable.");
  const either = AbortSignal.any([signal, ending.signal]);
  const loading = loader.load(key, either, async () => {
    // The time limit is set inside the job, so waiting for a place doesn't use it up; signing and
    // making share it.
    const limit = limitSignal(either, TIMEOUT_MS);
    const url = (await signMediaUrls([row.path], { ownerId, signal: limit })).get(row.path);
    if (!url) throw new Error("Preview unavailable.");
    return make(url, limit);
  });
  return loading.catch((error) => {
    // Scrolling away or being offline says nothing about the file. A timeout does count, as it
    // aborts `limit` and not `either`.
    if (!either.aborted && navigator.onLine) failures.set(key, Date.now());
    throw error;
  }) as Promise<Made>;
}

export const libraryThumbnails = {
  /** Lets files be tried again that could not be shown. */
  retry: () => failures.clear(),
  async load(row: LibraryFileRow, signal: AbortSignal): Promise<Blob> {
    if (!canThumbnailLibraryFile(row)) throw new Error("Preview unavailable.");
    const poster = await makeOnce(row, signal, (url, limit) =>
      makePoster({ url }, row.mime, limit, LIBRARY_POSTER_BOX),
    );
    // Runs for kept posters too; the queue takes each file once and doesn't delay the picture.
    thumbnailUploadQueue.keep(row, poster);
    return poster.picture;
  },
};

async function buildLibraryFilePeaks(row: LibraryFileRow, signal: AbortSignal): Promise<Uint8Array | null> {
  const stored = getAudioPeaks(row);
  // For a sound that is too large, `stored` is null here, and so is the answer.
  if (stored || (row.size_bytes ?? 0) > MAX_SOUND_BYTES) return stored;
  const waveform = await makeOnce(row, signal, (url, limit) => makeWaveform({ url }, limit));
  peaksUploadQueue.keep(row, waveform);
  return waveform.peaks;
}

/** How loud a sound of the library is; null when that can't be told. */
export const loadWaveformPeaks = (row: LibraryFileRow, signal: AbortSignal): Promise<Uint8Array | null> =>
  buildLibraryFilePeaks(row, signal).catch(() => null);

onAuthEvent((_event, session, before) => {
  if (session?.user.id === before?.user.id) return;
  // Aborted before it is replaced, so that old requests end while new ones get a fresh signal.
  ending.abort(new Error("Preview unavailable."));
  ending = new AbortController();
  loader.clear();
  failures.clear();
  thumbnailUploadQueue.reset();
  peaksUploadQueue.reset();
});
