/*
 * Measures outlines by arc length and uses those distances to place points, trim and dash. A
 * subpath becomes a list of pieces, each with a table from parameter to length; lookups search the
 * running starts of the pieces first and then the table. Trimming and dashing work on intervals of
 * distance along a subpath, which are intersected and only at the end cut back into segments. The
 * crossing test stands apart: it flattens curves to short edges and compares those that share a
 * grid cell.
 */
import { clamp } from "@ground/basics";
import { orientation, type Point } from "./matrix";
import {
  type PathSegment,
  pointOnSegment,
  type SegmentSubpath,
  segmentDerivative,
  segmentTangent,
  sliceSegment,
} from "./segments";

export interface PathMeasure {
  length: number;
  closed: boolean;
  /** The point at a distance from the start, and the direction there in radians. */
  at(distance: number): Point & { angle: number };
  /** The distance of a place given by segment and parameter. */
  locate(segment: number, t: number): number;
  /** The distance of the place closest to a point. */
  nearest(x: number, y: number): number;
}

/** A part of the whole outline, in fractions of its length. */
export interface TrimWindow {
  start?: number;
  end?: number;
  offset?: number;
}

/** `table[k]` is the arc length up to parameter k / (table.length - 1). */
interface Piece {
  x0: number;
  y0: number;
  seg: PathSegment;
  len: number;
  table: number[];
}
/**
 * Mostly distances along one subpath; trimWindows gives fractions of the whole outline instead. An
 * end beyond the subpath's length means that the range goes on over the start.
 */
type Interval = [from: number, to: number];

const TABLE_STEPS = 32;
/**
 * One tolerance for coordinates, distances and fractions alike.
 */
const EPSILON = 1e-9;
const MAX_REPEATS = 10_000;
/**
 * Distance of the outer sample points from the middle of a step, as a share of the step, in
 * three-point Gauss-Legendre integration.
 */
const GAUSS_OFFSET = Math.sqrt(3 / 5) / 2;

/**
 * NaN and infinities take the fallback too, not only undefined.
 */
const finite = (value: number | undefined, fallback: number) => (Number.isFinite(value) ? value! : fallback);

function measurePiece(x0: number, y0: number, seg: PathSegment): Piece {
  if (seg.k === "L") {
    const len = Math.hypot(seg.x - x0, seg.y - y0);
    // Length grows evenly along a line, so two entries are exact.
    return { x0, y0, seg, len, table: [0, len] };
  }
  const speed = (t: number) => {
    const derivative = segmentDerivative(x0, y0, seg, t);
    return Math.hypot(derivative.x, derivative.y);
  };
  const table = [0];
  const step = 1 / TABLE_STEPS;
  for (let k = 0; k < TABLE_STEPS; k++) {
    const middle = (k + 0.5) * step;
    const around = speed(middle - GAUSS_OFFSET * step) + speed(middle + GAUSS_OFFSET * step);
    // The weights 5, 8 and 5 add up to 18, so a constant speed of 64 adds 64 / 32 = 2 in each
    // step.
    table.push(table[k] + (step * (5 * around + 8 * speed(middle))) / 18);
  }
  return { x0, y0, seg, len: table[TABLE_STEPS], table };
}

/** One piece a segment, and one more for the closing line that a closed subpath leaves unsaid. */
function measurePieces({ x, y, segs, closed }: SegmentSubpath): Piece[] {
  const pieces: Piece[] = [];
  let x0 = x;
  let y0 = y;
  for (const seg of segs) {
    pieces.push(measurePiece(x0, y0, seg));
    x0 = seg.x;
    y0 = seg.y;
  }
  // An outline that already returns to its start gets no closing piece, as that would have no
  // length and no direction.
  if (closed && (Math.abs(x0 - x) > EPSILON || Math.abs(y0 - y) > EPSILON))
    pieces.push(measurePiece(x0, y0, { k: "L", x, y }));
  return pieces;
}

function parameterAt({ table, len }: Piece, distance: number): number {
  if (distance <= 0 || len <= 0) return 0;
  if (distance >= len) return 1;
  let low = 0;
  let high = table.length - 1;
  // Keeps table[low] <= distance < table[high], so the division below is never by zero. In a
  // line's table [0, 100], distance 25 gives parameter 0.25.
  while (high - low > 1) {
    const middle = (low + high) >> 1;
    if (table[middle] <= distance) low = middle;
    else high = middle;
  }
  return (low + (distance - table[low]) / (table[high] - table[low])) / (table.length - 1);
}

export function createPathMeasure(subpath: SegmentSubpath): PathMeasure {
  const pieces = measurePieces(subpath);
  const starts: number[] = [];
  let length = 0;
  for (const piece of pieces) {
    starts.push(length);
    length += piece.len;
  }

  // Needs at least one piece; callers deal with an empty subpath first. A distance right on a
  // joint belongs to the later piece, so the angle at a corner is that of the side that follows.
  const place = (distance: number) => {
    const clamped = clamp(distance, 0, length);
    let low = 0;
    let high = pieces.length;
    while (high - low > 1) {
      const middle = (low + high) >> 1;
      if (starts[middle] <= clamped) low = middle;
      else high = middle;
    }
    return { piece: pieces[low], t: parameterAt(pieces[low], clamped - starts[low]) };
  };
  const pointAt = (distance: number): Point => {
    if (!pieces.length) return { x: subpath.x, y: subpath.y };
    const { piece, t } = place(distance);
    return pointOnSegment(piece.x0, piece.y0, piece.seg, t);
  };

  return {
    length,
    closed: subpath.closed,
    at(distance) {
      if (!pieces.length) return { x: subpath.x, y: subpath.y, angle: 0 };
      const { piece, t } = place(distance);
      const tangent = segmentTangent(piece.x0, piece.y0, piece.seg, t);
      return { ...pointOnSegment(piece.x0, piece.y0, piece.seg, t), angle: Math.atan2(tangent.y, tangent.x) };
    },
    locate(segment, t) {
      if (!pieces.length) return 0;
      // The closing line counts as one more segment, with the index segs.length.
      const index = clamp(Math.floor(segment), 0, pieces.length - 1);
      const { table } = pieces[index];
      const position = clamp(t, 0, 1) * (table.length - 1);
      // Stops one entry short of the end, so that t = 1 reads the last interval in full instead of
      // going past the table.
      const below = Math.min(Math.floor(position), table.length - 2);
      return starts[index] + table[below] + (position - below) * (table[below + 1] - table[below]);
    },
    // Samples 257 evenly spaced distances, then narrows the stretch around the best one by thirds.
    // A subpath without length gives 0.
    nearest(x, y) {
      const squared = (distance: number) => {
        const point = pointAt(distance);
        return (point.x - x) ** 2 + (point.y - y) ** 2;
      };
      const step = length / 256;
      let best = 0;
      let least = Infinity;
      for (let m = 0; m <= 256; m++) {
        const d = squared(m * step);
        if (d < least) {
          least = d;
          best = m;
        }
      }
      let low = Math.max(0, (best - 1) * step);
      let high = Math.min(length, (best + 1) * step);
      // Each round keeps two thirds of the stretch, so 40 rounds leave about a ten-millionth of
      // it.
      for (let i = 0; i < 40; i++) {
        const third = (high - low) / 3;
        if (squared(low + third) < squared(high - third)) high -= third;
        else low += third;
      }
      return (low + high) / 2;
    },
  };
}

/**
 * Drops zero, negative and NaN lengths.
 */
const positive = (pattern: readonly number[]) => pattern.filter((length) => length > 0);

/** Whole repeats of the pattern that fill a length; a pattern of odd length is doubled to end on a gap. */
function fitPattern(length: number, pattern: readonly number[]): { dashes: number[]; repeats: number } {
  // The pattern must have a positive length left, otherwise the total is zero and the division
  // fails; both callers make sure of that.
  const lengths = positive(pattern);
  const even = lengths.length % 2 ? [...lengths, ...lengths] : lengths;
  const total = even.reduce((sum, value) => sum + value, 0);
  // A speck of a dash on a long side would take for ever and could not be seen.
  const repeats = clamp(Math.round(length / total), 1, MAX_REPEATS);
  // Stretches or shrinks the pattern to fit whole repeats. For a length of 120 and [20, 30], 2.4
  // repeats round to 2 and the scale 1.2 gives dashes of 24 and gaps of 36.
  const scale = length / (repeats * total);
  return { dashes: even.map((value) => value * scale), repeats };
}

/**
 * Dashes and gaps in turn, a dash first, that fill the length exactly. Both ends carry half a dash, so that
 * corners are always drawn.
 */
export function dashRunsForLength(length: number, pattern: readonly number[]): number[] {
  if (!(length > 0) || !positive(pattern).length) return [];
  const { dashes, repeats } = fitPattern(length, pattern);
  const runs: number[] = [];
  for (let i = 0; i < repeats; i++) runs.push(...dashes);
  // The first dash gives its second half to the end: a length of 100 with [20, 30] yields 10, 30,
  // 20, 30, 10, which still adds up to 100.
  runs[0] /= 2;
  runs.push(dashes[0] / 2);
  return runs;
}

function dashIntervals(pieces: Piece[], pattern: readonly number[], offset: number): Interval[] {
  const intervals: Interval[] = [];
  const add = (from: number, to: number) => {
    if (to - from < EPSILON) return;
    const last = intervals.at(-1);
    // Joins the half dash that ends one piece with the half that begins the next, so [90, 100] and
    // [100, 110] become a single dash around the corner.
    if (last && from - last[1] <= EPSILON) last[1] = Math.max(last[1], to);
    else intervals.push([from, to]);
  };
  let start = 0;
  for (const { len } of pieces) {
    if (len <= 0) continue;
    if (!offset) {
      let at = start;
      dashRunsForLength(len, pattern).forEach((run, i) => {
        if (i % 2 === 0) add(at, at + run);
        at += run;
      });
    } else {
      const { dashes, repeats } = fitPattern(len, pattern);
      const period = len / repeats;
      // Without an offset the pattern would begin half a dash before the piece; the offset moves
      // it back further. A first dash of 20 and an offset of 5 give -15.
      const phase = -dashes[0] / 2 - offset;
      // From the last repeat that begins at or before the piece to the first one beyond it.
      let at = phase - Math.ceil(phase / period) * period;
      while (at < len) {
        dashes.forEach((run, i) => {
          // Clips the dash to its piece. One that lies wholly outside ends up with no positive
          // length, and add drops it.
          if (i % 2 === 0) add(start + Math.max(0, at), start + Math.min(len, at + run));
          at += run;
        });
      }
    }
    start += len;
  }
  return intervals;
}

function intersectIntervals(a: Interval[], b: Interval[]): Interval[] {
  const both: Interval[] = [];
  for (const [from, to] of a) {
    for (const [otherFrom, otherTo] of b) {
      const low = Math.max(from, otherFrom);
      const high = Math.min(to, otherTo);
      if (high > low) both.push([low, high]);
    }
  }
  // A window that wraps comes with its later part first, and the joining of a closed subpath's
  // ends relies on ascending order: [280, 400], [0, 40] has to become [0, 40], [280, 400].
  return both.sort((p, q) => p[0] - q[0]);
}

/** One open subpath along the pieces; past the end of a closed subpath it goes on from its start. */
function extractSubpathRange(pieces: Piece[], length: number, [from, to]: Interval): SegmentSubpath {
  const out: SegmentSubpath = { x: 0, y: 0, segs: [], closed: false };
  const append = (low: number, high: number) => {
    let start = 0;
    for (const piece of pieces) {
      const t0 = parameterAt(piece, low - start);
      const t1 = parameterAt(piece, high - start);
      start += piece.len;
      // Pieces outside the range get the same parameter twice, 0 or 1, and pieces without length
      // get 0 twice; both are skipped here.
      if (t1 <= t0) continue;
      const slice = sliceSegment(piece.x0, piece.y0, piece.seg, t0, t1);
      if (!out.segs.length) {
        out.x = slice.x;
        out.y = slice.y;
      }
      out.segs.push(slice.seg);
    }
  };
  append(from, Math.min(to, length));
  // For the range 280 to 440 on a length of 400, this adds 0 to 40 after 280 to 400 in the same
  // subpath.
  if (to > length) append(0, to - length);
  return out;
}

/** The windows in fractions of the whole outline; null trims nothing. */
function trimWindows(trim: TrimWindow): Interval[] | null {
  const start = finite(trim.start, 0);
  const end = finite(trim.end, 1);
  // Swapped ends mean the same window, and clamping comes before the offset, so moving a window
  // does not change its span.
  const low = clamp(Math.min(start, end), 0, 1);
  const span = clamp(Math.max(start, end), 0, 1) - low;
  if (span <= EPSILON) return [];
  // A full window shows everything wherever it begins, so the offset is ignored and closed
  // outlines stay closed.
  if (span >= 1 - EPSILON) return null;
  // The remainder keeps the sign of its left side, so 1 is added and the remainder taken again:
  // 0.2 moved by -0.5 is -0.3 and becomes 0.7.
  const begin = (((low + finite(trim.offset, 0)) % 1) + 1) % 1;
  if (begin + span <= 1) return [[begin, begin + span]];
  return [
    [begin, 1],
    [0, begin + span - 1],
  ];
}

/** The parts of an outline that a stroke shows. Untrimmed and undashed, the list itself comes back. */
export function trimAndDashPath(
  subpaths: SegmentSubpath[],
  trim: TrimWindow | null,
  dash: readonly number[] | null,
  dashOffset = 0,
): SegmentSubpath[] {
  const pattern = dash ? positive(dash) : [];
  const windows = trim && trimWindows(trim);
  // An empty list of windows means that nothing shows, while null means that nothing is trimmed.
  if (windows && !windows.length) return [];
  if (!windows && !pattern.length) return subpaths;

  const measured = subpaths.map((subpath) => {
    const pieces = measurePieces(subpath);
    return { subpath, pieces, length: pieces.reduce((sum, piece) => sum + piece.len, 0) };
  });
  const total = measured.reduce((sum, { length }) => sum + length, 0);
  const visible: SegmentSubpath[] = [];
  let start = 0;
  for (const { subpath, pieces, length } of measured) {
    const begin = start;
    start += length;
    if (length <= 0) continue;
    let intervals: Interval[] = [[0, length]];
    if (windows) {
      // Turns fractions of the whole outline into distances on this subpath. With a total of 40
      // and a subpath that begins at 10, the window 0.125 to 0.5 becomes -5 to 10, and the
      // intersection cuts it to 0 to 10.
      const local = windows.map(([from, to]): Interval => [from * total - begin, to * total - begin]);
      intervals = intersectIntervals(intervals, local);
    }
    if (pattern.length) intervals = intersectIntervals(intervals, dashIntervals(pieces, pattern, dashOffset));
    if (!intervals.length) continue;

    if (subpath.closed) {
      const first = intervals[0];
      const last = intervals[intervals.length - 1];
      if (first[0] <= EPSILON && last[1] >= length - EPSILON) {
        if (intervals.length === 1) {
          // Visible from end to end, the subpath is passed on as it is and stays closed;
          // extracting it would give an open one with two ends at the start.
          visible.push(subpath);
          continue;
        }
        // Joins the last part with the first across the start: on a length of 400, [0, 10] and
        // [390, 400] become [390, 410]. The change in place touches only intervals made in this
        // call.
        last[1] = length + first[1];
        intervals.shift();
      }
    }
    for (const interval of intervals) visible.push(extractSubpathRange(pieces, length, interval));
  }
  return visible;
}

const FLATTEN_STEPS = 16;

/** Corners of the outline; curves become short lines. */
function flatten({ x, y, segs }: SegmentSubpath): Point[] {
  const points = [{ x, y }];
  let x0 = x;
  let y0 = y;
  for (const seg of segs) {
    const steps = seg.k === "L" ? 1 : FLATTEN_STEPS;
    // Stops before the end of the curve, which is then added from the segment itself without
    // rounding.
    for (let i = 1; i < steps; i++) points.push(pointOnSegment(x0, y0, seg, i / steps));
    points.push({ x: seg.x, y: seg.y });
    x0 = seg.x;
    y0 = seg.y;
  }
  return points;
}

const samePoint = (p: Point, q: Point) => Math.abs(p.x - q.x) < EPSILON && Math.abs(p.y - q.y) < EPSILON;

/** Edges that run through each other, or one that ends in the middle of the other. */
function edgesCross([p1, p2]: [Point, Point], [q1, q2]: [Point, Point]): boolean {
  // Neighbours in a ring share a corner, which must not count as a crossing. The same holds for
  // other edges that meet exactly end to end.
  if (samePoint(p1, q1) || samePoint(p1, q2) || samePoint(p2, q1) || samePoint(p2, q2)) return false;
  const o1 = orientation(p1.x, p1.y, p2.x, p2.y, q1.x, q1.y);
  const o2 = orientation(p1.x, p1.y, p2.x, p2.y, q2.x, q2.y);
  const o3 = orientation(q1.x, q1.y, q2.x, q2.y, p1.x, p1.y);
  const o4 = orientation(q1.x, q1.y, q2.x, q2.y, p2.x, p2.y);
  // Edges on one common line do not count, even where they overlap.
  if (!o1 && !o2) return false;
  // A product of zero means that an end lies on the other edge's line, so an end touching the
  // middle of an edge counts.
  return o1 * o2 <= 0 && o3 * o4 <= 0;
}

/** Every subpath counts as a ring. A grid keeps the number of compared edges low. */
export function isPathFreeOfSelfIntersections(subpaths: SegmentSubpath[]): boolean {
  const edges: [Point, Point][] = [];
  for (const subpath of subpaths) {
    const points = flatten(subpath);
    points.forEach((point, i) => {
      const next = points[(i + 1) % points.length];
      // The last point leads back to the first even in an open subpath. Edges without length are
      // left out, such as the one that arises when the outline already ends at its start.
      if (Math.hypot(next.x - point.x, next.y - point.y) >= EPSILON) edges.push([point, next]);
    });
  }
  // A ring has at least two edges, so fewer than four form a single ring of three at most, which
  // cannot cross itself.
  if (edges.length < 4) return true;

  let minX = Infinity;
  let minY = Infinity;
  let maxX = -Infinity;
  let maxY = -Infinity;
  for (const [p] of edges) {
    minX = Math.min(minX, p.x);
    minY = Math.min(minY, p.y);
    maxX = Math.max(maxX, p.x);
    maxY = Math.max(maxY, p.y);
  }
  // About as many cells as edges: 100 edges give a grid of 10 by 10.
  const side = Math.max(1, Math.ceil(Math.sqrt(edges.length)));
  // The lower limit avoids a division by zero when all points lie on one vertical line.
  const cellWidth = Math.max(EPSILON, (maxX - minX) / side);
  const cellHeight = Math.max(EPSILON, (maxY - minY) / side);
  const cells = new Map<number, number[]>();
  const compared = new Set<number>();
  for (let index = 0; index < edges.length; index++) {
    const [p, q] = edges[index];
    const firstColumn = Math.floor((Math.min(p.x, q.x) - minX) / cellWidth);
    const lastColumn = Math.floor((Math.max(p.x, q.x) - minX) / cellWidth);
    const firstRow = Math.floor((Math.min(p.y, q.y) - minY) / cellHeight);
    const lastRow = Math.floor((Math.max(p.y, q.y) - minY) / cellHeight);
    for (let column = firstColumn; column <= lastColumn; column++) {
      for (let row = firstRow; row <= lastRow; row++) {
        // Keys stay distinct as long as there are fewer than 100,003 rows; the row number hardly
        // exceeds the square root of the edge count.
        const key = column * 100_003 + row;
        const cell = cells.get(key);
        if (!cell) {
          cells.set(key, [index]);
          continue;
        }
        for (const other of cell) {
          // Two long edges can share several cells, and the set has them compared once. The
          // earlier edge comes first, so a pair has one key as long as indices stay below 1e7.
          const pair = other * 1e7 + index;
          if (compared.has(pair)) continue;
          compared.add(pair);
          if (edgesCross(edges[other], edges[index])) return false;
        }
        // Added only after the comparisons, so that an edge is not compared with itself.
        cell.push(index);
      }
    }
  }
  return true;
}
