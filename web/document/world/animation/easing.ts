export type Easing = (progress: number) => number;

/** A curve from (0, 0) to (1, 1) with two control points, as of a CSS transition. */
export function createCubicBezierEasing(x1: number, y1: number, x2: number, y2: number): Easing {
  const along = (t: number, a: number, b: number) =>
    3 * a * t * (1 - t) * (1 - t) + 3 * b * t * t * (1 - t) + t * t * t;
  return (progress) => {
    if (progress <= 0) return 0;
    if (progress >= 1) return 1;
    // x rises with t as long as both control points lie between 0 and 1: halving always finds it.
    let low = 0;
    let high = 1;
    let t = progress;
    for (let round = 0; round < 40; round++) {
      const x = along(t, x1, x2);
      if (Math.abs(x - progress) < 1e-7) break;
      if (x < progress) low = t;
      else high = t;
      t = (low + high) / 2;
    }
    return along(t, y1, y2);
  };
}

/** How far a spring's swing has died away at the end: e to the power of minus this. */
const SPRING_DECAY = 7;

/** The duration with which a spring takes the whole segment to settle. */
const WHOLE_SPRING_MS = 628;

/**
 * A spring between two keyframes. `bounce` 0 comes to rest without overshoot, 1 swings most. One of a short `duration`
 * (milliseconds) rests early in the segment, one of a long duration moves to its end.
 */
export function createSpringEasing({ bounce, duration }: { bounce: number; duration: number }) {
  const pace = WHOLE_SPRING_MS / Math.max(10, duration);
  const damping = Math.max(0.08, 1 - Math.min(1, Math.max(0, bounce)));
  const frequency = SPRING_DECAY / damping;
  const swing = frequency * Math.sqrt(1 - damping * damping);
  const free = (share: number) => {
    const p = share * pace;
    const decay = Math.exp(-SPRING_DECAY * p);
    if (damping === 1) return 1 - decay * (1 + SPRING_DECAY * p);
    return 1 - decay * (Math.cos(swing * p) + (SPRING_DECAY / swing) * Math.sin(swing * p));
  };
  // The little that is left at the end is spread over the way, so that the last value is exactly 1.
  const left = 1 - free(1);
  const ease: Easing = (p) => (p <= 0 ? 0 : p >= 1 ? 1 : free(p) + left * p);
  return { bounce, duration, ease };
}

/** `count` equal intervals that jump at their end, or with `jumpAtStart` at their start. */
function createStepsEasing(count: number, jumpAtStart = false): Easing {
  const steps = Math.max(1, count);
  return (progress) => {
    const at = Math.min(1, Math.max(0, progress)) * steps;
    return (jumpAtStart ? Math.ceil(at) : Math.floor(at)) / steps;
  };
}

// Whole texts without blanks; digits and points make a number if they read as one.
const DECIMAL = String.raw`(-?[\d.]+)`;
const STEPS = /^steps\((\d+)(?:,(true|false))?\)$/;
const CUBIC = new RegExp(`^cubicBezier\\(${Array(4).fill(DECIMAL).join(",")}\\)$`);
const SPRING = /^spring\(([\d.-]+),([\d.-]+)\)$/;

const parsed = new Map<string, Easing | null>();

/**
 * The easing that a keyframe's text names; null for linear and for any other text. It is asked for every
 * keyframed channel in every frame, so each text is read once.
 */
export function parseKeyframeEasing(text: string): Easing | null {
  if (!text || text === "linear") return null;
  let easing = parsed.get(text);
  if (easing === undefined) {
    easing = compileEasingText(text);
    parsed.set(text, easing);
  }
  return easing;
}

/** Progress as an easing text has it. */
export const applyNamedEasing = (text: string, progress: number): number =>
  parseKeyframeEasing(text)?.(progress) ?? progress;

function compileEasingText(text: string): Easing | null {
  const steps = STEPS.exec(text);
  if (steps) return createStepsEasing(Number(steps[1]), steps[2] === "true");
  const numbers = (CUBIC.exec(text) ?? SPRING.exec(text))?.slice(1).map(Number);
  if (!numbers?.every(Number.isFinite)) return null;
  if (numbers.length === 2) return createSpringEasing({ bounce: numbers[0], duration: numbers[1] }).ease;
  const [x1, y1, x2, y2] = numbers;
  return createCubicBezierEasing(x1, y1, x2, y2);
}

export interface EasingHandles {
  handles: { h1x: number; h1y: number; h2x: number; h2y: number };
  spring: { bounce: number; duration: number } | null;
}

const handles = (h1x: number, h1y: number, h2x: number, h2y: number) => ({ h1x, h1y, h2x, h2y });
const CUBIC_WITHIN = new RegExp(CUBIC.source.slice(1, -1));
const SPRING_WITHIN = new RegExp(SPRING.source.slice(1, -1));

/** What the curve editor shows for an easing text; null for steps, which have no curve. */
export function readEasingHandles(text: string): EasingHandles | null {
  if (text.startsWith("steps(")) return null;
  const spring = SPRING_WITHIN.exec(text);
  if (spring) {
    return {
      handles: handles(0.25, 0.25, 0.75, 0.75),
      spring: { bounce: Number(spring[1]), duration: Number(spring[2]) },
    };
  }
  const cubic = CUBIC_WITHIN.exec(text);
  if (!cubic) return { handles: handles(0, 0, 1, 1), spring: null };
  const [x1, y1, x2, y2] = cubic.slice(1).map(Number);
  return { handles: handles(x1, y1, x2, y2), spring: null };
}
