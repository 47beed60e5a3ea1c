import type { Bounds, Point } from "./matrix";
import { readPathText } from "./path-text";
import { type PathSegment, parseSvgPathSegments, type SegmentSubpath } from "./segments";

/**
 * A free-form shape: cubic segments only, in flat lists. `points` holds the start point and then six numbers
 * a segment (two control points, end point). A straight segment has its control points on its ends. A closed
 * subpath lists its closing segment, so that its last segment ends on the start point.
 */
export interface PathGeometry {
  subpaths: PathSubpath[];
}
export interface PathSubpath {
  closed: boolean;
  points: number[];
}

/** What the document stores of a drawn shape, as far as the geometry needs it. */
interface PathEntry {
  d: string;
  rule?: "nonzero" | "evenodd";
}

const JOIN_TOLERANCE = 1e-6;
const NEAREST_SAMPLES = 64;

export const segmentCount = (subpath: PathSubpath) => (subpath.points.length - 2) / 6;

export function vertexCount(subpath: PathSubpath): number {
  const segments = segmentCount(subpath);
  return subpath.closed && segments > 0 ? segments : segments + 1;
}

/** The eight numbers of one segment: start, controls, end. */
const curve = (subpath: PathSubpath, segment: number) => subpath.points.slice(segment * 6, segment * 6 + 8);

const isStraight = ([x0, y0, x1, y1, x2, y2, x, y]: number[]) =>
  x1 === x0 && y1 === y0 && x2 === x && y2 === y;

function addLine(points: number[], x: number, y: number) {
  points.push(points[points.length - 2], points[points.length - 1], x, y, x, y);
}

function addQuadratic(points: number[], qx: number, qy: number, x: number, y: number) {
  const x0 = points[points.length - 2];
  const y0 = points[points.length - 1];
  points.push(
    x0 + (2 / 3) * (qx - x0),
    y0 + (2 / 3) * (qy - y0),
    x + (2 / 3) * (qx - x),
    y + (2 / 3) * (qy - y),
    x,
    y,
  );
}

/** Closes the subpath in place, with a straight segment unless its end already lies on the start. */
export function closeSubpath(subpath: PathSubpath, startX: number, startY: number): void {
  const { points } = subpath;
  if (points.length > 2) {
    const last = points.length - 2;
    if (
      Math.abs(points[last] - startX) > JOIN_TOLERANCE ||
      Math.abs(points[last + 1] - startY) > JOIN_TOLERANCE
    ) {
      addLine(points, startX, startY);
    } else {
      points[last] = startX;
      points[last + 1] = startY;
    }
  }
  subpath.closed = true;
}

/** Never throws: a fault is told in `error`, and `geometry` holds what was read before it. */
export function parseSvgPathData(text: string): { geometry: PathGeometry; error: string | null } {
  const subpaths: PathSubpath[] = [];
  let points: number[] = [];
  const error = readPathText(text, {
    move(x, y) {
      points = [x, y];
      subpaths.push({ closed: false, points });
    },
    line: (x, y) => addLine(points, x, y),
    quadratic: (x1, y1, x, y) => addQuadratic(points, x1, y1, x, y),
    cubic: (x1, y1, x2, y2, x, y) => void points.push(x1, y1, x2, y2, x, y),
    close: () => closeSubpath(subpaths[subpaths.length - 1], points[0], points[1]),
  });
  return { geometry: { subpaths }, error };
}

/** SVG path data; stored keyframes use 6 decimals. */
export function serializeVectorPath({ subpaths }: PathGeometry, decimals = 2): string {
  const round = (value: number) => Number(value.toFixed(decimals)) + 0;
  const commands: string[] = [];
  for (const subpath of subpaths) {
    commands.push(`M${round(subpath.points[0])} ${round(subpath.points[1])}`);
    const segments = segmentCount(subpath);
    for (let i = 0; i < segments; i++) {
      const numbers = curve(subpath, i).map(round);
      const [x0, y0, , , , , x, y] = numbers;
      const straight = isStraight(numbers);
      // A closing line of no length is written, else the reader would miss its vertex.
      const implied = subpath.closed && i === segments - 1 && (x0 !== x || y0 !== y);
      if (!straight) commands.push(`C${numbers.slice(2).join(" ")}`);
      else if (!implied) commands.push(`L${x} ${y}`);
    }
    if (subpath.closed) commands.push("Z");
  }
  return commands.join(" ");
}

const cubicAt = (p0: number, p1: number, p2: number, p3: number, t: number) => {
  const s = 1 - t;
  return s * s * s * p0 + 3 * s * s * t * p1 + 3 * s * t * t * p2 + t * t * t * p3;
};

const curvePoint = ([x0, y0, x1, y1, x2, y2, x, y]: number[], t: number): Point => ({
  x: cubicAt(x0, x1, x2, x, t),
  y: cubicAt(y0, y1, y2, y, t),
});

/** Where a cubic turns along one axis, strictly between its ends. */
function turningPoints(p0: number, p1: number, p2: number, p3: number): number[] {
  const a = -p0 + 3 * p1 - 3 * p2 + p3;
  const b = 2 * (p0 - 2 * p1 + p2);
  const c = p1 - p0;
  let roots: number[];
  if (Math.abs(a) < 1e-12) {
    roots = Math.abs(b) < 1e-12 ? [] : [-c / b];
  } else {
    const discriminant = b * b - 4 * a * c;
    if (discriminant < 0) return [];
    const root = Math.sqrt(discriminant);
    roots = [(-b + root) / (2 * a), (-b - root) / (2 * a)];
  }
  return roots.filter((t) => t > 0 && t < 1);
}

/** The exact box of the drawn curve, not of its control points. */
export function getVectorPathBounds({ subpaths }: PathGeometry): Bounds | null {
  if (!subpaths.length) return null;
  const box = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity };
  const include = (x: number, y: number) => {
    box.minX = Math.min(box.minX, x);
    box.minY = Math.min(box.minY, y);
    box.maxX = Math.max(box.maxX, x);
    box.maxY = Math.max(box.maxY, y);
  };
  for (const subpath of subpaths) {
    include(subpath.points[0], subpath.points[1]);
    for (let i = 0; i < segmentCount(subpath); i++) {
      const numbers = curve(subpath, i);
      const [x0, y0, x1, y1, x2, y2, x, y] = numbers;
      include(x, y);
      if (isStraight(numbers)) continue;
      for (const t of [...turningPoints(x0, x1, x2, x), ...turningPoints(y0, y1, y2, y)]) {
        const point = curvePoint(numbers, t);
        include(point.x, point.y);
      }
    }
  }
  return box;
}

/** Joins the two segments that meet in the vertex; a subpath of two vertices stays as it is. */
export function deletePathVertex(subpath: PathSubpath, vertex: number): PathSubpath {
  const { points, closed } = subpath;
  const vertices = vertexCount(subpath);
  if (!(vertex >= 0 && vertex < vertices) || vertices <= 2) return subpath;
  if (!closed && vertex === 0) return { closed, points: points.slice(6) };
  if (!closed && vertex === vertices - 1) return { closed, points: points.slice(0, -6) };
  if (vertex > 0) {
    // Both controls around the vertex and the vertex itself go.
    const gone = vertex * 6 - 2;
    return { closed, points: [...points.slice(0, gone), ...points.slice(gone + 6)] };
  }
  // The start of a closed subpath: the next vertex becomes the start, and the last segment runs on to it.
  const rest = points.slice(6);
  return { closed, points: [...rest.slice(0, -4), ...points.slice(4, 8)] };
}

/** Both halves of a cubic, sharing the point at `t`. */
function splitCurve([x0, y0, x1, y1, x2, y2, x, y]: number[], t: number): number[] {
  const mix = (a: number, b: number) => (1 - t) * a + t * b;
  const ax = mix(x0, x1);
  const ay = mix(y0, y1);
  const bx = mix(x1, x2);
  const by = mix(y1, y2);
  const cx = mix(x2, x);
  const cy = mix(y2, y);
  const dx = mix(ax, bx);
  const dy = mix(ay, by);
  const ex = mix(bx, cx);
  const ey = mix(by, cy);
  return [x0, y0, ax, ay, dx, dy, mix(dx, ex), mix(dy, ey), ex, ey, cx, cy, x, y];
}

/** Splits the segment at `t`; a straight segment becomes two straight ones. */
export function insertPathVertex(subpath: PathSubpath, segment: number, t: number): PathSubpath {
  if (!(segment >= 0 && segment < segmentCount(subpath))) return subpath;
  const numbers = curve(subpath, segment);
  let halves = splitCurve(numbers, t);
  if (isStraight(numbers)) {
    const [x0, y0, , , , , x, y] = numbers;
    const middle = curvePoint(numbers, t);
    halves = [x0, y0];
    addLine(halves, middle.x, middle.y);
    addLine(halves, x, y);
  }
  const { points, closed } = subpath;
  return { closed, points: [...points.slice(0, segment * 6), ...halves, ...points.slice(segment * 6 + 8)] };
}

export const pointOnPath = (path: PathGeometry, subpath: number, segment: number, t: number): Point =>
  curvePoint(curve(path.subpaths[subpath], segment), t);

export interface NearestPathPoint {
  subpath: number;
  segment: number;
  t: number;
  distance: number;
}

export function findNearestPathPoint(path: PathGeometry, x: number, y: number): NearestPathPoint | null {
  let best: NearestPathPoint | null = null;
  path.subpaths.forEach((subpath, index) => {
    for (let segment = 0; segment < segmentCount(subpath); segment++) {
      const numbers = curve(subpath, segment);
      let t = 0;
      let distance = Infinity;
      const probe = (candidate: number) => {
        const point = curvePoint(numbers, candidate);
        const d = Math.hypot(point.x - x, point.y - y);
        if (d < distance) {
          distance = d;
          t = candidate;
        }
      };
      for (let i = 0; i <= NEAREST_SAMPLES; i++) probe(i / NEAREST_SAMPLES);
      const coarse = t;
      for (let k = -10; k <= 10; k++) probe(Math.min(1, Math.max(0, coarse + k / 10 / NEAREST_SAMPLES)));
      if (!best || distance < best.distance) best = { subpath: index, segment, t, distance };
    }
  });
  return best;
}

/** Between the chord and the control polygon, which enclose the true length. */
function estimateLength([x0, y0, x1, y1, x2, y2, x, y]: number[]): number {
  const polygon = Math.hypot(x1 - x0, y1 - y0) + Math.hypot(x2 - x1, y2 - y1) + Math.hypot(x - x2, y - y2);
  return (polygon + Math.hypot(x - x0, y - y0)) / 2;
}

/** Halves the longest segment again and again until there are `count`. */
export function subdivideSubpath(subpath: PathSubpath, count: number): PathSubpath {
  const segments = segmentCount(subpath);
  if (segments >= count) return subpath;
  if (!segments) {
    const points = [...subpath.points];
    while (points.length < 2 + count * 6) addLine(points, points[0], points[1]);
    return { closed: subpath.closed, points };
  }
  const curves = Array.from({ length: segments }, (_, i) => {
    const numbers = curve(subpath, i);
    return { numbers, length: estimateLength(numbers) };
  });
  while (curves.length < count) {
    let longest = 0;
    for (let i = 1; i < curves.length; i++) if (curves[i].length > curves[longest].length) longest = i;
    const halves = splitCurve(curves[longest].numbers, 0.5);
    curves.splice(
      longest,
      1,
      ...[halves.slice(0, 8), halves.slice(6)].map((numbers) => ({
        numbers,
        length: estimateLength(numbers),
      })),
    );
  }
  return {
    closed: subpath.closed,
    points: [subpath.points[0], subpath.points[1], ...curves.flatMap(({ numbers }) => numbers.slice(2))],
  };
}

type PathPair = [PathGeometry, PathGeometry];
const morphPairs = new WeakMap<PathGeometry, WeakMap<PathGeometry, PathPair | null>>();

/** Both paths with equally many segments, or null when their subpaths do not correspond. */
export function pairPathsForMorph(a: PathGeometry, b: PathGeometry): PathPair | null {
  let known = morphPairs.get(a);
  if (!known) morphPairs.set(a, (known = new WeakMap()));
  let pair = known.get(b);
  if (pair === undefined) known.set(b, (pair = makeMorphPair(a, b)));
  return pair;
}

function makeMorphPair(a: PathGeometry, b: PathGeometry): PathPair | null {
  if (a.subpaths.length !== b.subpaths.length) return null;
  if (a.subpaths.some((subpath, i) => subpath.closed !== b.subpaths[i].closed)) return null;
  const level = (own: PathGeometry, other: PathGeometry): PathGeometry => ({
    subpaths: own.subpaths.map((subpath, i) => subdivideSubpath(subpath, segmentCount(other.subpaths[i]))),
  });
  return [level(a, b), level(b, a)];
}

/** Paths that do not correspond change over at the end: the first one is held until then. */
export function interpolateVectorPaths(a: PathGeometry, b: PathGeometry, progress: number): PathGeometry {
  const pair = pairPathsForMorph(a, b);
  if (!pair) return progress < 1 ? a : b;
  return {
    subpaths: pair[0].subpaths.map(({ closed, points }, i) => {
      const target = pair[1].subpaths[i].points;
      return { closed, points: points.map((value, j) => (1 - progress) * value + progress * target[j]) };
    }),
  };
}

export function transformVectorPath(
  path: PathGeometry,
  sx: number,
  sy: number,
  tx: number,
  ty: number,
): PathGeometry {
  return {
    subpaths: path.subpaths.map(({ closed, points }) => ({
      closed,
      points: points.map((value, i) => (i % 2 ? value * sy + ty : value * sx + tx)),
    })),
  };
}

export function vectorPathToSegments(path: PathGeometry): SegmentSubpath[] {
  return path.subpaths.map((subpath) => {
    const segs: PathSegment[] = [];
    const segments = segmentCount(subpath);
    for (let i = 0; i < segments; i++) {
      const numbers = curve(subpath, i);
      const [, , x1, y1, x2, y2, x, y] = numbers;
      if (!isStraight(numbers)) segs.push({ k: "C", x1, y1, x2, y2, x, y });
      else if (!subpath.closed || i < segments - 1) segs.push({ k: "L", x, y });
    }
    return { x: subpath.points[0], y: subpath.points[1], segs, closed: subpath.closed };
  });
}

export function segmentsToVectorPath(subpaths: SegmentSubpath[]): PathGeometry {
  return {
    subpaths: subpaths.map(({ x, y, segs, closed }) => {
      const subpath: PathSubpath = { closed: false, points: [x, y] };
      for (const seg of segs) {
        if (seg.k === "L") addLine(subpath.points, seg.x, seg.y);
        else if (seg.k === "Q") addQuadratic(subpath.points, seg.x1, seg.y1, seg.x, seg.y);
        else subpath.points.push(seg.x1, seg.y1, seg.x2, seg.y2, seg.x, seg.y);
      }
      if (closed) closeSubpath(subpath, x, y);
      return subpath;
    }),
  };
}

/** Hands the subpaths of an edited path back to the entries they came from, each with its fill rule. */
export function compoundPathEntries(value: { paths: PathEntry[] }, path: PathGeometry): PathEntry[] {
  if (!value.paths.length) return [{ d: serializeVectorPath(path) }];
  let next = 0;
  const entries = value.paths.map(({ d, rule }): PathEntry => {
    const count = parseSvgPathSegments(d).length;
    const own = serializeVectorPath({ subpaths: path.subpaths.slice(next, next + count) });
    next += count;
    return rule === undefined ? { d: own } : { d: own, rule };
  });
  const rest = path.subpaths.slice(next);
  if (rest.length) {
    const last = entries[entries.length - 1];
    last.d = `${last.d} ${serializeVectorPath({ subpaths: rest })}`.trim();
  }
  return entries;
}
