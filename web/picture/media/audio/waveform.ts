import { timelineResolution, timelineScrollX } from "@document/clips/timeline-metrics";
import { type AssetRecord, clipSourceRange } from "@document/sources";
import { clipRate } from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";
import { clipPeaks, requestClipPeaks } from "./clip-peaks";

const CORNER_RADIUS = 4;
/** Rows and boxes up to this height show bars that stand on the ground. */
const SMALL_HEIGHT = 40;
const VIEW_MARGIN = 5;

/** The part of a timeline's drawing state that a row needs. */
export interface TimelineRow {
  ctx: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;
  rowHeight: number;
  /** Pixels of the timeline in view. */
  width: number;
}

export interface WaveformLook {
  asset: AssetRecord;
  color: string;
  /** From the row's top to the waveform's box. */
  offsetY: number;
  /** Kept free above the bars. */
  padding: number;
}

export const pixelsToSeconds = (world: EditorWorld, pixels: number): number =>
  pixels / (world.frameRate * timelineResolution(world));

/** Draws a clip's loudness into its box on the timeline, one bar a pixel, as far as it is known by now. */
export function drawAudioClipWaveform(
  world: EditorWorld,
  { ctx, rowHeight, width }: TimelineRow,
  clip: number,
  { asset, color, offsetY, padding }: WaveformLook,
): void {
  if (!asset.sampleRate) return;
  const { Computed } = world.components;
  const pixelsPerFrame = timelineResolution(world);
  const scroll = timelineScrollX(world);
  const timelineFramesToPixels = (frames: number) => Math.floor(frames * pixelsPerFrame);
  const rate = clipRate(world, clip);
  const [sourceStart, sourceEnd] = clipSourceRange(world, clip);

  const left = timelineFramesToPixels(Computed.start[clip] ?? 0);
  const boxWidth = timelineFramesToPixels(Computed.end[clip] ?? 0) - left;
  const boxHeight = rowHeight - offsetY;
  const delay = timelineFramesToPixels(Computed.delay[clip] ?? 0);
  const trimStart = timelineFramesToPixels(sourceStart / rate);
  const trimEnd = timelineFramesToPixels(sourceEnd / rate);
  const from = Math.max(trimStart, Math.floor(scroll * pixelsPerFrame - VIEW_MARGIN - delay));
  const to = Math.min(trimEnd, Math.ceil(scroll * pixelsPerFrame + width + VIEW_MARGIN - delay));
  if (from >= to || boxWidth <= 0 || boxHeight <= 0) return;

  const secondsAt = (column: number) => pixelsToSeconds(world, column) * rate;
  requestClipPeaks({
    clipEid: clip,
    asset,
    start: secondsAt(from),
    end: secondsAt(to),
    // A film so long that a second has less than a pixel still shows where it is loud.
    peaksPerSecond: Math.max(1, Math.floor(world.frameRate * pixelsPerFrame)) / rate,
  });
  const samples = clipPeaks(clip)?.samples;
  if (!samples?.length) return;

  const centred = boxHeight > SMALL_HEIGHT;
  const barArea = boxHeight - padding;
  ctx.save();
  ctx.beginPath();
  ctx.roundRect(left, offsetY, boxWidth, boxHeight, CORNER_RADIUS);
  ctx.clip();
  ctx.fillStyle = color;
  if (rowHeight <= SMALL_HEIGHT) ctx.globalAlpha *= 0.6;
  ctx.translate(delay, offsetY + padding * (centred ? 0.5 : 1));
  let at = 0;
  for (let column = from; column < to; column++) {
    const time = secondsAt(column);
    while (at < samples.length && samples[at]!.end < time) at++;
    const sample = samples[at];
    if (!sample || sample.start > time) continue;
    const peak = sample.data[Math.floor((time - sample.start) * sample.peaksPerSecond)];
    if (peak === undefined) continue;
    const height = Math.max((peak / 255) * barArea, centred ? 1 : 0);
    ctx.fillRect(column, (barArea - height) * (centred ? 0.5 : 1), 1, height);
  }
  ctx.restore();
}
