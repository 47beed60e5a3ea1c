/*
 * Builds simple paths and draws them on a canvas. Both drawing functions set their colour, opacity
 * and glow anew at each call, and strokePath its width, cap and dash too, so nothing leaks from
 * one mark to the next; the line join stays as the caller left it.
 */
import type { Point } from "./regions";

type Context = OffscreenCanvasRenderingContext2D;

export interface Stroke {
  color: string | CanvasGradient;
  width: number;
  opacity: number;
  /** The blur of a light around it, in its own colour. */
  glow?: { size: number; color: string };
  dash?: readonly number[];
  dashOffset?: number;
  cap?: CanvasLineCap;
}

/**
 * A blur of 0 with no offset draws no shadow, so the old shadow colour may stay.
 */
export function shine(ctx: Context, glow: Stroke["glow"]): void {
  ctx.shadowBlur = glow?.size ?? 0;
  if (glow) ctx.shadowColor = glow.color;
}

export function strokePath(ctx: Context, path: Path2D, stroke: Stroke): void {
  ctx.strokeStyle = stroke.color;
  ctx.lineWidth = stroke.width;
  ctx.globalAlpha = stroke.opacity;
  ctx.lineCap = stroke.cap ?? "butt";
  // An empty list makes the line solid again.
  ctx.setLineDash([...(stroke.dash ?? [])]);
  ctx.lineDashOffset = stroke.dashOffset ?? 0;
  shine(ctx, stroke.glow);
  ctx.stroke(path);
}

export function fillPath(
  ctx: Context,
  path: Path2D,
  color: string,
  opacity: number,
  glow?: Stroke["glow"],
): void {
  ctx.fillStyle = color;
  ctx.globalAlpha = opacity;
  shine(ctx, glow);
  ctx.fill(path);
}

export function linePath(...points: readonly Point[]): Path2D {
  const path = new Path2D();
  // On an empty path the first lineTo only sets the starting point, so no moveTo is needed.
  for (const [x, y] of points) path.lineTo(x, y);
  return path;
}

export function closedPath(...points: readonly Point[]): Path2D {
  const path = linePath(...points);
  path.closePath();
  return path;
}

export function ellipsePath(x: number, y: number, radiusX: number, radiusY = radiusX): Path2D {
  const path = new Path2D();
  // A negative radius would throw.
  path.ellipse(x, y, Math.max(0, radiusX), Math.max(0, radiusY), 0, 0, 2 * Math.PI);
  return path;
}

export function boxPath(x: number, y: number, width: number, height: number, corner = 0): Path2D {
  const path = new Path2D();
  path.roundRect(x, y, width, height, Math.max(0, corner));
  return path;
}
