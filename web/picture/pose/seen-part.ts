import type { Bounds, Point } from "@document/world/geometry";
import { type Projection, projectPointHomogeneous } from "./homography";

/** Nearer to the eye nothing is shown. */
const NEAREST = 1e-3;
/** Pixels around the canvas, so that no soft edge is cut where it can be seen. */
const ROOM = 2;

/** What a canvas shows of a rectangle in space. */
export interface SeenPart {
  /** On the flat canvas. */
  flat: Bounds;
  /** Where that is seen. */
  seen: Bounds;
  /** How much larger it is seen than it lies, along its most enlarged side. */
  enlarged: number;
}

function boundsOf(points: readonly Point[]): Bounds {
  const bounds = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity };
  for (const { x, y } of points) {
    bounds.minX = Math.min(bounds.minX, x);
    bounds.minY = Math.min(bounds.minY, y);
    bounds.maxX = Math.max(bounds.maxX, x);
    bounds.maxY = Math.max(bounds.maxY, y);
  }
  return bounds;
}

/** Keeps what lies where a·x + b·y + c is not negative. */
function cutPolygon(polygon: readonly Point[], [a, b, c]: readonly number[]): Point[] {
  const heights = polygon.map(({ x, y }) => a * x + b * y + c);
  return polygon.flatMap((point, at) => {
    const next = (at + 1) % polygon.length;
    const [here, there] = [heights[at], heights[next]];
    const kept = here >= 0 ? [point] : [];
    if (here >= 0 === there >= 0) return kept;
    const share = here / (here - there);
    const { x, y } = polygon[next];
    return [...kept, { x: point.x + (x - point.x) * share, y: point.y + (y - point.y) * share }];
  });
}

const cornersOf = ({ minX, minY, maxX, maxY }: Bounds): Point[] => [
  { x: minX, y: minY },
  { x: maxX, y: minY },
  { x: maxX, y: maxY },
  { x: minX, y: maxY },
];

/** What lies in front of the eye. */
const inFront = ([, , , , , , a, b, c]: Projection) => [a, b, c - NEAREST];

const shownAt = (m: Projection, points: readonly Point[]): Point[] =>
  points.map((corner) => {
    const { x, y, w } = projectPointHomogeneous(m, corner);
    return { x: x / w, y: y / w };
  });

/** Where a rectangle in space is seen, on the canvas or beside it; null for one behind the eye. */
export function shownBounds(m: Projection, rect: Bounds): Bounds | null {
  const polygon = cutPolygon(cornersOf(rect), inFront(m));
  return polygon.length < 3 ? null : boundsOf(shownAt(m, polygon));
}

/** Null for a rectangle of which nothing is on the canvas. */
export function seenPartOf(m: Projection, rect: Bounds, width: number, height: number): SeenPart | null {
  const [x, y, w] = [m.slice(0, 3), m.slice(3, 6), m.slice(6, 9)];
  const within = (row: readonly number[], sign: number, limit: number) =>
    row.map((value, at) => sign * value + limit * w[at]);
  const edges = [
    inFront(m),
    within(x, 1, ROOM),
    within(x, -1, width + ROOM),
    within(y, 1, ROOM),
    within(y, -1, height + ROOM),
  ];
  const flat = edges.reduce(cutPolygon, cornersOf(rect));
  if (flat.length < 3) return null;
  const seen = shownAt(m, flat);
  let enlarged = 1;
  for (const [at, from] of flat.entries()) {
    const next = (at + 1) % flat.length;
    const length = Math.hypot(flat[next].x - from.x, flat[next].y - from.y);
    const shown = Math.hypot(seen[next].x - seen[at].x, seen[next].y - seen[at].y);
    // The short sides that a corner's cut leaves tell nothing.
    if (length > 1) enlarged = Math.max(enlarged, shown / length);
  }
  const bounds = boundsOf(seen);
  return {
    flat: boundsOf(flat),
    seen: {
      minX: Math.max(0, Math.floor(bounds.minX)),
      minY: Math.max(0, Math.floor(bounds.minY)),
      maxX: Math.min(width, Math.ceil(bounds.maxX)),
      maxY: Math.min(height, Math.ceil(bounds.maxY)),
    },
    enlarged,
  };
}
