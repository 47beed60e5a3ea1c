import { type Easing, parseKeyframeEasing } from "@document/world/animation";
import { clamp01 } from "@ground/basics";

/**
 * An easing as it is stored: "" or "linear", "cubicBezier(x1,y1,x2,y2)", "spring(bounce,duration)" or
 * "steps(n)", which holds. Without blanks; any other text is linear.
 */
export type EasingText = string;

/** The curve that an easing text names. Curves and springs may pass beyond 0 and 1; linear does not. */
export const resolveEasing = (text?: EasingText | null): Easing =>
  (text ? parseKeyframeEasing(text) : null) ?? clamp01;

// How a text gives way to the next one

export const DEFAULT_SCRAMBLE_SECONDS = 0.5;

const SCRAMBLE = /^velkScramble\(([\d.]+)\)$/;

/** The easing of a text keyframe whose successor arrives through random characters. */
export const formatScrambleEasing = (seconds: number): EasingText =>
  `velkScramble(${Math.max(0.05, Math.round(seconds * 100) / 100)})`;

/** The seconds of such an easing; null for texts that are cut. */
export function parseScrambleEasing(text?: EasingText | null): number | null {
  const seconds = Number(SCRAMBLE.exec(text ?? "")?.[1] ?? Number.NaN);
  return Number.isFinite(seconds) ? seconds : null;
}
