import { canvasScaleOf, type DrawContext } from "./style";

/** Blur and offsets in device pixels: canvas shadows follow no transformation. */
export interface CanvasShadow {
  color: string;
  blur: number;
  ox: number;
  oy: number;
}

/** Adds an outline to the current path, which has been begun. */
export type TracePath = (ctx: DrawContext) => void;

/**
 * Draws the shadow of a path and not the path. The path itself is filled far off the canvas, and its shadow is
 * thrown back to where the path belongs.
 */
export function drawOffsetShadow(
  ctx: DrawContext,
  trace: TracePath,
  box: { w: number; h: number },
  shadow: CanvasShadow,
  fillRule: CanvasFillRule = "nonzero",
): void {
  const { a, b, c, d } = ctx.getTransform();
  const determinant = a * d - b * c;
  if (!determinant) return;
  const distance =
    2 * (ctx.canvas.width + ctx.canvas.height) +
    (box.w + box.h) * 2 * canvasScaleOf(ctx) +
    4 * shadow.blur +
    1000;
  ctx.save();
  ctx.translate((-distance * d) / determinant, (distance * b) / determinant);
  ctx.shadowColor = shadow.color;
  ctx.shadowBlur = Math.max(0, shadow.blur);
  ctx.shadowOffsetX = shadow.ox + distance;
  ctx.shadowOffsetY = shadow.oy;
  ctx.fillStyle = shadow.color;
  ctx.beginPath();
  trace(ctx);
  ctx.fill(fillRule);
  ctx.restore();
}

/** Draws the shadow that the rim of `hole` throws into it, inside `clip` only. */
export function drawClippedShadow(
  ctx: DrawContext,
  clip: TracePath,
  hole: TracePath,
  box: { x: number; y: number; w: number; h: number },
  shadow: CanvasShadow,
  clipRule: CanvasFillRule = "nonzero",
): void {
  // Far enough out that the outer edge of the frame around the hole never shows.
  const reach =
    (Math.abs(shadow.ox) + Math.abs(shadow.oy) + 3 * shadow.blur) / canvasScaleOf(ctx) + box.w + box.h + 4;
  ctx.save();
  ctx.beginPath();
  clip(ctx);
  ctx.clip(clipRule);
  drawOffsetShadow(
    ctx,
    (target) => {
      target.rect(box.x - reach, box.y - reach, box.w + 2 * reach, box.h + 2 * reach);
      hole(target);
    },
    { w: box.w + 2 * reach, h: box.h + 2 * reach },
    shadow,
    "evenodd",
  );
  ctx.restore();
}
