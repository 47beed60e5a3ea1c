import { noteBackdropReading, noteBoundDrawing } from "./bound";
import { canvasScaleOf, type DrawContext } from "./style";

/** What lies beneath a layer's box, blurred. The rectangle is in device pixels. */
export interface CapturedBackdrop {
  canvas: HTMLCanvasElement | OffscreenCanvas;
  x: number;
  y: number;
  w: number;
  h: number;
  sigma: number;
}

let scratch: OffscreenCanvas | null = null;
let beneath: OffscreenCanvas | null = null;

type Canvas = DrawContext["canvas"];
/** Draws what lies behind a canvas, in that canvas's pixels. */
export type DrawBehind = (ctx: DrawContext) => void;
const behind = new WeakMap<Canvas, DrawBehind>();

/** Draws all that is seen at a canvas's place so far. */
export function drawWithBehind(ctx: DrawContext, canvas: Canvas): void {
  noteBackdropReading();
  ctx.save();
  behind.get(canvas)?.(ctx);
  ctx.restore();
  ctx.drawImage(canvas, 0, 0);
}

/**
 * A layer that is drawn on a canvas of its own still frosts what lies behind it. Until the returned function is called,
 * `draw` tells what that is.
 */
export function setBehind(canvas: Canvas, draw: DrawBehind): () => void {
  const before = behind.get(canvas);
  behind.set(canvas, draw);
  return () => void (before ? behind.set(canvas, before) : behind.delete(canvas));
}

/**
 * Copies and blurs what has been drawn so far under the box (0, 0, width, height) of the current space. The
 * result is shared: paint it before the next capture.
 */
export function captureBlurredBackdrop(
  ctx: DrawContext,
  width: number,
  height: number,
  radius: number,
): CapturedBackdrop | null {
  if (!(radius > 0) || !(width > 0) || !(height > 0)) return null;
  noteBoundDrawing();
  noteBackdropReading();
  const { a, b, c, d, e, f } = ctx.getTransform();
  const xs = [e, e + a * width, e + c * height, e + a * width + c * height];
  const ys = [f, f + b * width, f + d * height, f + b * width + d * height];
  const x = Math.max(0, Math.floor(Math.min(...xs)));
  const y = Math.max(0, Math.floor(Math.min(...ys)));
  const w = Math.min(ctx.canvas.width, Math.ceil(Math.max(...xs))) - x;
  const h = Math.min(ctx.canvas.height, Math.ceil(Math.max(...ys))) - y;
  if (w < 1 || h < 1) return null;

  const sigma = radius * canvasScaleOf(ctx);
  // The blur reads beyond the box, else its edge would darken.
  const margin = Math.ceil(3 * sigma) + 2;
  scratch ??= new OffscreenCanvas(1, 1);
  scratch.width = w + 2 * margin;
  scratch.height = h + 2 * margin;
  const target = scratch.getContext("2d");
  if (!target) return null;
  let seen: Canvas = ctx.canvas;
  let [left, top] = [margin - x, margin - y];
  if (behind.has(seen)) {
    beneath ??= new OffscreenCanvas(1, 1);
    beneath.width = scratch.width;
    beneath.height = scratch.height;
    const all = beneath.getContext("2d")!;
    all.translate(left, top);
    drawWithBehind(all, seen);
    [seen, left, top] = [beneath, 0, 0];
  }
  target.filter = `blur(${sigma}px)`;
  target.drawImage(seen, left, top);
  target.filter = "none";
  // Blurring lets the rim fade out; drawn over itself it becomes opaque again.
  for (let i = 0; i < 5; i++) target.drawImage(scratch, 0, 0);
  return { canvas: scratch, x: x - margin, y: y - margin, w: scratch.width, h: scratch.height, sigma };
}

/** Draws a captured backdrop back to its place, inside the current path. */
export function paintCapturedBackdrop(
  ctx: DrawContext,
  backdrop: CapturedBackdrop,
  rule: CanvasFillRule = "nonzero",
): void {
  ctx.save();
  ctx.clip(rule);
  ctx.setTransform(1, 0, 0, 1, 0, 0);
  ctx.globalCompositeOperation = "source-over";
  ctx.filter = "none";
  // Under an opaque layer it replaces what it was taken from instead of lying over it.
  if (ctx.globalAlpha >= 0.999) ctx.clearRect(backdrop.x, backdrop.y, backdrop.w, backdrop.h);
  ctx.drawImage(backdrop.canvas, backdrop.x, backdrop.y);
  ctx.restore();
}
