import type { Point } from "@ground/basics";

/** Maps (x, y) to (a x + c y + e, b x + d y + f). */
export interface Affine {
  a: number;
  b: number;
  c: number;
  d: number;
  e: number;
  f: number;
}
export type { Point };
export interface Bounds {
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
}
/** The corners (0, 0), (w, 0), (w, h), (0, h) of a rectangle, after its transformation. */
export type Quad = [Point, Point, Point, Point];

/** Angles in degrees. `skewY` is always 0; it is there so that the record covers every transform field. */
export interface AffineParts {
  x: number;
  y: number;
  rotation: number;
  scaleX: number;
  scaleY: number;
  skewX: number;
  skewY: number;
}

const DEGENERATE = 1e-12;
const radians = (degrees: number) => (degrees * Math.PI) / 180;
const degrees = (angle: number) => (angle * 180) / Math.PI;

/** As positions and angles are written into the document. */
export const twoDecimals = (value: number): number => Math.round(value * 100) / 100;

export const identityAffine = (): Affine => ({ a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 });

/** m × n: n is applied first. */
export function multiplyAffine(m: Affine, n: Affine): Affine {
  return {
    a: m.a * n.a + m.c * n.b,
    b: m.b * n.a + m.d * n.b,
    c: m.a * n.c + m.c * n.d,
    d: m.b * n.c + m.d * n.d,
    e: m.e + m.a * n.e + m.c * n.f,
    f: m.f + m.b * n.e + m.d * n.f,
  };
}

/** Whether it only moves things. */
export const isTranslation = ({ a, b, c, d }: Affine): boolean => a === 1 && b === 0 && c === 0 && d === 1;

export const translationAffine = (x: number, y: number): Affine => ({ a: 1, b: 0, c: 0, d: 1, e: x, f: y });

export function rotationAffine(angleDegrees: number): Affine {
  const cos = Math.cos(radians(angleDegrees));
  const sin = Math.sin(radians(angleDegrees));
  return { a: cos, b: sin, c: -sin, d: cos, e: 0, f: 0 };
}

export const scaleAffine = (sx: number, sy: number): Affine => ({ a: sx, b: 0, c: 0, d: sy, e: 0, f: 0 });

export const skewAffine = (skewXDegrees: number, skewYDegrees: number): Affine => ({
  a: 1,
  b: Math.tan(radians(skewYDegrees)),
  c: Math.tan(radians(skewXDegrees)),
  d: 1,
  e: 0,
  f: 0,
});

export const applyAffine = (m: Affine, x: number, y: number): Point => ({
  x: m.a * x + m.c * y + m.e,
  y: m.b * x + m.d * y + m.f,
});

/** A singular matrix gives entries that are not finite; test the determinant where that can happen. */
export function invertAffine({ a, b, c, d, e, f }: Affine): Affine {
  const det = a * d - b * c;
  return {
    a: d / det,
    b: -b / det,
    c: -c / det,
    d: a / det,
    e: (c * f - d * e) / det,
    f: (b * e - a * f) / det,
  };
}

export const transformedRectQuad = (m: Affine, w: number, h: number): Quad => [
  applyAffine(m, 0, 0),
  applyAffine(m, w, 0),
  applyAffine(m, w, h),
  applyAffine(m, 0, h),
];

/** The mean of its corners. */
export const quadCentroid = ([p, q, r, s]: Quad): Point => ({
  x: (p.x + q.x + r.x + s.x) / 4,
  y: (p.y + q.y + r.y + s.y) / 4,
});

export function transformedRectBounds(m: Affine, w: number, h: number): Bounds {
  const [p, q, r, s] = transformedRectQuad(m, w, h);
  return {
    minX: Math.min(p.x, q.x, r.x, s.x),
    minY: Math.min(p.y, q.y, r.y, s.y),
    maxX: Math.max(p.x, q.x, r.x, s.x),
    maxY: Math.max(p.y, q.y, r.y, s.y),
  };
}

/** Bounds that only touch overlap. */
export const boundsOverlap = (p: Bounds, q: Bounds) =>
  !(p.maxX < q.minX || p.minX > q.maxX || p.maxY < q.minY || p.minY > q.maxY);

export function pointInQuad(x: number, y: number, quad: Quad): boolean {
  let inside = false;
  for (let i = 0, j = 3; i < 4; j = i++) {
    const p = quad[i];
    const q = quad[j];
    if (p.y > y !== q.y > y && x < ((q.x - p.x) * (y - p.y)) / (q.y - p.y) + p.x) inside = !inside;
  }
  return inside;
}

/** The sign tells on which side of the line a-b the point c lies. */
export const orientation = (ax: number, ay: number, bx: number, by: number, cx: number, cy: number) =>
  (bx - ax) * (cy - ay) - (by - ay) * (cx - ax);

const withinBox = (p: Point, a: Point, b: Point) =>
  p.x >= Math.min(a.x, b.x) &&
  p.x <= Math.max(a.x, b.x) &&
  p.y >= Math.min(a.y, b.y) &&
  p.y <= Math.max(a.y, b.y);

/** Touching segments and collinear overlaps count. */
export function segmentsIntersect(p1: Point, p2: Point, q1: Point, q2: Point): boolean {
  const o1 = orientation(p1.x, p1.y, p2.x, p2.y, q1.x, q1.y);
  const o2 = orientation(p1.x, p1.y, p2.x, p2.y, q2.x, q2.y);
  const o3 = orientation(q1.x, q1.y, q2.x, q2.y, p1.x, p1.y);
  const o4 = orientation(q1.x, q1.y, q2.x, q2.y, p2.x, p2.y);
  if (((o1 > 0 && o2 < 0) || (o1 < 0 && o2 > 0)) && ((o3 > 0 && o4 < 0) || (o3 < 0 && o4 > 0))) return true;
  return (
    (o1 === 0 && withinBox(q1, p1, p2)) ||
    (o2 === 0 && withinBox(q2, p1, p2)) ||
    (o3 === 0 && withinBox(p1, q1, q2)) ||
    (o4 === 0 && withinBox(p2, q1, q2))
  );
}

export function quadsOverlap(q: Quad, r: Quad): boolean {
  if (q.some((p) => pointInQuad(p.x, p.y, r)) || r.some((p) => pointInQuad(p.x, p.y, q))) return true;
  return q.some((p, i) => r.some((s, j) => segmentsIntersect(p, q[(i + 1) % 4], s, r[(j + 1) % 4])));
}

/** Undoes translate × rotate × skew(skewX, 0) × scale. A mirror always ends up in the y scale. */
export function decomposeAffine({ a, b, c, d, e: x, f: y }: Affine): AffineParts {
  const scaleX = Math.hypot(a, b);
  if (scaleX < DEGENERATE)
    return { x, y, rotation: 0, scaleX: 0, scaleY: Math.hypot(c, d), skewX: 0, skewY: 0 };
  const u = a / scaleX;
  const v = b / scaleX;
  const along = u * c + v * d;
  const rotation = degrees(Math.atan2(v, u));
  const length = Math.hypot(c - u * along, d - v * along);
  if (length < DEGENERATE) return { x, y, rotation, scaleX, scaleY: 0, skewX: 0, skewY: 0 };
  const scaleY = a * d - b * c < 0 ? -length : length;
  return { x, y, rotation, scaleX, scaleY, skewX: degrees(Math.atan(along / scaleY)), skewY: 0 };
}
