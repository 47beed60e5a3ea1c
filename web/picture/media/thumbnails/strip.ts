import { timelineResolution, timelineScrollX } from "@document/clips/timeline-metrics";
import { type AssetRecord, clipSourceRange } from "@document/sources";
import { clipRate } from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";
import { registerProjectCacheReset } from "@ground/basics";
import { drawAudioClipWaveform, type TimelineRow } from "../audio";
import {
  completeFilm,
  dropClipThumbnails,
  pictureMoment,
  requestClipThumbnails,
  type ThumbnailRequest,
  thumbnailAt,
} from "./thumbnails";

/** The share of a row that its sound takes at the foot. */
const SOUND_SHARE = 1 / 4;
const SOUND_GROUND = "rgb(0 0 0 / 0.55)";
const SMALLEST_WIDTH = 8;

interface Strip {
  /** What it shows, and of which film; without that it isn't whole yet. */
  key: string;
  film: object | null;
  canvas: OffscreenCanvas;
}

/** Clips in view, the latest last. Whoever scrolls through hundreds has each drawn in one piece. */
const strips = new Map<number, Strip>();
/** So many on a screen with one pixel for each of the page's. */
const MOST_STRIPS = 256;

function stripOf(request: ThumbnailRequest, range: string): OffscreenCanvas {
  const { clipId, width, height, interval, moments } = request;
  const ratio = globalThis.devicePixelRatio || 1;
  const key = `${range} ${width}x${height} ${ratio} ${interval}`;
  const film = completeFilm(request);
  const known = strips.get(clipId);
  strips.delete(clipId);
  if (known && film && known.film === film && known.key === key) {
    strips.set(clipId, known);
    return known.canvas;
  }
  if (!film) requestClipThumbnails(request);
  const side = (length: number) => Math.max(1, Math.round(length * ratio));
  const canvas =
    known?.key === key ? known.canvas : new OffscreenCanvas(side(moments.length * width), side(height));
  const ctx = canvas.getContext("2d")!;
  ctx.setTransform(ratio, 0, 0, ratio, 0, 0);
  ctx.clearRect(0, 0, moments.length * width, height);
  for (const [i, moment] of moments.entries()) {
    const thumbnail = thumbnailAt(request, moment);
    if (thumbnail) ctx.drawImage(thumbnail.canvas, i * width, 0, width, height);
  }
  strips.set(clipId, { key, film, canvas });
  for (const oldest of strips.keys()) {
    if (strips.size <= MOST_STRIPS / ratio ** 2) break;
    strips.delete(oldest);
  }
  return canvas;
}
registerProjectCacheReset(() => strips.clear());

/** Draws a video clip's frames over its whole row on the timeline, and its sound at their foot. */
export function drawVideoClipThumbnails(
  world: EditorWorld,
  row: TimelineRow,
  clip: number,
  { asset, color }: { asset: AssetRecord; color: string },
): void {
  const { Computed } = world.components;
  const { ctx, rowHeight: height } = row;
  const pixelsPerFrame = timelineResolution(world);
  const width = Math.max(SMALLEST_WIDTH, Math.round(height * ((asset.width || 16) / (asset.height || 9))));
  const begin = Math.floor((Computed.delay[clip] ?? 0) * pixelsPerFrame);
  const scroll = timelineScrollX(world) * pixelsPerFrame;
  const left = Math.max((Computed.start[clip] ?? 0) * pixelsPerFrame, scroll);
  const right = Math.min((Computed.end[clip] ?? 0) * pixelsPerFrame, scroll + row.width);
  if (right <= left) {
    dropClipThumbnails(clip);
    return;
  }

  // Pictures stand still while a clip is trimmed. What was cut away isn't shown.
  const interval = ((width / pixelsPerFrame) * clipRate(world, clip)) / world.frameRate;
  const [first, last] = clipSourceRange(world, clip).map((frame) => frame / world.frameRate);
  const from = pictureMoment(first, interval / 4, Math.ceil);
  const to = pictureMoment(last, interval / 4, Math.floor);
  const at = Math.floor((left - begin) / width);
  const count = Math.ceil((right - begin) / width) - at;
  const request = {
    clipId: clip,
    asset,
    width,
    height,
    interval,
    moments: Array.from({ length: count }, (_, i) =>
      Math.max(0, from, Math.min(to, pictureMoment((at + i) * interval, interval))),
    ),
  };
  ctx.drawImage(
    stripOf(request, `${at} ${count} ${from} ${to}`),
    begin + at * width,
    0,
    count * width,
    height,
  );

  if (!asset.sampleRate) return;
  const offsetY = Math.round(height * (1 - SOUND_SHARE));
  ctx.fillStyle = SOUND_GROUND;
  ctx.fillRect(left, offsetY, right - left, height - offsetY);
  drawAudioClipWaveform(world, row, clip, { asset, color, offsetY, padding: 1 });
}
