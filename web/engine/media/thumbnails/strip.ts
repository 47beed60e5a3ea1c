/*
 * Lays a grid of equally wide pictures over the visible part of a clip, asks for the source moment
 * of each cell, and draws those that are already there. Cells without one stay empty in this pass.
 * Positions are timeline pixels, so the scroll offset only limits what is drawn.
 */
import { timelineResolution, timelineScrollX } from "@engine/clips/timeline-metrics";
import { drawAudioClipWaveform, type TimelineRow } from "@engine/media/audio";
import { type AssetRecord, clipSourceRange, playbackRateOf } from "@engine/media/source";
import type { EditorWorld } from "@engine/world/core";
import { dropClipThumbnails, pictureMoment, requestClipThumbnails, thumbnailAt } from "./thumbnails";

/** The share of a row that its sound takes at the foot. */
const SOUND_SHARE = 1 / 4;
const SOUND_GROUND = "rgb(0 0 0 / 0.55)";
const SMALLEST_WIDTH = 8;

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
  // An asset without dimensions counts as 16:9: a row 36 high gets pictures 64 wide. The lower
  // limit also keeps the divisions by width sound.
  const width = Math.max(SMALLEST_WIDTH, Math.round(height * ((asset.width || 16) / (asset.height || 9))));
  // Cells are counted from the clip's delay, not its start, so trimming the start doesn't shift
  // them.
  const begin = Math.floor((Computed.delay[clip] ?? 0) * pixelsPerFrame);
  const scroll = timelineScrollX(world) * pixelsPerFrame;
  const left = Math.max((Computed.start[clip] ?? 0) * pixelsPerFrame, scroll);
  const right = Math.min((Computed.end[clip] ?? 0) * pixelsPerFrame, scroll + row.width);
  if (right <= left) {
    dropClipThumbnails(clip);
    return;
  }

  // Pictures stand still while a clip is trimmed. What was cut away isn't shown.
  const interval = ((width / pixelsPerFrame) * playbackRateOf(world, clip)) / world.frameRate;
  const [first, last] = clipSourceRange(world, clip).map((frame) => frame / world.frameRate);
  const from = pictureMoment(first, interval / 4, Math.ceil);
  const to = pictureMoment(last, interval / 4, Math.floor);
  const at = Math.floor((left - begin) / width);
  // With begin 0, width 96 and a view from 250 to 500, cells 2 to 5 are drawn. Should from exceed
  // to, from wins.
  const moments = Array.from({ length: Math.ceil((right - begin) / width) - at }, (_, i) =>
    Math.max(0, from, Math.min(to, pictureMoment((at + i) * interval, interval))),
  );
  const request = { clipId: clip, asset, width, height, interval, moments };
  requestClipThumbnails(request);
  for (const [i, moment] of moments.entries()) {
    const thumbnail = thumbnailAt(request, moment);
    if (thumbnail) ctx.drawImage(thumbnail.canvas, begin + (at + i) * width, 0, width, height);
  }

  if (!asset.sampleRate) return;
  const offsetY = Math.round(height * (1 - SOUND_SHARE));
  ctx.fillStyle = SOUND_GROUND;
  ctx.fillRect(left, offsetY, right - left, height - offsetY);
  drawAudioClipWaveform(world, row, clip, { asset, color, offsetY, padding: 1 });
}
