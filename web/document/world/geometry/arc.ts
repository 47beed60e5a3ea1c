/*
 * Turns an elliptical arc given by its two ends into cubic Bézier pieces. The ends are moved into
 * the frame of the ellipse's axes, where the centre and the two end angles follow; the turn is
 * then cut into equal spans, one cubic for each. Equal ends give an empty list and a zero radius
 * gives a straight line, so a caller has to handle both kinds of segment.
 */
import type { PathSegment } from "./segments";

/** An SVG arc (endpoint form, rotation in degrees) as cubic pieces of a quarter turn at most. */
export function arcToCubicSegments(
  x0: number,
  y0: number,
  radiusX: number,
  radiusY: number,
  rotationDegrees: number,
  largeArc: boolean,
  sweep: boolean,
  x: number,
  y: number,
): PathSegment[] {
  if (x0 === x && y0 === y) return [];
  let rx = Math.abs(radiusX);
  let ry = Math.abs(radiusY);
  if (rx === 0 || ry === 0) return [{ k: "L", x, y }];

  const phi = (rotationDegrees * Math.PI) / 180;
  const cos = Math.cos(phi);
  const sin = Math.sin(phi);
  const halfX = (x0 - x) / 2;
  const halfY = (y0 - y) / 2;
  const ux = cos * halfX + sin * halfY;
  const uy = -sin * halfX + cos * halfY;

  // Radii too small to reach both ends grow until they do.
  const reach = (ux * ux) / (rx * rx) + (uy * uy) / (ry * ry);
  if (reach > 1) {
    rx *= Math.sqrt(reach);
    ry *= Math.sqrt(reach);
  }

  const across = rx * rx * uy * uy + ry * ry * ux * ux;
  // With grown radii the numerator is zero up to rounding, and Math.max keeps a tiny negative
  // value from turning the root into NaN. The sign picks one of the two possible centres.
  const factor =
    Math.sqrt(Math.max(0, (rx * rx * ry * ry - across) / across)) * (largeArc === sweep ? -1 : 1);
  const cx = (factor * rx * uy) / ry;
  const cy = (-factor * ry * ux) / rx;
  const centerX = cos * cx - sin * cy + (x0 + x) / 2;
  const centerY = sin * cx + cos * cy + (y0 + y) / 2;

  const first = { x: (ux - cx) / rx, y: (uy - cy) / ry };
  const last = { x: (-ux - cx) / rx, y: (-uy - cy) / ry };
  const start = Math.atan2(first.y, first.x);
  let turn = Math.atan2(first.x * last.y - first.y * last.x, first.x * last.x + first.y * last.y);
  if (!sweep && turn > 0) turn -= 2 * Math.PI;
  else if (sweep && turn < 0) turn += 2 * Math.PI;

  // The small subtraction keeps rounding from adding a piece: a half turn computed as 2.0000000001
  // quarters still gives two.
  const pieces = Math.max(1, Math.ceil(Math.abs(turn) / (Math.PI / 2) - 1e-9));
  const span = turn / pieces;
  const k = (4 / 3) * Math.tan(span / 4);
  const point = (angle: number) => ({
    x: centerX + cos * rx * Math.cos(angle) - sin * ry * Math.sin(angle),
    y: centerY + sin * rx * Math.cos(angle) + cos * ry * Math.sin(angle),
  });
  const derivative = (angle: number) => ({
    x: -cos * rx * Math.sin(angle) - sin * ry * Math.cos(angle),
    y: -sin * rx * Math.sin(angle) + cos * ry * Math.cos(angle),
  });

  const segments: PathSegment[] = [];
  for (let i = 0; i < pieces; i++) {
    const from = start + i * span;
    const to = from + span;
    // The given ends are used unchanged, so that rounding leaves no gap to the neighbouring
    // segments.
    const p = i === 0 ? { x: x0, y: y0 } : point(from);
    const q = i === pieces - 1 ? { x, y } : point(to);
    const dp = derivative(from);
    const dq = derivative(to);
    segments.push({
      k: "C",
      x1: p.x + k * dp.x,
      y1: p.y + k * dp.y,
      x2: q.x - k * dq.x,
      y2: q.y - k * dq.y,
      x: q.x,
      y: q.y,
    });
  }
  return segments;
}
