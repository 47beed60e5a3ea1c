/*
 * Tells where the camera is at a share of the loop, and how large cards are while they grow in and
 * shrink away. An untouched tour with the default feel follows a path of hand-set curves; any
 * other goes through its stops on a closed spline. Both give a point in field units together with
 * bounds, from which the placement sizes its field. Progress has to lie between 0 and 1.
 */
import type { TemplateParams } from "@document/world/templates";
import { type BezierEasing, EASE_IN_OUT_STRONG, easeThrough, evaluateEasing } from "../../draw/easing";
import { readWaypoints, type Waypoint } from "../../draw/waypoints";
import { DEFAULT_TOUR_PINS } from "./family";

/** The middle of the field; its cells lie 360 apart. */
export const MIDDLE = { x: 540, y: 675 };
const TOUR_CELL_SIZE = 360;

type Pair = readonly [x: number, y: number];
/**
 * Cell 3, 3 is the middle of the field. Column 2.083 lies 0.917 cells to the left, at 540 - 330.12
 * = 209.88.
 */
const tourCellToCanvas = (c: number, r: number): Pair => [
  MIDDLE.x + (c - 3) * TOUR_CELL_SIZE,
  MIDDLE.y + (r - 3) * TOUR_CELL_SIZE,
];

interface PathKey {
  /** Of the loop. */
  share: number;
  point: Pair;
  /** How gently the camera leaves and comes. */
  easeOut: number;
  /**
   * Belongs to the leg that arrives at this key, while easeOut belongs to the one that leaves it.
   */
  easeIn: number;
  /** Handles of the curve, from the point. */
  outwards: Pair;
  inwards: Pair;
}

/** The camera's own move, by hand; the stops that people see are where it turns. */
const PROXIMITY_FACTORY_CAMERA_KEYS: readonly PathKey[] = [
  {
    share: 0,
    point: [540, 675],
    easeOut: 0.333,
    easeIn: 0.209,
    outwards: [-55.011, -30.202],
    inwards: [104.27, -26.966],
  },
  {
    share: 40 / 343,
    point: [209.9, 493.8],
    easeOut: 0.333,
    easeIn: 0.128,
    outwards: [-104.27, 26.966],
    inwards: [-132.674, -78.742],
  },
  {
    share: 74 / 343,
    point: [-85.6, 836.8],
    easeOut: 0.333,
    easeIn: 0.185,
    outwards: [132.674, 78.742],
    inwards: [-214.652, 76.944],
  },
  {
    share: 112 / 343,
    point: [1006, 966.2],
    easeOut: 0.333,
    easeIn: 0.22,
    outwards: [214.652, -76.944],
    inwards: [103.551, 98.517],
  },
  {
    share: 153 / 343,
    point: [1202.3, 375.1],
    easeOut: 0.333,
    easeIn: 0.22,
    outwards: [-103.551, -98.517],
    inwards: [110.382, -49.978],
  },
  {
    share: 194 / 343,
    point: [384.7, 375.1],
    easeOut: 0.333,
    easeIn: 0.241,
    outwards: [-110.382, 49.978],
    inwards: [0, 0],
  },
  { share: 237 / 343, point: [540, 675], easeOut: 0.333, easeIn: 0.241, outwards: [0, 0], inwards: [0, 0] },
  {
    share: 267 / 343,
    point: [-464, 1124.5],
    easeOut: 0.333,
    easeIn: 0.241,
    outwards: [0, 0],
    inwards: [0, 0],
  },
  {
    share: 300 / 343,
    point: [-464, 649.5],
    easeOut: 0.333,
    easeIn: 0.241,
    outwards: [0, 0],
    inwards: [0, 0],
  },
  { share: 1, point: [540, 675], easeOut: 0.333, easeIn: 0.241, outwards: [0, 0], inwards: [0, 0] },
];
/**
 * Spans the points of the keys above, cut to whole units. It has to follow when a key moves, as
 * the field is laid out from it.
 */
const OWN_BOUNDS = { left: -464, right: 1202, top: 375, bottom: 1124 };

/**
 * The handles lie at heights 0 and 1, so the camera slows to a rest at both ends of a leg.
 */
const influenceEase = (t: number, out: number, inwards: number) =>
  evaluateEasing(t, easeThrough(out, 0, inwards, 1));

const CLOSE = 1e-4;
/**
 * Leaves room for rounding, and is false for a stop's value that is absent or not a number.
 */
const isClose = (a: unknown, b: number) => typeof a === "number" && Math.abs(a - b) <= CLOSE;

/**
 * Without a list of stops the tour counts as untouched. The first comparison fails for an absent
 * stop, so the two after it never read from one.
 */
export const isFactoryTour = (stops: unknown): boolean =>
  !Array.isArray(stops) ||
  (stops.length === DEFAULT_TOUR_PINS.length &&
    DEFAULT_TOUR_PINS.every(
      ({ c, r, t }, at) => isClose(stops[at]?.c, c) && isClose(stops[at].r, r) && isClose(stops[at].t, t),
    ));

/**
 * Compares the handles only; a spring is always a feel of its own.
 */
export const isFactoryProximityEasing = (easing: Readonly<BezierEasing>): boolean =>
  !easing.spring &&
  (["h1x", "h1y", "h2x", "h2y"] as const).every((key) => isClose(easing[key], EASE_IN_OUT_STRONG[key]));

function proximityBakedPathAt(progress: number): Pair {
  // Skips the first key, so that progress 0 still has a key before it. On a key's own share the
  // leg that ends there is taken, at its very end.
  const next = PROXIMITY_FACTORY_CAMERA_KEYS.findIndex(({ share }, at) => at > 0 && share >= progress);
  const [from, to] = [PROXIMITY_FACTORY_CAMERA_KEYS[next - 1], PROXIMITY_FACTORY_CAMERA_KEYS[next]];
  const t = influenceEase((progress - from.share) / (to.share - from.share), from.easeOut, to.easeIn);
  const r = 1 - t;
  // A cubic Bézier curve: the two inner control points are the keys plus their handles.
  const along = (axis: 0 | 1) =>
    r * r * r * from.point[axis] +
    3 * r * r * t * (from.point[axis] + from.outwards[axis]) +
    3 * r * t * t * (to.point[axis] + to.inwards[axis]) +
    t * t * t * to.point[axis];
  return [along(0), along(1)];
}

/** A smooth closed curve through the stops; the last one only closes it. */
function proximitySplinePathAt(
  path: readonly Waypoint[],
  progress: number,
  easing: Readonly<BezierEasing>,
): Pair {
  // Drops the last stop, because the curve returns to the first by itself; at least two points
  // stay when there are that many.
  const points = path.slice(0, Math.max(2, path.length - 1)).map(({ c, r }) => tourCellToCanvas(c, r));
  const endOf = (leg: number) => path[leg + 1]?.t ?? 1;
  // Where two legs meet, the earlier one wins, which gives the same point. When no leg fits, the
  // camera stands at the start of the last one.
  const found = points.findIndex((_point, leg) => progress >= path[leg].t && progress <= endOf(leg));
  const leg = found < 0 ? points.length - 1 : found;
  const span = endOf(leg) - path[leg].t;
  const t = evaluateEasing(found < 0 || span <= 0 ? 0 : (progress - path[leg].t) / span, easing);
  // Wraps round at both ends, so the last leg bends towards the first points and the loop closes
  // without a corner.
  const near = (offset: number) => points[(leg + offset + points.length) % points.length];
  const [before, from, to, after] = [near(-1), near(0), near(1), near(2)];
  const along = (axis: 0 | 1) => {
    const [p0, p1, p2, p3] = [before[axis], from[axis], to[axis], after[axis]];
    // Catmull-Rom terms of second and third degree. With the rest, they give exactly p1 at t = 0
    // and p2 at t = 1, so the curve meets every stop.
    const bend = (2 * p0 - 5 * p1 + 4 * p2 - p3) * t * t + (3 * p1 - p0 - 3 * p2 + p3) * t * t * t;
    return 0.5 * (2 * p1 + (p2 - p0) * t + bend);
  };
  return [along(0), along(1)];
}

/** Where the camera is at a share of the loop, and the area that its path takes up. */
export function cameraAt(params: TemplateParams, progress: number, easing: Readonly<BezierEasing>) {
  // The camera makes its own move for as long as nobody touched its path or its feel.
  if (isFactoryTour(params.waypoints) && isFactoryProximityEasing(easing)) {
    const [x, y] = proximityBakedPathAt(progress);
    return { x, y, bounds: OWN_BOUNDS };
  }
  const path = readWaypoints(params, DEFAULT_TOUR_PINS);
  const [x, y] = proximitySplinePathAt(path, progress, easing);
  const points = path.map(({ c, r }) => tourCellToCanvas(c, r));
  const [xs, ys] = [points.map((point) => point[0]), points.map((point) => point[1])];
  // Spans the stops themselves, not the curves between them.
  const bounds = {
    left: Math.min(...xs),
    right: Math.max(...xs),
    top: Math.min(...ys),
    bottom: Math.max(...ys),
  };
  return { x, y, bounds };
}

const INTRO = 24 / 343;
const OUTRO = 300 / 343;

/** How large cards are that grow out of nothing as the loop begins and go as it ends. */
export function proximityBuildEnvelope(progress: number): number {
  if (progress <= INTRO) return influenceEase(progress / INTRO, 0.8, 0.2);
  // Runs the intro's ease backwards: the share left falls from 1 at OUTRO to 0 at the end.
  return progress < OUTRO ? 1 : influenceEase((1 - progress) / (1 - OUTRO), 0.8, 0.2);
}
