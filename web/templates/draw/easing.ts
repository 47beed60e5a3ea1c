import { createSpringEasing, type Easing } from "@document/world/animation";
import { clamp } from "@ground/basics";

/** A curve through two handles, as the motion of a template uses it; a spring takes its place where there is one. */
export interface BezierEasing {
  sx: number;
  sy: number;
  h1x: number;
  h1y: number;
  h2x: number;
  h2y: number;
  ex: number;
  ey: number;
  spring?: { bounce: number; duration: number };
}

export const easeThrough = (h1x: number, h1y: number, h2x: number, h2y: number): Readonly<BezierEasing> =>
  Object.freeze({ sx: 0, sy: 0, h1x, h1y, h2x, h2y, ex: 1, ey: 1 });

export const EASE_LINEAR = easeThrough(0.25, 0.25, 0.75, 0.75);
export const EASE_LINEAR_SIXTHS = easeThrough(0.167, 0.167, 0.833, 0.833);
export const EASE_SNAP = easeThrough(0.33, 0, 0, 1);
export const EASE_IN_OUT = easeThrough(0.76, 0, 0.24, 1);
export const EASE_IN_OUT_STRONG = easeThrough(0.86, 0.14, 0.14, 0.86);
export const EASE_IN_OUT_STEEP = easeThrough(0.87, 0, 0.13, 1);
export const EASE_DRIFT = easeThrough(0.8, 0.27, 0.2, 0.75);
export const EASE_SWING = easeThrough(0.7, 0.101, 0.3, 0.899);

const springs = new Map<string, Easing>();

function evaluateSpringEasing(t: number, spring: NonNullable<BezierEasing["spring"]>): number {
  if (t <= 0) return 0;
  if (t >= 1) return 1;
  const shape = `${spring.bounce} ${spring.duration}`;
  let easing = springs.get(shape);
  if (!easing) springs.set(shape, (easing = createSpringEasing(spring).ease));
  return easing(t);
}

const MAX_ROUNDS = 12;

/** Progress at a share of the time. It is asked many times for every card of every frame. */
export function evaluateEasing(t: number, easing: Readonly<BezierEasing>): number {
  if (easing.spring) return evaluateSpringEasing(t, easing.spring);
  const { sx, sy, h1x, h1y, h2x, h2y, ex, ey } = easing;
  if (t <= 0) return sy;
  if (t >= 1) return ey;
  let s = t;
  for (let round = 0; round < MAX_ROUNDS; round++) {
    const r = 1 - s;
    const slope = 3 * r * r * (h1x - sx) + 6 * r * s * (h2x - h1x) + 3 * s * s * (ex - h2x);
    if (Math.abs(slope) < 1e-7) break;
    const x = r * r * r * sx + 3 * r * r * s * h1x + 3 * r * s * s * h2x + s * s * s * ex;
    s = Math.min(1, Math.max(0, s - (x - t) / slope));
  }
  const r = 1 - s;
  return r * r * r * sy + 3 * r * r * s * h1y + 3 * r * s * s * h2y + s * s * s * ey;
}

/** The same for a curve of which only the handles count. */
export const evaluateBezierHandles = (t: number, handles: Readonly<BezierEasing>): number =>
  evaluateEasing(t, { ...handles, sx: 0, sy: 0, ex: 1, ey: 1 });

const HALVINGS = 30;

/** The share from 0 to 1 at which a function that never falls reaches a value. */
export function solveMonotoneInverse(valueAt: (share: number) => number, value: number): number {
  let [low, high] = [0, 1];
  for (let halving = 0; halving < HALVINGS; halving++) {
    const middle = (low + high) / 2;
    if (valueAt(middle) < value) low = middle;
    else high = middle;
  }
  return (low + high) / 2;
}

const SAMPLES = 200;
/** Slopes that differ by less count as one. */
const SLOPE_STEP = 0.01;

/** The share of the time at which a curve moves fastest; one that never varies answers its middle. */
export function bezierPeakSpeedTime({ h1x, h1y, h2x, h2y }: Readonly<BezierEasing>): number {
  let peak = 0.5;
  let steepest = 0;
  let varies = false;
  for (let sample = 1; sample < SAMPLES; sample++) {
    const s = sample / SAMPLES;
    const r = 1 - s;
    const dx = 3 * r * r * h1x + 6 * r * s * (h2x - h1x) + 3 * s * s * (1 - h2x);
    if (dx < 1e-6) continue;
    const dy = 3 * r * r * h1y + 6 * r * s * (h2y - h1y) + 3 * s * s * (1 - h2y);
    const slope = dy / dx;
    if (steepest > 0 && Math.abs(slope - steepest) > SLOPE_STEP) varies = true;
    if (slope > steepest + SLOPE_STEP) {
      steepest = slope;
      peak = 3 * r * r * s * h1x + 3 * r * s * s * h2x + s * s * s;
    } else if (steepest === 0) steepest = slope;
  }
  return varies ? clamp(peak, 0.05, 0.95) : 0.5;
}

/**
 * Splits a curve at its fastest point, so that a step enters at speed, rests in its middle (0.5) and leaves at
 * speed: steps that follow each other join in motion.
 */
export function peakSplitProgress(
  t: number,
  restFrom: number,
  restTo: number,
  peak: number,
  ease: (t: number) => number,
): number {
  const atPeak = ease(peak);
  if (t < restFrom) {
    const tail = ease(peak + (1 - peak) * (t / restFrom));
    return 0.5 * clamp((tail - atPeak) / Math.max(0.001, 1 - atPeak), 0, 1);
  }
  if (t < restTo) return 0.5;
  const head = ease((peak * (t - restTo)) / Math.max(0.001, 1 - restTo));
  return 0.5 + 0.5 * clamp(head / Math.max(0.001, atPeak), 0, 1);
}
