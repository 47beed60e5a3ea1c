import { clamp } from "@ground/basics";
import { hasCursorTrack, type PointerSample, type PointerTrack } from "./pointer-track";
import type { Focus, Part } from "./zoom";

export type ShownKind = "arrow" | "pointer" | "text";

/** How the pointer moves through a recording, ready to be asked for any time. */
export interface PointerMotion {
  /** The smoothed place of the pointer; null while it is hidden. */
  at(timeMs: number): Focus | null;
  /** Where the pointer leads a view that follows it: it lags behind, and the farther the pointer is the faster it comes. */
  followed(timeMs: number): Focus;
  /** The last click at or before a time; null before the first. */
  clickBefore(timeMs: number): number | null;
  kindAt(timeMs: number): ShownKind;
  /** For how long the pointer has neither moved nor clicked. */
  idleFor(timeMs: number): number;
}

/** The index of the last entry that is not later than a time; -1 before the first. */
function lastAtOrBefore(times: ArrayLike<number>, timeMs: number): number {
  let [low, high] = [0, times.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (times[middle] <= timeMs) low = middle + 1;
    else high = middle;
  }
  return low - 1;
}

/** Points at their times, with straight lines between; held at both ends. */
interface Path {
  times: ArrayLike<number>;
  xs: ArrayLike<number>;
  ys: ArrayLike<number>;
}

function pointOn({ times, xs, ys }: Path, timeMs: number): Focus {
  const at = lastAtOrBefore(times, timeMs);
  if (at < 0) return { cx: xs[0], cy: ys[0] };
  if (at === times.length - 1) return { cx: xs[at], cy: ys[at] };
  const share = (timeMs - times[at]) / (times[at + 1] - times[at]);
  return { cx: xs[at] + (xs[at + 1] - xs[at]) * share, cy: ys[at] + (ys[at + 1] - ys[at]) * share };
}

const pathOf = (samples: readonly PointerSample[]): Path => ({
  times: samples.map(({ timeMs }) => timeMs),
  xs: samples.map(({ cx }) => cx),
  ys: samples.map(({ cy }) => cy),
});

const SLOWEST = 0.1;
const FASTER = 0.15;
const FAR = 0.15;
const FOLLOW_STEP_MS = 25;

function followPointer(samples: readonly PointerSample[]): Path {
  let { cx, cy } = samples[0];
  const followed = samples.map((sample, index) => {
    const passed = index ? sample.timeMs - samples[index - 1].timeMs : 0;
    const distance = Math.hypot(sample.cx - cx, sample.cy - cy);
    const factor = SLOWEST + FASTER * Math.min(1, distance / FAR);
    const share = passed > 0 ? 1 - (1 - factor) ** (passed / FOLLOW_STEP_MS) : 0;
    cx += (sample.cx - cx) * share;
    cy += (sample.cy - cy) * share;
    return { timeMs: sample.timeMs, cx, cy };
  });
  return pathOf(followed);
}

/** The samples between two times at which the pointer was hidden. */
function runsOf(samples: readonly PointerSample[]): PointerSample[][] {
  const runs: PointerSample[][] = [[]];
  for (const sample of samples) {
    if (sample.visible === false) runs.push([]);
    else runs.at(-1)!.push(sample);
  }
  return runs.filter((run) => run.length);
}

const STEPS_PER_SECOND = 240;
const STEP_MS = 1000 / STEPS_PER_SECOND;

/** Moves like a weight on a spring that is pulled along a path. */
function smooth(path: Path, amount: number): Path {
  const stiffness = 760 - 420 * amount;
  const damping = 34 + 24 * amount;
  const mass = 0.55 + 0.45 * amount;
  const first = path.times[0];
  const last = path.times[path.times.length - 1];
  const count = Math.ceil((last - first) / STEP_MS) + 1;
  const [times, xs, ys] = [new Float64Array(count), new Float32Array(count), new Float32Array(count)];
  const pull = (position: number, speed: number, target: number) =>
    speed + (-stiffness * (position - target) - damping * speed) / mass / STEPS_PER_SECOND;
  let { cx: x, cy: y } = pointOn(path, first);
  let [speedX, speedY] = [0, 0];
  for (let step = 0; step < count; step++) {
    times[step] = Math.min(last, first + step * STEP_MS);
    if (step) {
      const target = pointOn(path, times[step]);
      speedX = pull(x, speedX, target.cx);
      speedY = pull(y, speedY, target.cy);
      x += speedX / STEPS_PER_SECOND;
      y += speedY / STEPS_PER_SECOND;
    }
    xs[step] = x;
    ys[step] = y;
  }
  return { times, xs, ys };
}

/** Less than this is no move, but a hand that rests. */
const LEAST_MOVE = 0.01;

/** For each sample the time at which the pointer last moved. */
function movesOf(samples: readonly PointerSample[]): number[] {
  let anchor = samples[0];
  return samples.map((sample) => {
    if (Math.hypot(sample.cx - anchor.cx, sample.cy - anchor.cy) > LEAST_MOVE) anchor = sample;
    return anchor.timeMs;
  });
}

const shownKind = ({ cursorType }: PointerSample): ShownKind =>
  cursorType === "pointer" || cursorType === "text" ? cursorType : "arrow";

function readMotion(track: PointerTrack) {
  const seen = track.samples.filter(({ visible }) => visible !== false);
  if (!seen.length) return null;
  const times = seen.map(({ timeMs }) => timeMs);
  const moves = movesOf(seen);
  const clicks = track.samples
    .filter(({ interactionType }) => interactionType === "click")
    .map(({ timeMs }) => timeMs);
  const changes = seen.filter((sample, at) => !at || shownKind(sample) !== shownKind(seen[at - 1]));
  const changeTimes = changes.map(({ timeMs }) => timeMs);
  const followed = followPointer(seen);
  const runs = runsOf(track.samples).map(pathOf);
  const clickBefore = (timeMs: number) => clicks[lastAtOrBefore(clicks, timeMs)] ?? null;
  return {
    runs,
    shared: {
      followed: (timeMs: number) => pointOn(followed, timeMs),
      clickBefore,
      kindAt(timeMs: number) {
        const change = changes[lastAtOrBefore(changeTimes, timeMs)];
        return change ? shownKind(change) : "arrow";
      },
      idleFor(timeMs: number) {
        const moved = moves[lastAtOrBefore(times, timeMs)];
        return moved === undefined ? 0 : timeMs - Math.max(moved, clickBefore(timeMs) ?? 0);
      },
    } satisfies Omit<PointerMotion, "at">,
  };
}

const OUTSIDE = 0.02;

/** The track as it lies in a part of the picture. */
function withinPart(track: PointerTrack, { x, y, width, height }: Part): PointerTrack {
  if (x === 0 && y === 0 && width === 1 && height === 1) return track;
  const samples = track.samples.map((sample): PointerSample => {
    const [cx, cy] = [(sample.cx - x) / width, (sample.cy - y) / height];
    const isOutside = [cx, cy].some((share) => !(share >= -OUTSIDE && share <= 1 + OUTSIDE));
    return isOutside
      ? { ...sample, cx: 0, cy: 0, visible: false }
      : { ...sample, cx: clamp(cx, 0, 1), cy: clamp(cy, 0, 1) };
  });
  return { ...track, samples };
}

/** A few smoothings are tried one after another while somebody moves a slider. */
const KEPT_PATHS = 2;

interface Known {
  part: string;
  motion: ReturnType<typeof readMotion>;
  paths: Map<number, readonly Path[]>;
}
const known = new WeakMap<PointerTrack, Known>();

/** The motion of a pointer, smoothed by an amount from 0 to 1; null where there is none. */
export function cursorModelOf(
  track: PointerTrack | null,
  part: Part,
  smoothing: number,
): PointerMotion | null {
  if (!hasCursorTrack(track)) return null;
  const partKey = [part.x, part.y, part.width, part.height].join();
  let entry = known.get(track);
  if (entry?.part !== partKey) {
    entry = { part: partKey, motion: readMotion(withinPart(track, part)), paths: new Map() };
    known.set(track, entry);
  }
  const { motion, paths } = entry;
  if (!motion) return null;
  const amount = Math.round(clamp(smoothing, 0, 1) * 100) / 100;
  let smoothed = paths.get(amount);
  if (!smoothed) {
    smoothed = amount ? motion.runs.map((run) => smooth(run, amount)) : motion.runs;
    const oldest = paths.keys().next().value;
    if (paths.size >= KEPT_PATHS && oldest !== undefined) paths.delete(oldest);
    paths.set(amount, smoothed);
  }
  const runs = smoothed;
  const begins = runs.map(({ times }) => times[0]);
  return {
    ...motion.shared,
    at(timeMs) {
      const run = runs[lastAtOrBefore(begins, timeMs)];
      return run && timeMs <= run.times[run.times.length - 1] ? pointOn(run, timeMs) : null;
    },
  };
}
