/*
 * Translates between easing texts and the shapes that the controls edit. easingKind sorts a text
 * into one of three kinds, the read functions take it apart with a fallback for what they can't
 * parse, and the write functions build it again. The naming functions look a shape up among
 * presets and saved easings, and setEasing stores a text on keyframes.
 */
import {
  type EasingPreset,
  type EasingText,
  easingForStorage,
  findCustomBezierEasing,
  findCustomSpringEasing,
  formatCubicBezier,
  matchEasingPreset,
  SPRING_PRESETS,
  type SpringShape,
} from "@document/keyframes";
import { findSiblingKeyframesAtTime, readEasingHandles } from "@document/world/animation";
import { type EditorWorld, setComponent } from "@document/world/core";

/** The two handles of a curve from (0, 0) to (1, 1). */
export type CurveHandles = Omit<EasingPreset, "name">;
export type EasingKind = "hold" | "curve" | "spring";

export const HOLD = "steps(1)";
export const DEFAULT_SPRING: SpringShape = { bounce: 0.5, duration: 628 };
const UNREADABLE_SPRING: SpringShape = { bounce: 0.5, duration: 500 };
const STRAIGHT: CurveHandles = { h1x: 0, h1y: 0, h2x: 1, h2y: 1 };

/**
 * Judges by the prefix alone. Any other text counts as a curve, even one that readCurve can't
 * parse and gives back as a straight line.
 */
export function easingKind(text: EasingText): EasingKind {
  if (text.startsWith("steps(")) return "hold";
  return text.startsWith("spring(") ? "spring" : "curve";
}
/**
 * The count must stand alone in the brackets: steps(4) gives 4, while a text without such a match
 * gives 1.
 */
export const readStepCount = (text: EasingText): number => Number(/steps\((\d+)\)/.exec(text)?.[1] ?? 1);
export const readCurve = (text: EasingText): CurveHandles => readEasingHandles(text)?.handles ?? STRAIGHT;
export const readSpring = (text: EasingText): SpringShape =>
  readEasingHandles(text)?.spring ?? UNREADABLE_SPRING;

export const writeSteps = (count: number): EasingText => `steps(${count})`;
export const writeSpring = ({ bounce, duration }: SpringShape): EasingText => `spring(${bounce},${duration})`;
export function writeCurve({ h1x, h1y, h2x, h2y }: CurveHandles): EasingText {
  const isStraight = h1x === 0 && h1y === 0 && h2x === 1 && h2y === 1;
  return isStraight ? "" : formatCubicBezier(h1x, h1y, h2x, h2y);
}

export function nameOfCurve({ h1x, h1y, h2x, h2y }: CurveHandles): string | undefined {
  // Every straight curve runs alike, wherever its handles lie on it.
  if (h1x === h1y && h2x === h2y) return "Linear";
  // Presets are tried first, so a saved easing with the same handles shows under the preset's
  // name.
  const known = matchEasingPreset(h1x, h1y, h2x, h2y) ?? findCustomBezierEasing(h1x, h1y, h2x, h2y);
  return known?.name;
}
export function nameOfSpring({ bounce, duration }: SpringShape): string | undefined {
  // Both numbers must be equal exactly; a spring that is merely close to a preset isn't named
  // after it.
  const preset = SPRING_PRESETS.find((known) => known.bounce === bounce && known.duration === duration);
  return preset?.label ?? findCustomSpringEasing(bounce, duration)?.name;
}

/** Eases keyframes, and with them those of their other channels, by a text as people read it. */
export function setEasing(world: EditorWorld, keyframes: Iterable<number>, text: EasingText): void {
  const targets = new Set(keyframes);
  // Loops over a copy, because a Set also visits entries added during its iteration and would go
  // on to the siblings of siblings. The Set itself makes sure that each keyframe is written once.
  for (const keyframe of [...targets]) {
    for (const sibling of findSiblingKeyframesAtTime(world, keyframe)) targets.add(sibling);
  }
  world.history.transaction("Set easing", () => {
    for (const keyframe of targets) {
      // Worked out for each keyframe, since the stored form may depend on it.
      const easing = easingForStorage(world, keyframe, text);
      setComponent(world, keyframe, world.components.Keyframe, { easing });
    }
  });
}
