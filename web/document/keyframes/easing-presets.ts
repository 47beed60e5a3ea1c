import { TEXT_ANIMATOR_PROGRESS } from "@document/world/animation";
import { type EditorWorld, parentOf } from "@document/world/core";
import type { EasingText } from "./easing";

/** A named curve from (0, 0) to (1, 1) with its two handles. */
export interface EasingPreset {
  name: string;
  h1x: number;
  h1y: number;
  h2x: number;
  h2y: number;
}

/** In the order of pickers and look-ups: of two presets with the same handles the first one gives the name. */
export const EASING_PRESETS: readonly EasingPreset[] = (
  [
    ["Flow", 0.86, 0.14, 0.14, 0.86],
    ["Glide", 0.33, 0, 0, 1],
    ["Linear", 0.25, 0.25, 0.75, 0.75],
    ["Ease", 0.87, 0, 0.13, 1],
    ["Sweep", 0.7, 0.101, 0.3, 0.899],
    ["Smooth", 0.76, 0, 0.24, 1],
    ["Settle", 0.8, 0.27, 0.2, 0.75],
    ["Ease Out", 0.16, 1, 0.3, 1],
    ["Snap", 1, 0, 0, 1],
    ["Ease In", 0.42, 0, 1, 1],
    ["Ease In Out", 0.42, 0, 0.58, 1],
    ["Flip", 0.333, 0, 0.571, 1],
    ["Quad In", 0.55, 0.085, 0.68, 0.53],
    ["Quad Out", 0.25, 0.46, 0.45, 0.94],
    ["Quad In Out", 0.45, 0.03, 0.55, 0.97],
    ["Cubic In", 0.55, 0.055, 0.675, 0.19],
    ["Cubic Out", 0.215, 0.61, 0.355, 1],
    ["Cubic In Out", 0.645, 0.045, 0.355, 1],
    ["Quart In", 0.895, 0.03, 0.685, 0.22],
    ["Quart Out", 0.165, 0.84, 0.44, 1],
    ["Quart In Out", 0.77, 0, 0.175, 1],
    ["Expo In", 0.95, 0.05, 0.795, 0.035],
    ["Expo Out", 0.19, 1, 0.22, 1],
    ["Expo In Out", 1, 0, 0, 1],
    ["Sine In", 0.47, 0, 0.745, 0.715],
    ["Sine Out", 0.39, 0.575, 0.565, 1],
    ["Sine In Out", 0.445, 0.05, 0.55, 0.95],
  ] as const
).map(([name, h1x, h1y, h2x, h2y]) => ({ name, h1x, h1y, h2x, h2y }));

/** A number as easing texts hold it: never with an exponent, never minus zero. */
function plainDecimal(value: number): string {
  const text = String(value === 0 ? 0 : value);
  return text.includes("e") ? value.toFixed(20).replace(/\.?0+$/, "") : text;
}

const toFourDecimals = (value: number) => Math.round(value * 10_000) / 10_000;

export const formatCubicBezier = (x1: number, y1: number, x2: number, y2: number): EasingText =>
  `cubicBezier(${[x1, y1, x2, y2].map((value) => plainDecimal(toFourDecimals(value))).join(",")})`;

const presetText = ({ h1x, h1y, h2x, h2y }: EasingPreset) => formatCubicBezier(h1x, h1y, h2x, h2y);

/** Names that differ only in case, blanks and hyphens have the same key. */
const easingPresetKey = (name: string) => name.toLowerCase().replace(/[\s_-]+/g, "");
const TEXT_BY_KEY = new Map(
  EASING_PRESETS.map((preset) => [easingPresetKey(preset.name), presetText(preset)]),
);

/** The preset that a curve is, give or take what a drag of its handles misses. */
export const matchEasingPreset = (
  h1x: number,
  h1y: number,
  h2x: number,
  h2y: number,
): EasingPreset | undefined => {
  const near = (a: number, b: number) => Math.abs(a - b) < 0.001;
  return EASING_PRESETS.find(
    (preset) =>
      near(preset.h1x, h1x) && near(preset.h1y, h1y) && near(preset.h2x, h2x) && near(preset.h2y, h2y),
  );
};

// Reading what people and assistants write

const NUMBER = String.raw`\s*(-?\d*\.?\d+)\s*`;
const CUBIC = new RegExp(`^cubic-?bezier\\(${Array(4).fill(NUMBER).join(",")}\\)$`, "i");
const SPRING = new RegExp(`^spring\\(${NUMBER},${NUMBER}\\)$`, "i");
const STEPS = /^steps\(\s*(\d+)\s*(?:,\s*(true|false)\s*)?\)$/i;

/** The stored text of an easing written by name or as a curve. Throws a sentence that says what is allowed. */
export function parseEasingText(value: unknown): EasingText {
  if (value === null || value === undefined) return "";
  if (typeof value !== "string") {
    throw new Error(
      `An easing must be text like "Ease" or "cubicBezier(0.87,0,0.13,1)", not ${JSON.stringify(value)}`,
    );
  }
  const text = value.trim();
  if (text === "" || text.toLowerCase() === "linear") return "";
  const preset = TEXT_BY_KEY.get(easingPresetKey(text));
  if (preset) return preset;

  const cubic = CUBIC.exec(text);
  if (cubic) {
    const [x1, y1, x2, y2] = cubic.slice(1).map(Number);
    if (x1 < 0 || x1 > 1 || x2 < 0 || x2 > 1) throw new Error(`"${text}": x1 and x2 must be between 0 and 1`);
    return formatCubicBezier(x1, y1, x2, y2);
  }
  const steps = STEPS.exec(text);
  if (steps) return `steps(${steps[1]}${steps[2] ? `,${steps[2].toLowerCase()}` : ""})`;
  const spring = SPRING.exec(text);
  if (spring) return `spring(${spring.slice(1).map(Number).map(plainDecimal).join(",")})`;

  const names = EASING_PRESETS.map(({ name }) => name).join(", ");
  throw new Error(
    `Unknown easing "${text}". Use a preset name (${names}), "linear", "cubicBezier(x1,y1,x2,y2)", "steps(n)" or "spring(bounce,duration)".`,
  );
}

/** Rewrites every field "easing" inside a value to its stored text. Throws at the first that is none. */
export function normalizeEasingFields(value: unknown): void {
  if (Array.isArray(value)) {
    value.forEach(normalizeEasingFields);
  } else if (value !== null && typeof value === "object") {
    const fields = value as Record<string, unknown>;
    for (const [name, field] of Object.entries(fields)) {
      if (name === "easing" && (typeof field === "string" || field === null)) {
        fields[name] = parseEasingText(field);
      } else normalizeEasingFields(field);
    }
  }
}

// Curves of animations that leave

const STORED_CUBIC = /^cubicBezier\((-?[\d.]+),(-?[\d.]+),(-?[\d.]+),(-?[\d.]+)\)$/;

/** The curve played backwards. Texts that are no curve stay as they are. */
export function mirrorCubicBezier(text: EasingText): EasingText {
  const numbers = STORED_CUBIC.exec(text)?.slice(1).map(Number);
  if (!numbers?.every(Number.isFinite)) return text;
  const [x1, y1, x2, y2] = numbers;
  return formatCubicBezier(1 - x2, 1 - y2, 1 - x1, 1 - y1);
}

/** Whether a keyframe starts, or as the last one ends, a stretch in which an animation's progress falls. */
function startsFallingProgress(world: EditorWorld, keyframe: number): boolean {
  const { Cache, Keyframe, KeyframeTrack } = world.components;
  const track = parentOf(world, keyframe);
  if (track === null || KeyframeTrack.property[track] !== TEXT_ANIMATOR_PROGRESS) return false;
  const keyframes = Cache.keyframes[track] ?? [];
  const at = keyframes.indexOf(keyframe);
  if (at < 0 || keyframes.length < 2) return false;
  const start = Math.min(at, keyframes.length - 2);
  return Keyframe.value[keyframes[start + 1]] < Keyframe.value[keyframes[start]];
}

/**
 * An animation's exit runs its progress down. Its curve is shown mirrored, so that it reads like the same
 * curve of an entrance; writing it mirrors it back.
 */
export const easingForDisplay = (world: EditorWorld, keyframe: number, text: EasingText): EasingText =>
  startsFallingProgress(world, keyframe) ? mirrorCubicBezier(text) : text;
export const easingForStorage = easingForDisplay;
