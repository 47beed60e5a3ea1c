import { clamp, toHundredths } from "@ground/basics";

/**
 * Puts into words how things move in a video, for an assistant that only sees a few of its pictures. Everything is
 * measured on small grey frames.
 */

export interface GreyFrame {
  w: number;
  h: number;
  /** One byte of brightness a pixel, rows from top to bottom. */
  data: Uint8Array;
}

/** One value for each frame, against the one before; 0 for the first. */
export interface MotionSeries {
  /** How much of the picture is different, from 0 to 1. */
  change: number[];
  /** How far the whole picture has moved, in grey pixels. */
  pan: number[];
  /** How far the place of the changes has moved, in grey pixels. */
  element: number[];
}

export interface MotionMove {
  /** Seconds, like the next two. */
  start: number;
  end: number;
  peakAt: number;
  /** How far it has come at each of PROGRESS_POINTS of its time. */
  progress: number[];
  feel: string;
  bezier: readonly [x1: number, y1: number, x2: number, y2: number];
  /** What was followed. */
  source: "element" | "pan" | "change";
  /** Part of the frame's width; absent where only the change could be measured. */
  travel?: number;
}

export interface MotionAnalysis {
  fps: number;
  frames: number;
  duration: number;
  cuts: number[];
  moves: MotionMove[];
  /** The part of all frames in which nothing moves. */
  stillShare: number;
}

const PROGRESS_POINTS = [0.1, 0.25, 0.5, 0.75, 0.9];
const CHANGED_BRIGHTNESS = 24;
const LEAST_PAN_CHANGE = 0.002;
const SURE_PAN = 0.9;
const LEAST_MASS = 0.0005;
const FLOOR_SHARE = 0.2;
const LEAST_CUT = 0.12;
const CUT_FACTOR = 4;
const FLOOR_FACTOR = 3;
const LEAST_ACTIVITY = 0.0015;
const LONGEST_GAP = 2;
const SHORTEST_MOVE = 3;
const LEAST_STEP = 0.05;
const TRACKED_SHARE = 0.6;
const LEAST_TRAVEL = 0.02;

const sumOf = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0);

// ── Measuring ───────────────────────────────────────────────────────────────

interface Profiles {
  columns: Float64Array;
  rows: Float64Array;
}

const lessMean = (sums: Float64Array, count: number): Float64Array => {
  const mean = sums.reduce((sum, value) => sum + value, 0) / sums.length;
  return sums.map((value) => (value - mean) / count);
};

/** The mean brightness of each column and row, less that of the picture. */
function brightnessProfiles({ w, h, data }: GreyFrame): Profiles {
  const columns = new Float64Array(w);
  const rows = new Float64Array(h);
  for (let y = 0, at = 0; y < h; y++) {
    for (let x = 0; x < w; x++, at++) {
      columns[x]! += data[at]!;
      rows[y]! += data[at]!;
    }
  }
  return { columns: lessMean(columns, h), rows: lessMean(rows, w) };
}

/** Of the profile's length: what moves farther from one frame to the next is no longer the same picture. */
const FARTHEST_SHIFT = 0.25;
/** A profile flatter than this, in brightness, says nothing of a shift. */
const FLAT = 0.5;

/** How well one profile fits the other moved by so many pixels, from −1 to 1. */
function likeness(one: Float64Array, other: Float64Array, shift: number): number {
  let product = 0;
  let power = 0;
  let otherPower = 0;
  for (let at = Math.max(0, -shift); at < Math.min(one.length, one.length - shift); at++) {
    product += one[at]! * other[at + shift]!;
    power += one[at]! ** 2;
    otherPower += other[at + shift]! ** 2;
  }
  return power && otherPower ? product / Math.sqrt(power * otherPower) : 0;
}

/** The shift between two profiles to a part of a pixel; null where both are flat. */
function profileShift(one: Float64Array, other: Float64Array): { shift: number; score: number } | null {
  const strength = Math.sqrt(sumOf([...one].map((value) => value ** 2)) / one.length);
  if (strength < FLAT) return null;
  const farthest = Math.floor(one.length * FARTHEST_SHIFT);
  let best = { shift: 0, score: likeness(one, other, 0) };
  for (let shift = 1; shift <= farthest; shift++) {
    for (const signed of [shift, -shift]) {
      const score = likeness(one, other, signed);
      if (score > best.score) best = { shift: signed, score };
    }
  }
  // The top of the parabola through the best shift and its neighbours.
  const [before, after] = [likeness(one, other, best.shift - 1), likeness(one, other, best.shift + 1)];
  const bend = before - 2 * best.score + after;
  const part = bend < 0 ? clamp((before - after) / (2 * bend), -0.5, 0.5) : 0;
  return { shift: best.shift + part, score: best.score };
}

/** How the whole picture has moved, in pixels, with a score above 0.9 only for a sure answer. */
function estimatePictureShift(one: Profiles, other: Profiles): { dx: number; dy: number; score: number } {
  const across = profileShift(one.columns, other.columns);
  const down = profileShift(one.rows, other.rows);
  const scores = [across, down].flatMap((found) => found?.score ?? []);
  return {
    dx: across?.shift ?? 0,
    dy: down?.shift ?? 0,
    score: scores.length ? clamp(Math.min(...scores), 0, 1) : 0,
  };
}

/** Where the pixels lie that have changed visibly, and how much of the picture they are. */
function changedPixelCentroid(one: GreyFrame, other: GreyFrame): { x: number; y: number; mass: number } {
  let [sum, x, y] = [0, 0, 0];
  for (let row = 0, at = 0; row < one.h; row++) {
    for (let column = 0; column < one.w; column++, at++) {
      const difference = Math.abs(one.data[at]! - other.data[at]!);
      if (difference < CHANGED_BRIGHTNESS) continue;
      sum += difference;
      x += column * difference;
      y += row * difference;
    }
  }
  return { x: sum ? x / sum : 0, y: sum ? y / sum : 0, mass: sum / (255 * one.w * one.h) };
}

/** Measures frame after frame, so that a film of two minutes needn't be held in memory. */
export function measureFrameMotion(): { series: MotionSeries; add(frame: GreyFrame): void } {
  const series: MotionSeries = { change: [], pan: [], element: [] };
  let last:
    | { frame: GreyFrame; profiles: Profiles; centroid: ReturnType<typeof changedPixelCentroid> }
    | undefined;
  return {
    series,
    add(frame) {
      const profiles = brightnessProfiles(frame);
      const before = last;
      const centroid = before ? changedPixelCentroid(before.frame, frame) : { x: 0, y: 0, mass: 0 };
      last = { frame, profiles, centroid };
      let [change, pan, element] = [0, 0, 0];
      if (before) {
        let difference = 0;
        for (let at = 0; at < frame.data.length; at++)
          difference += Math.abs(frame.data[at]! - before.frame.data[at]!);
        change = difference / (255 * frame.data.length);
        if (change > LEAST_PAN_CHANGE) {
          const { dx, dy, score } = estimatePictureShift(before.profiles, profiles);
          if (score > SURE_PAN) pan = Math.hypot(dx, dy);
        }
        if (centroid.mass > LEAST_MASS && before.centroid.mass > LEAST_MASS)
          element = Math.hypot(centroid.x - before.centroid.x, centroid.y - before.centroid.y);
      }
      series.change.push(change);
      series.pan.push(pan);
      series.element.push(element);
    },
  };
}

/** Seconds. */
const SHORTEST_FRAME = 1 / 240;

/**
 * What was measured of frames at these seconds, at an even pace: a recording of a screen has none while nothing moves, and
 * all that comes later would be told too early.
 */
export function atEvenPace(
  { change, pan, element }: MotionSeries,
  times: readonly number[],
): MotionSeries & { fps: number } {
  const steps = times.map((time, at) => time - (times[at - 1] ?? time));
  const middle =
    steps.slice(1).sort((a, b) => a - b)[Math.floor(steps.length / 2)] ?? Number.POSITIVE_INFINITY;
  const usual = Math.max(SHORTEST_FRAME, middle);
  const missing = steps.map((step) => Math.max(0, Math.round(step / usual) - 1));
  const even = (values: readonly number[]) =>
    values.flatMap((value, at) => [...new Array<number>(missing[at]!).fill(0), value]);
  const all = even(change);
  const length = times.at(-1) ?? 0;
  return {
    change: all,
    pan: even(pan),
    element: even(element),
    fps: all.length > 1 && length > 0 ? (all.length - 1) / length : 30,
  };
}

// ── Easing ──────────────────────────────────────────────────────────────────

const HALVINGS = 40;

const polynomial = (one: number, two: number, at: number) =>
  3 * (1 - at) ** 2 * at * one + 3 * (1 - at) * at ** 2 * two + at ** 3;

/** The place on the curve at which its x has this value. */
function placeAtX(x1: number, x2: number, x: number): number {
  let [from, to] = [0, 1];
  for (let halving = 0; halving < HALVINGS; halving++) {
    const middle = (from + to) / 2;
    if (polynomial(x1, x2, middle) < x) from = middle;
    else to = middle;
  }
  return (from + to) / 2;
}

export const cubicBezierAt = (x1: number, y1: number, x2: number, y2: number, x: number): number =>
  polynomial(y1, y2, placeAtX(x1, x2, x));

const SAMPLES = Array.from({ length: 19 }, (_, at) => (at + 1) / 20);
const COARSE = [0, 0.2, 0.4, 0.6, 0.8, 1];
const FINE_STEPS = [0.1, 0.05];
const LINEAR_WITHIN = 0.06;

/** The easing curve that comes closest to a progress. */
export function fitCubicBezier(progress: (time: number) => number): MotionMove["bezier"] {
  const wanted = SAMPLES.map(progress);
  let best = [0.25, 0.25, 0.75, 0.75];
  const errorOf = (places: readonly number[], y1: number, y2: number) =>
    sumOf(places.map((place, at) => (polynomial(y1, y2, place) - wanted[at]!) ** 2));
  let error = errorOf(
    SAMPLES.map((x) => placeAtX(best[0]!, best[2]!, x)),
    best[1]!,
    best[3]!,
  );
  /** Tries every combination of these values for the four numbers. */
  function tryAll(
    x1s: readonly number[],
    y1s: readonly number[],
    x2s: readonly number[],
    y2s: readonly number[],
  ) {
    for (const x1 of x1s) {
      for (const x2 of x2s) {
        // Most of the work, and the same for all heights.
        const places = SAMPLES.map((x) => placeAtX(x1, x2, x));
        for (const y1 of y1s) {
          for (const y2 of y2s) {
            const found = errorOf(places, y1, y2);
            if (found >= error) continue;
            error = found;
            best = [x1, y1, x2, y2];
          }
        }
      }
    }
  }
  tryAll(COARSE, COARSE, COARSE, COARSE);
  for (const step of FINE_STEPS) {
    const around = best.map((value) =>
      [-2, -1, 0, 1, 2].map((count) => value + count * step).filter((near) => near >= 0 && near <= 1),
    );
    tryAll(around[0]!, around[1]!, around[2]!, around[3]!);
  }
  const [x1, y1, x2, y2] = best.map(toHundredths) as [number, number, number, number];
  const isLinear =
    Math.abs(best[0]! - best[1]!) < LINEAR_WITHIN && Math.abs(best[2]! - best[3]!) < LINEAR_WITHIN;
  return isLinear ? [0, 0, 1, 1] : [x1, y1, x2, y2];
}

function easingFeel(progress: (time: number) => number): string {
  const half = progress(0.5);
  if (half >= 0.68) return "fast start, slow end (ease-out)";
  if (half <= 0.32) return "slow start, fast end (ease-in)";
  if (progress(0.1) < 0.06 && progress(0.9) > 0.94) return "slow, fast, slow (ease-in-out)";
  return "about even speed (near linear)";
}

// ── Finding the moves ───────────────────────────────────────────────────────

/** How far something has come at each part of its time, from the sizes of its steps. */
function progressOf(steps: readonly number[]): (time: number) => number {
  const total = sumOf(steps) || 1;
  const reached = [0];
  for (const step of steps) reached.push(reached.at(-1)! + step / total);
  return (time) => {
    const place = time * steps.length;
    const before = Math.min(Math.floor(place), steps.length - 1);
    return reached[before]! + (reached[before + 1]! - reached[before]!) * (place - before);
  };
}

/** Hard cuts: far more change than around them, and than the picture always has. */
function findCuts(change: readonly number[], floor: number): Set<number> {
  const cuts = new Set<number>();
  for (let at = 1; at < change.length; at++) {
    const around = Math.max(change[at - 1]!, change[at + 1] ?? 0, FLOOR_FACTOR * floor);
    if (change[at]! > LEAST_CUT && change[at]! > CUT_FACTOR * around) cuts.add(at);
  }
  return cuts;
}

/** Frames in which something moves; a pause of a frame or two belongs to the move around it. */
function findActive(change: readonly number[], cuts: ReadonlySet<number>, floor: number): boolean[] {
  const most = change.reduce((largest, value, at) => (cuts.has(at) ? largest : Math.max(largest, value)), 0);
  const threshold = Math.max(FLOOR_FACTOR * floor, 0.01 * most, LEAST_ACTIVITY);
  const active = change.map((value, at) => value > threshold && !cuts.has(at));
  for (let at = 1; at < active.length - 1; at++) {
    if (active[at] || !active[at - 1]) continue;
    const next = active.indexOf(true, at);
    if (next > 0 && next - at <= LONGEST_GAP) active.fill(true, at, next);
  }
  return active;
}

export function analyseMotion(
  change: readonly number[],
  fps: number,
  { pan, element, width = 96 }: { pan?: readonly number[]; element?: readonly number[]; width?: number } = {},
): MotionAnalysis {
  const floor = change.toSorted((a, b) => a - b)[Math.floor(FLOOR_SHARE * change.length)] ?? 0;
  const cuts = findCuts(change, floor);
  const active = findActive(change, cuts, floor);
  const second = (frame: number) => toHundredths(frame / fps);

  function describe(from: number, to: number): MotionMove {
    const tracked = (["element", "pan"] as const).flatMap((source) => {
      const steps = { element, pan }[source]?.slice(from, to);
      if (!steps) return [];
      const length = sumOf(steps);
      const isSteady = steps.filter((step) => step > LEAST_STEP).length >= TRACKED_SHARE * steps.length;
      return isSteady && length >= LEAST_TRAVEL * width ? { source, steps, length } : [];
    });
    const [one, other] = tracked;
    const best = one && other && other.length > one.length ? other : one;
    const steps = best ? best.steps.map((step) => step + 1e-6) : change.slice(from, to);
    const progress = progressOf(steps);
    return {
      start: second(from),
      end: second(to),
      peakAt: second(from + steps.indexOf(Math.max(...steps))),
      progress: PROGRESS_POINTS.map((time) => toHundredths(progress(time))),
      feel: easingFeel(progress),
      bezier: fitCubicBezier(progress),
      source: best?.source ?? "change",
      ...(best && { travel: toHundredths(best.length / width) }),
    };
  }

  const moves: MotionMove[] = [];
  let moving = 0;
  for (let from = active.indexOf(true); from >= 0; ) {
    const end = active.indexOf(false, from);
    const to = end < 0 ? active.length : end;
    if (to - from >= SHORTEST_MOVE) {
      moves.push(describe(from, to));
      moving += to - from;
    }
    from = active.indexOf(true, to);
  }
  return {
    fps,
    frames: change.length,
    duration: second(change.length),
    cuts: [...cuts].map(second),
    moves,
    stillShare: change.length ? toHundredths((change.length - moving) / change.length) : 1,
  };
}

// ── Saying it ───────────────────────────────────────────────────────────────

const percentText = (part: number) => `${Math.round(part * 100)}%`;

function sourceText({ source, travel = 0 }: MotionMove): string {
  if (source === "element") return `an element travels ${percentText(travel)} of the width`;
  if (source === "pan")
    return `the picture's content shifts ${percentText(travel)} of the width (a pan, or one element on a plain background)`;
  return "the picture changes (no single element tracked — a fade, scale or many things)";
}

const seconds = (value: number) => value.toFixed(2);

function moveText(move: MotionMove): string {
  const done = move.progress.map(percentText).join("/");
  return `- ${seconds(move.start)}–${seconds(move.end)} s: ${sourceText(move)}; fastest at ${seconds(move.peakAt)} s; ${move.feel}; done ${done} at 10/25/50/75/90% of its time ≈ cubicBezier(${move.bezier.join(",")}).`;
}

/** The notes that an assistant gets with the video. Of too many moves for this length, the shortest are left out. */
export function describeMotion(analysis: MotionAnalysis, longest = Number.POSITIVE_INFINITY): string {
  const { fps, frames, cuts, moves, stillShare } = analysis;
  const intro = `Motion (measured from all ${frames} frames at ${Math.round(fps)} fps; easing read from distance travelled where an element or the whole picture is tracked, else from how much the picture changes):`;
  const outro = [
    ...(cuts.length ? [`- Hard cuts at ${cuts.map((cut) => `${seconds(cut)} s`).join(", ")}.`] : []),
    `- Still for ${percentText(stillShare)} of the clip. To study a move frame by frame, call get_video_frames with its start and end.`,
  ];
  if (!moves.length && !cuts.length) outro.unshift("- No visible motion: a still or a very slow fade.");
  const write = (kept: readonly MotionMove[]) => {
    const left = moves.length - kept.length;
    const rest = left ? [`- ${left} further ${left === 1 ? "move is" : "moves are"} left out here.`] : [];
    return [intro, ...moves.filter((move) => kept.includes(move)).map(moveText), ...rest, ...outro].join(
      "\n",
    );
  };
  const length = ({ start, end }: MotionMove) => toHundredths(end - start);
  const kept = moves.toSorted((one, other) => length(other) - length(one));
  while (kept.length && write(kept).length > longest) kept.pop();
  return write(kept).slice(0, longest);
}
