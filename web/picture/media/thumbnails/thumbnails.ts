import { type AssetRecord, loadPrimaryVideoTrack, mediaStartOf } from "@document/sources";
import { notePictureChange } from "@document/world/core";
import { registerProjectCacheReset } from "@ground/basics";
import { filmPictures } from "../decode";

/**
 * Small pictures of films, for strips. Each is made once and kept for whatever asks for it next: another clip of the
 * film, the other half after a cut, or the same clip in another scale.
 */

const REST_MS = 20_000;
const TURN_MS = 10_000;
/** Seconds. Pictures stand this far apart or by its doubles, so that those of one scale serve the others. */
const FINEST_STEP = 1 / 32;
/** What scrolled by is soon forgotten for what is in view. */
const MOST_AT_ONCE = 24;
const MOST_BYTES = 160_000_000;

export interface Thumbnail {
  /** Seconds of the film. */
  timestamp: number;
  canvas: HTMLCanvasElement | OffscreenCanvas;
}

export interface ThumbnailRequest {
  /** Whoever asks; its next request takes the place of this one. */
  clipId: number;
  asset: AssetRecord;
  /** CSS pixels of one picture. */
  width: number;
  height: number;
  /** Seconds from one picture to the next. */
  interval: number;
  /** The moments to show, in seconds of the film. */
  moments: readonly number[];
}

interface Film {
  /** In the order of their times. */
  thumbnails: Thumbnail[];
  /** The moments whose pictures were made, or can't be. */
  done: Set<number>;
  bytes: number;
  usedAt: number;
  /** After a failure, or while it takes long: when to try again. Clips ask in every frame. */
  restsUntil: number;
}

const films = new Map<string, Film>();
/** What is still to be made, the latest last. */
const requests = new Map<number, ThumbnailRequest>();
let isMaking = false;

const pixelRatio = () => globalThis.devicePixelRatio || 1;

/** Pictures are as large as they are drawn: to shrink them in each frame would cost more than all else. */
function filmOf(request: ThumbnailRequest): Film {
  const key = `${request.asset.id} ${request.width}x${request.height} ${pixelRatio()}`;
  let film = films.get(key);
  if (!film) films.set(key, (film = { thumbnails: [], done: new Set(), bytes: 0, usedAt: 0, restsUntil: 0 }));
  film.usedAt = performance.now();
  return film;
}

/** The moment whose picture stands for another one: never further away than a quarter of a picture in the strip. */
export function pictureMoment(seconds: number, interval: number, round = Math.round): number {
  const step = FINEST_STEP * 2 ** Math.max(0, Math.floor(Math.log2(interval / 2 / FINEST_STEP)));
  return round(seconds / step) * step;
}

const missingOf = (film: Film, { moments }: ThumbnailRequest): number[] => [
  ...new Set(moments.filter((moment) => !film.done.has(moment))),
];

/**
 * Stands for the film of a request whose pictures are all made; another one once its file was replaced. It isn't the
 * film itself: whoever keeps the answer would keep all its pictures in memory.
 */
export function completeFilm(request: ThumbnailRequest): object | null {
  const film = filmOf(request);
  return missingOf(film, request).length ? null : film.done;
}

/** Call it whenever a strip is drawn: makes the pictures that it lacks, in the background. */
export function requestClipThumbnails(request: ThumbnailRequest): void {
  requests.delete(request.clipId);
  // Its file is still to come.
  if (request.asset.velkGap) return;
  const film = filmOf(request);
  if (performance.now() < film.restsUntil || !missingOf(film, request).length) return;
  requests.set(request.clipId, request);
  if (!isMaking) void makeThumbnails();
}

async function makeThumbnails(): Promise<void> {
  isMaking = true;
  for (let latest = [...requests].at(-1); latest; latest = [...requests].at(-1)) {
    const [clipId, request] = latest;
    requests.delete(clipId);
    const film = filmOf(request);
    if (performance.now() < film.restsUntil) continue;
    await new Promise<void>((goOn) => {
      // One that takes long, or for ever, must not keep the others' pictures back.
      const turn = setTimeout(() => {
        film.restsUntil = Number.POSITIVE_INFINITY;
        goOn();
      }, TURN_MS);
      void refreshClipThumbnails(film, request)
        .then(
          () => 0,
          (error: unknown) => {
            console.error("Error making pictures of a clip", error);
            return performance.now() + REST_MS;
          },
        )
        .then((restsUntil) => {
          film.restsUntil = restsUntil;
          clearTimeout(turn);
          goOn();
        });
    });
    forgetLongUnused();
  }
  isMaking = false;
}

async function refreshClipThumbnails(film: Film, request: ThumbnailRequest): Promise<void> {
  const wanted = missingOf(film, request).slice(0, MOST_AT_ONCE);
  if (!wanted.length) return;
  const track = await loadPrimaryVideoTrack(request.asset);
  if (!track) throw new Error("Track must be set");
  const begin = await mediaStartOf(request.asset);
  const ratio = pixelRatio();
  const size = { width: Math.round(request.width * ratio), height: Math.round(request.height * ratio) };
  const times = wanted.map((moment) => begin + moment).sort((a, b) => a - b);
  for await (const { canvas, timestamp } of filmPictures(track, size, times)) {
    const at = timestamp - begin;
    const before = lastUntil(film.thumbnails, at);
    // A still moment of a recording has one frame for many.
    if (film.thumbnails[before]?.timestamp === at) continue;
    film.thumbnails.splice(before + 1, 0, { timestamp: at, canvas });
    film.bytes += 4 * size.width * size.height;
    notePictureChange();
  }
  for (const moment of wanted) film.done.add(moment);
  notePictureChange();
}

function forgetLongUnused(): void {
  const all = [...films].sort(([, a], [, b]) => b.usedAt - a.usedAt);
  let bytes = 0;
  for (const [key, film] of all) {
    bytes += film.bytes;
    if (bytes > MOST_BYTES) films.delete(key);
  }
}

/** The last picture that isn't after a time; −1 when all are. */
function lastUntil(thumbnails: readonly Thumbnail[], time: number): number {
  let [low, high] = [0, thumbnails.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (thumbnails[middle]!.timestamp <= time) low = middle + 1;
    else high = middle;
  }
  return low - 1;
}

/** The picture nearest in time, the first of equally near ones. */
export function nearestThumbnail(thumbnails: readonly Thumbnail[], time: number): Thumbnail | null {
  const before = lastUntil(thumbnails, time);
  const [a, b] = [thumbnails[before], thumbnails[before + 1]];
  if (!a || !b) return a ?? b ?? null;
  return time - a.timestamp <= b.timestamp - time ? a : b;
}

/** What is to be seen at one of a request's moments: its own picture, until that is made the nearest one. */
export function thumbnailAt(request: ThumbnailRequest, moment: number): Thumbnail | null {
  const { thumbnails, done } = filmOf(request);
  // Frames begin a little later than they are asked for.
  const own = done.has(moment) ? thumbnails[lastUntil(thumbnails, moment + 0.001)] : undefined;
  return own ?? nearestThumbnail(thumbnails, moment);
}

/** A clip that isn't seen any more needs no further pictures. */
export function dropClipThumbnails(clip: number): void {
  requests.delete(clip);
}

/** For an asset whose file was replaced. */
export function forgetAssetThumbnails(assetId: string): void {
  // They would still read the former file, and its pictures stand for the new one's.
  for (const [clip, { asset }] of requests) if (asset.id === assetId) requests.delete(clip);
  for (const key of films.keys()) if (key.startsWith(`${assetId} `)) films.delete(key);
}

export function clearThumbnailCaches(): void {
  requests.clear();
  films.clear();
}
registerProjectCacheReset(clearThumbnailCaches);
