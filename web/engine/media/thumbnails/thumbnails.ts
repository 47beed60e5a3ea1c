import { registerProjectCacheReset } from "@engine/basics";
import { filmPictures } from "@engine/media/decode";
import { type AssetRecord, loadPrimaryVideoTrack, mediaStartOf } from "@engine/media/source";
import { notePictureChange } from "@engine/world/core";

const REST_MS = 20_000;
const SHORT_FILM_SECONDS = 600;
const [FEW, MORE] = [7, 10];

export interface Thumbnail {
  /** Source frames. */
  timestamp: number;
  canvas: HTMLCanvasElement | OffscreenCanvas;
}

interface ClipThumbnail extends Thumbnail {
  /** Made for an earlier view; shown until its successor is there. */
  tombstoned: boolean;
}

export interface ThumbnailRequest {
  clipId: number;
  asset: AssetRecord;
  fps: number;
  /** The visible source frames. */
  firstFrame: number;
  lastFrame: number;
  /** CSS pixels of one picture. */
  width: number;
  height: number;
  /** Source frames from one picture to the next. */
  interval: number;
}

interface Overview {
  thumbnails: Thumbnail[];
  decoding: boolean;
  /** After a failure: when to try again. Clips ask in every frame. */
  restsUntil: number;
}

interface ClipStrip {
  thumbnails: ClipThumbnail[];
  /** The covered source frames; −1 before the first pictures. */
  start: number;
  end: number;
  options: ThumbnailRequest | null;
  pendingUpdate: ThumbnailRequest | null;
  decoding: boolean;
}

const overviews = new Map<string, Overview>();
const strips = new Map<number, ClipStrip>();

const pixelRatio = () => globalThis.devicePixelRatio || 1;
const sizeKey = (request: ThumbnailRequest | null) =>
  request ? `$${request.width}x${request.height}@${pixelRatio()}` : "";
const requestKey = (request: ThumbnailRequest | null) =>
  request ? `${sizeKey(request)}-${request.interval}-${request.firstFrame}-${request.lastFrame}` : "";

async function openFilm({ asset, width, height }: ThumbnailRequest) {
  const track = await loadPrimaryVideoTrack(asset);
  if (!track) throw new Error("Track must be set");
  const ratio = pixelRatio();
  const size = { width: Math.round(width * ratio), height: Math.round(height * ratio) };
  return { track, size, begin: await mediaStartOf(asset) };
}

/** Call it whenever a video clip is drawn: makes the pictures for what is in view, in the background. */
export function requestClipThumbnails(request: ThumbnailRequest): void {
  // Its file is still to come.
  if (request.asset.velkGap) return;
  const overview = overviews.get(request.asset.id);
  if (!overview || (!overview.decoding && overview.thumbnails.length === 0))
    void buildOverviewThumbnails(request);
  else if (overview.thumbnails.length > 0) void refreshClipThumbnails(request);
}

/** A few pictures of the whole film: something to draw until the clip has its own. */
export async function buildOverviewThumbnails(request: ThumbnailRequest): Promise<void> {
  const { asset, fps } = request;
  let overview = overviews.get(asset.id);
  if (overview?.decoding || (overview && performance.now() < overview.restsUntil)) return;
  overview ??= { thumbnails: [], decoding: false, restsUntil: 0 };
  overviews.set(asset.id, overview);
  overview.decoding = true;
  try {
    const { track, size, begin } = await openFilm(request);
    const duration = asset.duration || (await track.computeDuration()) - begin;
    const count = duration < SHORT_FILM_SECONDS ? FEW : MORE;
    const times = Array.from({ length: count }, (_, k) => begin + (k * duration) / count);
    for await (const picture of filmPictures(track, size, times)) {
      if (overviews.get(asset.id) !== overview) return;
      overview.thumbnails.push({ timestamp: (picture.timestamp - begin) * fps, canvas: picture.canvas });
      notePictureChange();
    }
  } catch (error) {
    overview.restsUntil = performance.now() + REST_MS;
    console.error("Error initializing thumbnail cache", error);
  } finally {
    overview.decoding = false;
  }
}

export async function refreshClipThumbnails(request: ThumbnailRequest): Promise<void> {
  let strip = strips.get(request.clipId);
  if (!strip || (strip.options && strip.options.asset.id !== request.asset.id)) {
    strip = { thumbnails: [], start: -1, end: -1, options: null, pendingUpdate: null, decoding: false };
    strips.set(request.clipId, strip);
  }
  if (strip.decoding) {
    strip.pendingUpdate = request;
    return;
  }
  if (requestKey(request) === requestKey(strip.options)) return;
  strip.decoding = true;
  try {
    await bringUpToDate(strip, request);
  } catch (error) {
    console.error("Error updating thumbnail cache", error);
  } finally {
    strip.decoding = false;
    const next = strip.pendingUpdate;
    strip.pendingUpdate = null;
    if (next && strips.get(request.clipId) === strip) void refreshClipThumbnails(next);
  }
}

async function bringUpToDate(strip: ClipStrip, request: ThumbnailRequest) {
  const { asset, fps, interval, firstFrame, lastFrame, clipId } = request;
  const lastIndex = Math.floor(((asset.duration ?? 0) * fps) / interval);
  const firstWanted = Math.max(Math.floor(firstFrame / interval) - 1, 0);
  const lastWanted = Math.min(Math.floor(lastFrame / interval) + 1, lastIndex);
  const [start, end] = [firstWanted * interval, lastWanted * interval];

  const anew =
    interval !== strip.options?.interval ||
    sizeKey(request) !== sizeKey(strip.options) ||
    start >= strip.end ||
    end <= strip.start;
  // Each from its first index up to, not including, its last.
  const missing: [number, number][] = anew
    ? [[firstWanted, Math.max(lastWanted, firstWanted + 1)]]
    : [
        [firstWanted, Math.floor(strip.start / interval)],
        [Math.floor(strip.end / interval), lastWanted],
      ];
  for (const thumbnail of strip.thumbnails) {
    if (anew || thumbnail.timestamp < start || thumbnail.timestamp > end) thumbnail.tombstoned = true;
  }

  const indexes = missing.flatMap(([first, last]) =>
    Array.from({ length: Math.max(0, last - first) }, (_, i) => first + i),
  );
  if (indexes.length > 0) {
    const { track, size, begin } = await openFilm(request);
    const times = indexes.map((index) => begin + (index * interval) / fps);
    for await (const picture of filmPictures(track, size, times)) {
      if (strips.get(clipId) !== strip) return;
      const timestamp = (picture.timestamp - begin) * fps;
      const kept = strip.thumbnails.filter((old) => !(old.tombstoned && old.timestamp <= timestamp));
      kept.push({ timestamp, canvas: picture.canvas, tombstoned: false });
      strip.thumbnails = kept.sort((a, b) => a.timestamp - b.timestamp);
      notePictureChange();
    }
  }
  strip.thumbnails = strip.thumbnails.filter(({ tombstoned }) => !tombstoned);
  Object.assign(strip, { start, end, options: request });
}

/** The pictures to draw for a time of a clip: its own where they reach, else those of the whole film. */
export function thumbnailsAt(request: ThumbnailRequest, frame: number): readonly Thumbnail[] {
  const strip = strips.get(request.clipId);
  const near =
    strip?.thumbnails.length &&
    frame >= strip.start - request.interval &&
    frame <= strip.end + request.interval;
  return near ? strip.thumbnails : (overviews.get(request.asset.id)?.thumbnails ?? []);
}

/** The picture nearest in time, the first of equally near ones. */
export function nearestThumbnail(
  thumbnails: readonly Thumbnail[],
  time: number,
): { index: number; thumbnail: Thumbnail | null } {
  let [low, high, nearest] = [0, thumbnails.length - 1, -1];
  const distance = (index: number) => Math.abs(thumbnails[index]!.timestamp - time);
  while (low <= high) {
    const middle = Math.ceil((low + high) / 2);
    if (nearest < 0 || distance(middle) < distance(nearest)) nearest = middle;
    const { timestamp } = thumbnails[middle]!;
    if (timestamp === time) break;
    if (timestamp < time) low = middle + 1;
    else high = middle - 1;
  }
  return { index: nearest, thumbnail: thumbnails[nearest] ?? null };
}

/** Gives a clip that was made from another, as by a split, the pictures of the first. */
export function copyClipThumbnails(fromClip: number, toClip: number): void {
  const from = strips.get(fromClip);
  if (!from) return;
  const thumbnails = from.thumbnails.map((thumbnail) => ({ ...thumbnail }));
  strips.set(toClip, { ...from, thumbnails, pendingUpdate: null, decoding: false });
}

/** Forgets one clip's pictures, or those of all clips. */
export function dropClipThumbnails(clip?: number): void {
  if (clip === undefined) strips.clear();
  else strips.delete(clip);
}

/** For an asset whose file was replaced. */
export function forgetAssetThumbnails(assetId: string): void {
  overviews.delete(assetId);
  for (const [clip, { options }] of strips) if (options?.asset.id === assetId) strips.delete(clip);
}

export function clearThumbnailCaches(): void {
  strips.clear();
  overviews.clear();
}
registerProjectCacheReset(clearThumbnailCaches);
