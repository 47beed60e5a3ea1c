/** Glyph outlines as editable vector subpaths. */

import { type PathSegment, type Point, pointOnSegment, type SegmentSubpath } from "@document/world/geometry";

export interface ContourPoint extends Point {
  onCurve: boolean;
}

const SAMPLES_PER_PIECE = 8;

const middle = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });

/**
 * Projects the point onto the segment and clamps to its ends. `length` is the squared length,
 * which spares a root; where both ends coincide, the distance to `from` counts.
 */
function distanceToSegment(point: Point, from: Point, to: Point): number {
  const dx = to.x - from.x;
  const dy = to.y - from.y;
  const length = dx * dx + dy * dy;
  const along = length === 0 ? 0 : ((point.x - from.x) * dx + (point.y - from.y) * dy) / length;
  const t = Math.min(1, Math.max(0, along));
  return Math.hypot(point.x - from.x - t * dx, point.y - from.y - t * dy);
}

function distanceToPolyline(point: Point, line: readonly Point[]): number {
  let least = Number.POSITIVE_INFINITY;
  for (let index = 1; index < line.length; index++) {
    least = Math.min(least, distanceToSegment(point, line[index - 1], line[index]));
  }
  return least;
}

/**
 * Coinciding points give a zero vector instead of a division by zero.
 */
const unitDirection = (from: Point, to: Point): Point => {
  const length = Math.hypot(to.x - from.x, to.y - from.y) || 1;
  return { x: (to.x - from.x) / length, y: (to.y - from.y) / length };
};

/**
 * One cubic for a chain of quadratic pieces: between two off-curve points the chain passes through their
 * middle. A chain with a single off-curve point gives its own piece, without error.
 */
export function fitCubicToQuadChain(
  start: Point,
  controls: readonly Point[],
  end: Point,
): { segment: PathSegment; error: number } {
  // Needs at least one control; `contourToSubpath` emits a line where there is none.
  const first = controls[0];
  if (controls.length === 1) {
    return { segment: { k: "Q", x1: first.x, y1: first.y, x: end.x, y: end.y }, error: 0 };
  }
  const samples: Point[] = [start];
  let from = start;
  controls.forEach((control, index) => {
    const next = controls[index + 1];
    const to = next ? middle(control, next) : end;
    const piece = { k: "Q", x1: control.x, y1: control.y, x: to.x, y: to.y } as const;
    for (let step = 1; step <= SAMPLES_PER_PIECE; step++) {
      samples.push(pointOnSegment(from.x, from.y, piece, step / SAMPLES_PER_PIECE));
    }
    from = to;
  });

  // Running length along the samples, which gives each its parameter on the cubic: lengths 0, 3
  // and 10 become t = 0, 0.3 and 1.
  const lengths = [0];
  for (let index = 1; index < samples.length; index++) {
    const a = samples[index - 1];
    const b = samples[index];
    lengths.push(lengths[index - 1] + Math.hypot(b.x - a.x, b.y - a.y));
  }
  const total = lengths.at(-1) || 1;

  const leaving = unitDirection(start, first);
  // Points from the end back to the last control, so that both handles have positive lengths when
  // they lie on the proper side.
  const arriving = unitDirection(end, controls.at(-1)!);
  // Sums for a least-squares fit with two unknowns, the handle lengths. The ends and the tangent
  // directions stay fixed, so neighbouring segments meet where the chain did.
  let [aa, ab, bb, ya, yb] = [0, 0, 0, 0, 0];
  samples.forEach((sample, index) => {
    const t = lengths[index] / total;
    const s = 1 - t;
    const [w0, w1, w2, w3] = [s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t];
    const a = { x: leaving.x * w1, y: leaving.y * w1 };
    const b = { x: arriving.x * w2, y: arriving.y * w2 };
    // What the handles must still account for once both end points have contributed their share.
    const rest = {
      x: sample.x - start.x * (w0 + w1) - end.x * (w2 + w3),
      y: sample.y - start.y * (w0 + w1) - end.y * (w2 + w3),
    };
    aa += a.x * a.x + a.y * a.y;
    ab += a.x * b.x + a.y * b.y;
    bb += b.x * b.x + b.y * b.y;
    ya += a.x * rest.x + a.y * rest.y;
    yb += b.x * rest.x + b.y * rest.y;
  });
  const determinant = aa * bb - ab * ab;
  let handleA = (ya * bb - yb * ab) / determinant;
  let handleB = (yb * aa - ya * ab) / determinant;
  // Written as a negation so that NaN from a zero determinant also lands here. Handles of a third
  // of the chord take over: 30 each for ends 90 apart.
  if (!(Math.abs(determinant) > 1e-9 && handleA > 0 && handleB > 0)) {
    handleA = Math.hypot(end.x - start.x, end.y - start.y) / 3;
    handleB = handleA;
  }
  const one = { x: start.x + leaving.x * handleA, y: start.y + leaving.y * handleA };
  const two = { x: end.x + arriving.x * handleB, y: end.y + arriving.y * handleB };
  const segment = {
    k: "C",
    x1: one.x,
    y1: one.y,
    x2: two.x,
    y2: two.y,
    x: end.x,
    y: end.y,
  } as const;
  let error = 0;
  // Measures the 23 inner points against the sampled chain; the ends coincide anyway. Comparing
  // with the nearest place, not the same t, keeps a difference in speed along the curve from
  // counting as error.
  for (let step = 1; step < 24; step++) {
    const point = pointOnSegment(start.x, start.y, segment, step / 24);
    error = Math.max(error, distanceToPolyline(point, samples));
  }
  return { segment, error };
}

/** Fits a chain as closely as asked, halving it at an implied on-curve point where one cubic won't do. */
function fitChain(start: Point, controls: readonly Point[], end: Point, tolerance: number): PathSegment[] {
  const { segment, error } = fitCubicToQuadChain(start, controls, end);
  if (error <= tolerance) return [segment];
  // Five controls split into two and three. With a tolerance of zero or more the recursion ends at
  // the latest at single controls, whose error is 0.
  const half = controls.length >> 1;
  const between = middle(controls[half - 1], controls[half]);
  return [
    ...fitChain(start, controls.slice(0, half), between, tolerance),
    ...fitChain(between, controls.slice(half), end, tolerance),
  ];
}

/** A TrueType contour as a closed subpath; null without a point on the curve to start from. */
export function contourToSubpath(contour: readonly ContourPoint[], tolerance: number): SegmentSubpath | null {
  const first = contour.findIndex((point) => point.onCurve);
  if (contour.length < 2 || first < 0) return null;
  const start = contour[first];
  const segs: PathSegment[] = [];
  let from: Point = start;
  let controls: Point[] = [];
  // Runs one step past the last point, back to the start, so that the closing segment is emitted
  // too. The modulo lets a contour begin with off-curve points.
  for (let step = 1; step <= contour.length; step++) {
    const point = contour[(first + step) % contour.length];
    if (!point.onCurve) {
      controls.push(point);
      continue;
    }
    if (controls.length === 0) segs.push({ k: "L", x: point.x, y: point.y });
    else segs.push(...fitChain(from, controls, point, tolerance));
    from = point;
    controls = [];
  }
  return { x: start.x, y: start.y, segs, closed: true };
}

/**
 * `args` holds x and y in turn, with the end point of a curve last.
 */
export interface OutlineCommand {
  command: string;
  args: readonly number[];
}

/** Replays a glyph's outline commands as subpaths, each point mapped. */
export function commandsToSubpaths(
  commands: readonly OutlineCommand[],
  map: (x: number, y: number) => Point,
): SegmentSubpath[] {
  const subpaths: SegmentSubpath[] = [];
  // The same object is already in `subpaths`, so segments added here show up there. It is null
  // before the first moveTo and after closePath, and drawing commands are skipped then.
  let open: SegmentSubpath | null = null;
  for (const { command, args } of commands) {
    const points: Point[] = [];
    // An odd coordinate at the end is left out.
    for (let index = 0; index + 1 < args.length; index += 2) {
      points.push(map(args[index], args[index + 1]));
    }
    const [a, b, c] = points;
    if (command === "moveTo" && a) {
      open = { ...a, segs: [], closed: false };
      subpaths.push(open);
    } else if (command === "closePath") {
      if (open) open.closed = true;
      open = null;
    } else if (open && a) {
      if (command === "lineTo") open.segs.push({ k: "L", ...a });
      else if (command === "quadraticCurveTo" && b) {
        open.segs.push({ k: "Q", x1: a.x, y1: a.y, ...b });
      } else if (command === "bezierCurveTo" && b && c) {
        open.segs.push({ k: "C", x1: a.x, y1: a.y, x2: b.x, y2: b.y, ...c });
      }
    }
  }
  return subpaths;
}
