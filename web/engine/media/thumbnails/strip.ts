import { timelineResolution, timelineScrollX } from "@engine/clips/timeline-metrics";
import { drawAudioClipWaveform, type TimelineRow } from "@engine/media/audio";
import { type AssetRecord, clipSourceRange, playbackRateOf } from "@engine/media/source";
import type { EditorWorld } from "@engine/world/core";
import { nearestThumbnail, requestClipThumbnails, thumbnailsAt } from "./thumbnails";

const TOP_INSET = 20;
const SMALL_ROW = 40;
const EDGE = 2;

/** Where the pictures and the sound of a video clip stand in a row of a given height. Without sound pictures take it all. */
function clipStripLayout(rowHeight: number, hasSound = true) {
  const inner = rowHeight - TOP_INSET;
  const shared = inner > 42 ? inner * 0.5 : 0;
  const maskHeight = hasSound ? shared : inner >= 12 ? inner : 0;
  let [width, height] = maskHeight > 44 ? [84, 52] : [56, 46];
  if (!hasSound && maskHeight > height) [width, height] = [152, 96];
  return {
    maskHeight,
    width,
    height,
    thumbnailTop: TOP_INSET + maskHeight - height,
    waveformTop: rowHeight > SMALL_ROW ? maskHeight + TOP_INSET : 2,
  };
}

/** Draws a video clip's sound and its strip of pictures into its row on the timeline. */
export function drawVideoClipThumbnails(
  world: EditorWorld,
  row: TimelineRow,
  clip: number,
  { asset, color }: { asset: AssetRecord; color: string },
): void {
  const { Computed } = world.components;
  const layout = clipStripLayout(row.rowHeight, Boolean(asset.sampleRate));
  drawAudioClipWaveform(world, row, clip, { asset, color, offsetY: layout.waveformTop, padding: 0 });
  if (layout.maskHeight === 0) return;

  const pixelsPerFrame = timelineResolution(world);
  const scroll = timelineScrollX(world);
  const toPixels = (frames: number) => Math.floor(frames * pixelsPerFrame);
  const toFrames = (pixels: number) => Math.round(pixels / pixelsPerFrame);
  const delay = Computed.delay[clip] ?? 0;
  const rate = playbackRateOf(world, clip);
  const [trimStart, trimEnd] = clipSourceRange(world, clip);
  const interval = (layout.width / pixelsPerFrame) * rate;
  const seen = (frame: number) => Math.min(Math.max((frame - delay) * rate, trimStart), trimEnd);
  const firstFrame = seen(toFrames(scroll * pixelsPerFrame));
  const lastFrame = seen(toFrames(scroll * pixelsPerFrame + row.width));
  if (lastFrame <= firstFrame) return;
  const { width, height } = layout;
  const request = {
    clipId: clip,
    asset,
    fps: world.frameRate,
    firstFrame,
    lastFrame,
    width,
    height,
    interval,
  };
  requestClipThumbnails(request);

  const { ctx } = row;
  const left = toPixels(Computed.start[clip] ?? 0) + EDGE;
  const right = toPixels(Computed.end[clip] ?? 0) - EDGE;
  if (right <= left) return;
  ctx.save();
  ctx.beginPath();
  ctx.roundRect(left, TOP_INSET, right - left, layout.maskHeight, 2);
  ctx.clip();
  ctx.translate(toPixels(delay), 0);
  for (let i = Math.floor(firstFrame / interval); i <= Math.floor(lastFrame / interval); i++) {
    const { thumbnail } = nearestThumbnail(thumbnailsAt(request, i * interval), i * interval);
    if (thumbnail) ctx.drawImage(thumbnail.canvas, i * width, layout.thumbnailTop, width, height);
  }
  ctx.restore();
}
