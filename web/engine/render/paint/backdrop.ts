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
  target.filter = `blur(${sigma}px)`;
  target.drawImage(ctx.canvas, margin - x, margin - y);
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
