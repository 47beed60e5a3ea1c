import type { Point } from "./matrix";
import { readPathText } from "./path-text";

/** One stretch of an outline; it starts where the previous one ended. */
export type PathSegment =
  | { k: "L"; x: number; y: number }
  | { k: "Q"; x1: number; y1: number; x: number; y: number }
  | { k: "C"; x1: number; y1: number; x2: number; y2: number; x: number; y: number };

/** The form that measuring, trimming and drawing use. A closed outline's straight closing line is not listed. */
export interface SegmentSubpath {
  x: number;
  y: number;
  segs: PathSegment[];
  closed: boolean;
}

/** Reads what can be read; a fault ends the reading without a word. */
export function parseSvgPathSegments(text: string): SegmentSubpath[] {
  const subpaths: SegmentSubpath[] = [];
  let segs: PathSegment[] = [];
  readPathText(text, {
    move(x, y) {
      segs = [];
      subpaths.push({ x, y, segs, closed: false });
    },
    line: (x, y) => segs.push({ k: "L", x, y }),
    quadratic: (x1, y1, x, y) => segs.push({ k: "Q", x1, y1, x, y }),
    cubic: (x1, y1, x2, y2, x, y) => segs.push({ k: "C", x1, y1, x2, y2, x, y }),
    close() {
      subpaths[subpaths.length - 1].closed = true;
    },
  });
  return subpaths;
}

export function pointOnSegment(x0: number, y0: number, seg: PathSegment, t: number): Point {
  const s = 1 - t;
  if (seg.k === "L") return { x: s * x0 + t * seg.x, y: s * y0 + t * seg.y };
  if (seg.k === "Q") {
    const a = s * s;
    const b = 2 * s * t;
    const c = t * t;
    return { x: a * x0 + b * seg.x1 + c * seg.x, y: a * y0 + b * seg.y1 + c * seg.y };
  }
  const a = s * s * s;
  const b = 3 * s * s * t;
  const c = 3 * s * t * t;
  const d = t * t * t;
  return {
    x: a * x0 + b * seg.x1 + c * seg.x2 + d * seg.x,
    y: a * y0 + b * seg.y1 + c * seg.y2 + d * seg.y,
  };
}

/** The exact derivative; its length is the speed at `t`. */
export function segmentDerivative(x0: number, y0: number, seg: PathSegment, t: number): Point {
  const s = 1 - t;
  if (seg.k === "L") return { x: seg.x - x0, y: seg.y - y0 };
  if (seg.k === "Q")
    return {
      x: 2 * s * (seg.x1 - x0) + 2 * t * (seg.x - seg.x1),
      y: 2 * s * (seg.y1 - y0) + 2 * t * (seg.y - seg.y1),
    };
  const a = 3 * s * s;
  const b = 6 * s * t;
  const c = 3 * t * t;
  return {
    x: a * (seg.x1 - x0) + b * (seg.x2 - seg.x1) + c * (seg.x - seg.x2),
    y: a * (seg.y1 - y0) + b * (seg.y2 - seg.y1) + c * (seg.y - seg.y2),
  };
}

/** The direction at `t`, also where a control point lies on its vertex and the derivative vanishes. */
export function segmentTangent(x0: number, y0: number, seg: PathSegment, t: number): Point {
  const direction = segmentDerivative(x0, y0, seg, t);
  if (Math.hypot(direction.x, direction.y) > 1e-9) return direction;
  const before = pointOnSegment(x0, y0, seg, Math.max(0, t - 0.001));
  const after = pointOnSegment(x0, y0, seg, Math.min(1, t + 0.001));
  return { x: after.x - before.x, y: after.y - before.y };
}

/** The control points of the part from 0 to `t` of a Bézier curve. */
function firstPart(points: Point[], t: number): Point[] {
  const part = [points[0]];
  let row = points;
  while (row.length > 1) {
    row = row.slice(1).map((p, i) => ({
      x: (1 - t) * row[i].x + t * p.x,
      y: (1 - t) * row[i].y + t * p.y,
    }));
    part.push(row[0]);
  }
  return part;
}

export function sliceSegment(
  x0: number,
  y0: number,
  seg: PathSegment,
  t0: number,
  t1: number,
): { x: number; y: number; seg: PathSegment } {
  if (seg.k === "L") {
    const from = pointOnSegment(x0, y0, seg, t0);
    return { ...from, seg: { k: "L", ...pointOnSegment(x0, y0, seg, t1) } };
  }
  const points = [
    { x: x0, y: y0 },
    { x: seg.x1, y: seg.y1 },
  ];
  if (seg.k === "C") points.push({ x: seg.x2, y: seg.y2 });
  points.push({ x: seg.x, y: seg.y });
  const head = firstPart(points, t1);
  const [start, p1, p2, p3] = t1 === 0 ? head : firstPart(head.reverse(), 1 - t0 / t1).reverse();
  return seg.k === "Q"
    ? { ...start, seg: { k: "Q", x1: p1.x, y1: p1.y, x: p2.x, y: p2.y } }
    : { ...start, seg: { k: "C", x1: p1.x, y1: p1.y, x2: p2.x, y2: p2.y, x: p3.x, y: p3.y } };
}

/** The same outline, drawn the other way. */
export function reverseSegmentSubpath({ x, y, segs, closed }: SegmentSubpath): SegmentSubpath {
  const reversed: PathSegment[] = [];
  for (let i = segs.length - 1; i >= 0; i--) {
    const seg = segs[i];
    const end = i > 0 ? segs[i - 1] : { x, y };
    reversed.push(
      seg.k === "C"
        ? { k: "C", x1: seg.x2, y1: seg.y2, x2: seg.x1, y2: seg.y1, x: end.x, y: end.y }
        : { ...seg, x: end.x, y: end.y },
    );
  }
  const start = segs.at(-1) ?? { x, y };
  return { x: start.x, y: start.y, segs: reversed, closed };
}
