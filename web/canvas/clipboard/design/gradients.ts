/*
 * Turns the points of a gradient, given as shares of the layer's box, into a position, a scale and
 * a rotation. Linear and angular gradients get their turn from a direction between points, while
 * radial ones are never turned.
 */
import { PaintKind } from "@document/world/core";
import type { DesignNode, DesignPaint, GradientStop, Pair } from "./nodes";
import { numberOr, round } from "./numbers";

const SMALLEST_SCALE = 0.0001;
const DEGREES = 180 / Math.PI;
const angleOf = (x: number, y: number) => round(Math.atan2(y, x) * DEGREES, 3);
/**
 * A length below 0.00005 rounds to 0 and is replaced, so the gradient doesn't collapse.
 */
const scaleOf = (length: number) => round(length, 4) || SMALLEST_SCALE;

/** How the document places and turns a gradient. */
export function gradientFields(
  paint: Extract<DesignPaint, { stops: readonly GradientStop[] }>,
  { w, h }: DesignNode,
): Record<string, unknown> {
  const at = ([x, y]: Pair) => ({ x: round(x, 4), y: round(y, 4) });
  if (paint.type === "linear") {
    const from = paint.from ?? [0, 0];
    const to = paint.to ?? [1, 0];
    // From 0, 1 to 1, 0 gives the middle 0.5, 0.5, a scale of 1.4142 and −45 degrees.
    const [dx, dy] = [to[0] - from[0], to[1] - from[1]];
    return {
      Paint: PaintKind.LINEAR_GRADIENT,
      Position: at([from[0] + dx / 2, from[1] + dy / 2]),
      Scale: { x: scaleOf(Math.hypot(dx, dy)), y: 1 },
      Rotation: angleOf(dx, dy),
    };
  }
  const centre = paint.centre ?? [0.5, 0.5];
  if (paint.type === "angular") {
    // The ends are points, so the centre is taken off to get half axes; doubling them gives the
    // full width.
    const [rx, ry] = [paint.rxEnd ?? [1, 0.5], paint.ryEnd ?? [0.5, 1]].map(
      ([x, y]) => [x - centre[0], y - centre[1]] as const,
    );
    return {
      Paint: PaintKind.ANGULAR_GRADIENT,
      Position: at(centre),
      Scale: { x: scaleOf(2 * Math.hypot(...rx!)), y: scaleOf(2 * Math.hypot(...ry!)) },
      Rotation: angleOf(...rx!),
    };
  }
  // The radius is in the layer's units: 50 in a box of 200 by 100 gives scales 0.5 and 1.
  const across = 2 * numberOr(paint.radius);
  return {
    Paint: PaintKind.RADIAL_GRADIENT,
    Position: at(centre),
    Scale: { x: round(across / Math.max(1, w), 4), y: round(across / Math.max(1, h), 4) },
    Rotation: 0,
  };
}
