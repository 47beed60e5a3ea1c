import { truncateTextToWidth } from "@canvas/hud";
import { TIMELINE_METRICS, timelinePlayhead } from "@document/clips";
import { formatTimelineTime } from "../panel/time-format";
import type { ClipKind } from "./colors";
import { DIGIT_WIDTH } from "./ruler-scale";
import type { TimelineSurface } from "./surface";

const RULER = TIMELINE_METRICS.rulerHeight;
const HEAD = new Path2D(
  "M0 3a3 3 0 0 1 3-3h5a3 3 0 0 1 3 3v7.8a3 3 0 0 1-.9 2.1L6 17V34H5V17L.9 12.9A3 3 0 0 1 0 10.8z",
);

export function drawPlayhead(surface: TimelineSurface): void {
  const { ctx, world, colors, height, minimized } = surface;
  surface.enterHeader();
  const frame = timelinePlayhead(world);
  const x = surface.x(frame);
  if (minimized) {
    drawFrameLabel(surface, x, String(Math.round(frame)));
    return;
  }
  ctx.save();
  ctx.translate(x - 5, 2);
  ctx.strokeStyle = colors.edge;
  ctx.lineWidth = 2;
  ctx.stroke(HEAD);
  ctx.fillStyle = colors.ring;
  ctx.fill(HEAD);
  ctx.restore();
  ctx.fillStyle = colors.edge;
  ctx.fillRect(x - 1, RULER, 3, height - RULER);
  ctx.fillStyle = colors.ring;
  ctx.fillRect(x, RULER, 1, height - RULER);
}

/** Where what is dragged would begin, and the clips that it would become where they are known. */
export interface DropMark {
  frame: number;
  clips: readonly { name: string; kind: ClipKind; frames: number }[];
}

const GHOST_HEIGHT = TIMELINE_METRICS.layerRowHeight;

/** The clips that dragged media would become, on the rows above all others, and their time on the ruler. */
export function drawDropMark(surface: TimelineSurface, { frame, clips }: DropMark): void {
  const { ctx, world, colors, height } = surface;
  const { clipRadius, labelFont, labelPadding } = TIMELINE_METRICS;
  surface.enterHeader();
  const x = surface.x(frame);
  ctx.font = labelFont;
  ctx.textBaseline = "middle";
  // The last one comes to lie on top.
  [...clips].reverse().forEach(({ name, kind, frames }, row) => {
    const top = RULER + row * GHOST_HEIGHT;
    const width = surface.x(frame + frames) - x;
    ctx.save();
    ctx.beginPath();
    ctx.roundRect(x, top, width, GHOST_HEIGHT, clipRadius);
    ctx.clip();
    ctx.globalAlpha = 0.85;
    ctx.fillStyle = colors.clip[kind].background;
    ctx.fill();
    ctx.globalAlpha = 1;
    ctx.strokeStyle = colors.ring;
    ctx.lineWidth = 2;
    ctx.stroke();
    ctx.fillStyle = colors.clip[kind].foreground;
    const text = truncateTextToWidth(ctx, name, width - 2 * labelPadding);
    if (text) ctx.fillText(text, x + labelPadding, top + GHOST_HEIGHT / 2 + 0.5);
    ctx.restore();
  });
  ctx.fillStyle = colors.ring;
  ctx.fillRect(x, RULER, 2, height - RULER);
  drawFrameLabel(surface, x, formatTimelineTime(frame, world.frameRate, "standard"));
}

/** A place on the ruler with a text. It is all that is left of the playhead while nothing else is shown. */
function drawFrameLabel({ ctx, colors }: TimelineSurface, x: number, text: string): void {
  const width = text.length * DIGIT_WIDTH + 8;
  // At the start of the film it would be cut off.
  const left = Math.max(2, x + 0.5 - width / 2);
  ctx.fillStyle = colors.line;
  ctx.fillRect(x - 1.5, 27, 4, 9);
  ctx.fillStyle = colors.ring;
  ctx.fillRect(x - 0.5, 27, 2, 9);
  ctx.beginPath();
  ctx.roundRect(left, 8, width, 19, 9);
  ctx.fill();
  ctx.strokeStyle = colors.edge;
  ctx.lineWidth = 1;
  ctx.stroke();
  ctx.font = '400 10px "JetBrains Mono"';
  ctx.textAlign = "center";
  ctx.textBaseline = "middle";
  ctx.fillStyle = "white";
  ctx.fillText(text, left + width / 2, 18);
  ctx.textAlign = "left";
}
