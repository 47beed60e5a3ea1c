/*
 * Draws an outline as a technical drawing on a 2D canvas: the stroked path first, then handles
 * with their caps, the vertex marks and last the coordinate labels, so later parts lie on top.
 * Stored parameters are checked against the defaults, the outline is reduced to merged vertices,
 * and a share from 0 to 1 per vertex scales its marks and handles and fades its label. The preview
 * sends a fixed curve and a looping clock through the same drawing function.
 */
import { type Point, type SegmentSubpath, trimAndDashPath } from "@document/world/geometry";
import { clamp01 } from "@ground/basics";
import { type PathOverlayOptions, traceSegmentSubpaths } from "@picture/shape";
import { PATH_VISUALIZER_DEFAULTS, type PathVisualizerParams } from "../kinds/path-visualizer";
import { LABEL_FONT } from "../label-font";
import type { EffectParams } from "../registry/definition";
import { collectPathVertices, revealOrder } from "./vertices";

type Context = CanvasRenderingContext2D;

/** The parameters with the defaults wherever a value is of no use. */
function readParams(params: EffectParams): PathVisualizerParams {
  const read: Record<string, unknown> = { ...PATH_VISUALIZER_DEFAULTS };
  for (const [key, fallback] of Object.entries(PATH_VISUALIZER_DEFAULTS)) {
    const value = params[key];
    // A value counts only if it has the type of its default, so a stored "12" for a number is
    // dropped; keys without a default are never copied.
    if (typeof value === typeof fallback && value !== "" && !Number.isNaN(value)) read[key] = value;
  }
  return read as PathVisualizerParams;
}

/** Traces a mark of the given size around a point; false for one that shows nothing. */
export function traceMarkShape(context: Context, shape: string, { x, y }: Point, size: number): boolean {
  const half = size / 2;
  // Written as a negation so that a NaN size is refused along with zero and negative ones.
  if (shape === "none" || !(half > 0)) return false;
  context.beginPath();
  if (shape === "circle") context.arc(x, y, half, 0, 2 * Math.PI);
  else if (shape === "diamond") {
    // The diamond's corners reach beyond the half size: size 16 gives 10 instead of 8.
    const reach = 1.25 * half;
    context.moveTo(x, y - reach);
    context.lineTo(x + reach, y);
    context.lineTo(x, y + reach);
    context.lineTo(x - reach, y);
    context.closePath();
  } else context.rect(x - half, y - half, size, size);
  return true;
}

interface MarkLook {
  shape: string;
  size: number;
  fill: string;
  stroke: string;
  strokeWidth: number;
}

function drawMark(context: Context, at: Point, { shape, size, fill, stroke, strokeWidth }: MarkLook): void {
  if (!traceMarkShape(context, shape, at, size)) return;
  context.fillStyle = fill;
  context.fill();
  if (!(strokeWidth > 0)) return;
  context.strokeStyle = stroke;
  context.lineWidth = strokeWidth;
  context.stroke();
}

/** Draws a blueprint of an outline: its path, vertices, handles and coordinates. */
export function drawPathVisualizer(
  context: Context,
  subpaths: SegmentSubpath[],
  stored: EffectParams,
  { unit, progressOf, pathProgress, seed, labelScale }: PathOverlayOptions,
): void {
  const p = readParams(stored);
  const alpha = context.globalAlpha;
  // Starts from the caller's alpha each time, so opacities of successive parts don't multiply: 0.5
  // at 50 percent gives 0.25, whatever was set before.
  const withAlpha = (percent: number) => {
    context.globalAlpha = alpha * clamp01(percent / 100);
  };
  context.save();
  context.setLineDash([]);
  context.lineCap = "butt";
  context.lineJoin = "miter";

  if (p.pEnable && p.pWidth > 0 && subpaths.length) {
    const progress = p.pAnimate && p.aEnable ? clamp01(pathProgress) : 1;
    const shown = progress === 1 ? subpaths : trimAndDashPath(subpaths, { start: 0, end: progress }, null);
    if (progress > 0) {
      context.beginPath();
      traceSegmentSubpaths(context, shown);
      withAlpha(p.pOpacity);
      context.strokeStyle = p.pColor;
      context.lineWidth = p.pWidth * unit;
      context.stroke();
    }
  }

  const size = p.vSize * unit;
  // Points within half a mark's size become one vertex: vSize 16 at unit 0.5 gives size 8 and
  // tolerance 4. The lower bound keeps the tolerance positive when the size is zero.
  const vertices = collectPathVertices(subpaths, Math.max(size, 0.000001) / 2);
  const order = revealOrder(vertices.length, p.aOrder, seed);
  const shares = new Array<number>(vertices.length);
  // The order lists vertices by rank, while shares are looked up by vertex: reversed, three
  // vertices give [2, 1, 0], so rank 0 sets shares[2].
  for (const [rank, vertex] of order.entries()) shares[vertex] = p.aEnable ? clamp01(progressOf(rank)) : 1;

  if (p.hEnable) {
    withAlpha(p.hOpacity);
    for (const [index, { at, handles }] of vertices.entries()) {
      const share = shares[index];
      if (share <= 0) continue;
      // Both factors shorten the handle: length 50 at share 0.5 draws a quarter of the way to the
      // control point.
      const reach = (p.hLength / 100) * share;
      const cap = {
        shape: p.cStyle,
        size: p.cSize * unit * share,
        fill: p.cColor,
        stroke: p.cStrokeColor,
        strokeWidth: p.cStrokeWidth * unit,
      };
      for (const handle of handles) {
        const end = { x: at.x + (handle.x - at.x) * reach, y: at.y + (handle.y - at.y) * reach };
        if (p.hWidth > 0) {
          context.beginPath();
          context.moveTo(at.x, at.y);
          context.lineTo(end.x, end.y);
          context.strokeStyle = p.hColor;
          context.lineWidth = p.hWidth * unit;
          context.stroke();
        }
        drawMark(context, end, cap);
      }
    }
  }

  // Marks come after the handles to cover where their lines begin; a share of 0 gives size 0,
  // which draws nothing.
  withAlpha(p.vOpacity);
  for (const [index, { at }] of vertices.entries()) {
    drawMark(context, at, {
      shape: p.vStyle,
      size: size * shares[index],
      fill: p.vColor,
      stroke: p.vStrokeColor,
      strokeWidth: p.vStrokeWidth * unit,
    });
  }

  if (p.lEnable) {
    // Only the text is converted: at.x 30 with scale 2 and origin 7 reads 22, while the label
    // keeps its place on the canvas. A missing or zero scale counts as 1.
    const labels = vertices.map(({ at }, index) => ({
      at,
      share: shares[index],
      text: [p.originX + at.x / (labelScale?.x || 1), p.originY + at.y / (labelScale?.y || 1)]
        .map(Math.round)
        .join(","),
    }));
    drawLabels(context, labels, alpha, p.lColor, p.lSize * unit, Math.max(size / 2, 2 * unit), unit);
  }
  context.restore();
}

/** Writes the coordinates beside their vertices, leaving out what would lie over others. */
function drawLabels(
  context: Context,
  labels: readonly { at: Point; share: number; text: string }[],
  alpha: number,
  color: string,
  size: number,
  offset: number,
  unit: number,
): void {
  // The font must be set before measureText, whose width decides which labels collide.
  context.font = `400 ${size}px ${LABEL_FONT}`;
  context.textAlign = "left";
  context.textBaseline = "alphabetic";
  context.fillStyle = color;
  const room = 2 * unit;
  const written: { left: number; top: number; right: number; bottom: number }[] = [];
  for (const { at, share, text } of labels) {
    // Skipped before its box is stored, so a label not yet revealed takes no room from others.
    if (share <= 0) continue;
    const x = at.x + offset + 7 * unit;
    const y = at.y - offset - 9 * unit;
    const box = {
      left: x - room,
      top: y - 0.8 * size - room,
      right: x + context.measureText(text).width + room,
      bottom: y + 0.2 * size + room,
    };
    // Earlier labels win, and boxes that merely touch don't count as overlapping.
    const isTaken = written.some(
      (other) =>
        box.left < other.right && box.right > other.left && box.top < other.bottom && box.bottom > other.top,
    );
    if (isTaken) continue;
    written.push(box);
    context.globalAlpha = alpha * share;
    context.fillText(text, x, y);
  }
}

const LOOP_SECONDS = 3;

/** The effect on a sample curve, as the picker shows it. */
export function previewPathVisualizer(
  context: Context,
  params: EffectParams,
  w: number,
  h: number,
  seconds: number,
): void {
  const curve = (x1: number, y1: number, x2: number, y2: number, x: number, y: number) =>
    ({ k: "C", x1: x1 * w, y1: y1 * h, x2: x2 * w, y2: y2 * h, x: x * w, y: y * h }) as const;
  const sample: SegmentSubpath[] = [
    {
      x: 0.14 * w,
      y: 0.7 * h,
      segs: [curve(0.26, 0.14, 0.42, 0.14, 0.5, 0.46), curve(0.58, 0.78, 0.74, 0.86, 0.86, 0.3)],
      closed: false,
    },
  ];
  const unit = Math.min(w, h) / 220;
  const { sourceOpacity, aEnable, aStagger } = readParams(params);
  if (sourceOpacity > 0) {
    // The stroke's alpha must be undone here, since drawPathVisualizer takes the current alpha as
    // its base.
    context.save();
    context.beginPath();
    traceSegmentSubpaths(context, sample);
    context.globalAlpha = clamp01(sourceOpacity / 100);
    context.strokeStyle = "#7a7a7a";
    context.lineWidth = 6 * unit;
    context.lineCap = "round";
    context.stroke();
    context.restore();
  }
  const phase = (seconds % LOOP_SECONDS) / LOOP_SECONDS;
  // With animation on, the reveal ends at 0.6 of the loop, 1.8 of 3 seconds, and the finished
  // drawing stays for the rest.
  const reveal = (at: number) => (aEnable ? clamp01(at / 0.6) : 1);
  drawPathVisualizer(
    context,
    sample,
    { ...params, originX: 0, originY: 0 },
    {
      unit,
      // The stagger counts thirtieths of a second, turned into a share of the loop: rank 2 with
      // stagger 9 waits 0.6 seconds, or 0.2, so phase 0.5 gives (0.5 - 0.2) / 0.6 = 0.5.
      progressOf: (rank) => reveal(phase - (rank * aStagger) / 30 / LOOP_SECONDS),
      pathProgress: reveal(phase),
      seed: 1,
    },
  );
}
