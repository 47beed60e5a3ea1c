/*
 * Holds the wording and the ranges that menus and names of animations draw on, keyed by motion,
 * basis, order and style. The option lists pair a stored value with its label in the order of
 * display, while textMotionLabel composes a default name from the motion, the basis and the style.
 * Presets take their default delays and labels from here, and the commands rely on the basis
 * labels when they swap the ending of a name. The tables are constant and the functions depend on
 * their arguments and these tables alone.
 */
import {
  CounterStyle,
  RevealCaretStyle,
  ScrambleSet,
  TextAnimatorBasis,
  TextAnimatorOrigin,
  TextMotion,
  TextUnitOrder,
} from "@document/world/core";

/** One entry of a menu or a picker. */
export interface LabelledValue<T> {
  value: T;
  label: string;
}
/**
 * The assertion hides a missing label from the compiler, so `order` may list only values that
 * `labels` covers.
 */
const options = <T extends number>(labels: Partial<Record<T, string>>, order: readonly T[]) =>
  order.map((value) => ({ value, label: labels[value]! }));

/**
 * Being a full Record, this table fails to compile when a motion lacks a label.
 */
const MOTION_LABELS: Record<TextMotion, string> = {
  [TextMotion.REVEAL]: "Appear",
  [TextMotion.SCRAMBLE]: "Scramble",
  [TextMotion.FADE]: "Fade",
  [TextMotion.SLIDE_UP]: "Slide ↑",
  [TextMotion.SLIDE_DOWN]: "Slide ↓",
  [TextMotion.SLIDE_LEFT]: "Slide ←",
  [TextMotion.SLIDE_RIGHT]: "Slide →",
  [TextMotion.SCALE]: "Scale",
  [TextMotion.BLUR]: "Blur",
  [TextMotion.ROTATE]: "Rotate",
  [TextMotion.WIPE_RIGHT]: "Mask →",
  [TextMotion.WIPE_LEFT]: "Mask ←",
  [TextMotion.WIPE_UP]: "Mask ↑",
  [TextMotion.WIPE_DOWN]: "Mask ↓",
  [TextMotion.SPIN]: "Spin",
  [TextMotion.TWIST]: "Twist",
  [TextMotion.VOLUME]: "Volume",
  [TextMotion.RISE_SOFT]: "Soft rise",
  [TextMotion.TRACK_IN]: "Tracking",
  [TextMotion.SHINE]: "Shine",
  [TextMotion.MOVE]: "Transform",
  [TextMotion.COUNTER]: "Counter",
  [TextMotion.DRAW]: "Draw",
};

/** These work on characters, which only texts have. */
const TEXT_ONLY_MOTIONS: ReadonlySet<TextMotion> = new Set([
  TextMotion.REVEAL,
  TextMotion.SCRAMBLE,
  TextMotion.TRACK_IN,
  TextMotion.COUNTER,
]);
/**
 * Decides whether makeMotionPreset marks a preset for texts even when it moves the whole layer.
 */
export const isTextOnlyMotion = (motion: TextMotion): boolean => TEXT_ONLY_MOTIONS.has(motion);

/**
 * Also used in lower case inside names such as "Fade by word". The pattern in the commands that
 * strips such endings lists the same four words, so both must change together.
 */
const BASIS_LABELS: Record<TextAnimatorBasis, string> = {
  [TextAnimatorBasis.LAYER]: "Layer",
  [TextAnimatorBasis.LINE]: "Line",
  [TextAnimatorBasis.WORD]: "Word",
  [TextAnimatorBasis.CHAR]: "Character",
};
export const TEXT_BASIS_OPTIONS: readonly LabelledValue<TextAnimatorBasis>[] = options(
  BASIS_LABELS,
  Object.values(TextAnimatorBasis),
);

export const TEXT_ORDER_OPTIONS: readonly LabelledValue<TextUnitOrder>[] = [
  { value: TextUnitOrder.READING, label: "Left to right" },
  { value: TextUnitOrder.REVERSED, label: "Right to left" },
  { value: TextUnitOrder.CENTER_OUT, label: "Outwards" },
  { value: TextUnitOrder.EDGES_IN, label: "Inwards" },
  { value: TextUnitOrder.RANDOM, label: "Random" },
];

/** The order of an entrance as the exit plays it, and back. */
export function mirrorOrderForPhase(order: TextUnitOrder, phase: "in" | "out"): TextUnitOrder {
  // For an exit the pairs swap, and swapping twice gives the first order back. RANDOM has no
  // counterpart and falls through unchanged.
  if (phase === "in") return order;
  if (order === TextUnitOrder.READING) return TextUnitOrder.REVERSED;
  if (order === TextUnitOrder.REVERSED) return TextUnitOrder.READING;
  if (order === TextUnitOrder.CENTER_OUT) return TextUnitOrder.EDGES_IN;
  if (order === TextUnitOrder.EDGES_IN) return TextUnitOrder.CENTER_OUT;
  return order;
}

export const TEXT_ORIGIN_OPTIONS: readonly LabelledValue<TextAnimatorOrigin>[] = [
  { value: TextAnimatorOrigin.TOP, label: "Top" },
  { value: TextAnimatorOrigin.CENTER, label: "Center" },
  { value: TextAnimatorOrigin.BASELINE, label: "Baseline" },
  { value: TextAnimatorOrigin.BOTTOM, label: "Bottom" },
];

export const CARET_STYLE_OPTIONS: readonly LabelledValue<RevealCaretStyle>[] = [
  { value: RevealCaretStyle.NONE, label: "None" },
  { value: RevealCaretStyle.BAR, label: "Bar" },
  { value: RevealCaretStyle.BLOCK, label: "Block" },
];
export const SCRAMBLE_SET_OPTIONS: readonly LabelledValue<ScrambleSet>[] = [
  { value: ScrambleSet.MIXED, label: "Mixed" },
  { value: ScrambleSet.LETTERS, label: "Letters" },
  { value: ScrambleSet.DIGITS, label: "Digits" },
  { value: ScrambleSet.SYMBOLS, label: "Symbols" },
  { value: ScrambleSet.BLOCKS, label: "Blocks" },
  { value: ScrambleSet.BINARY, label: "Binary" },
];
export const COUNTER_STYLE_OPTIONS: readonly LabelledValue<CounterStyle>[] = [
  { value: CounterStyle.ROLL, label: "Roll" },
  { value: CounterStyle.TALLY, label: "Tally" },
];

/**
 * Bounds, step and unit of the control for an amount; an empty unit means that the number stands
 * alone.
 */
export interface MotionAmountRange {
  label: string;
  min: number;
  max: number;
  step: number;
  unit: string;
}
const range = (label: string, min: number, max: number, unit: string): MotionAmountRange => ({
  label,
  min,
  max,
  step: 1,
  unit,
});
/**
 * One object shared by the four slides, so a change to it reaches them all.
 */
const DISTANCE = range("Distance", 0, 400, "px");
/**
 * Negative angles turn the other way, hence the range on both sides of zero.
 */
const ANGLE = range("Angle", -360, 360, "°");
/**
 * A motion missing here has no adjustable amount. matchTextPreset relies on that too, and compares
 * amounts only for the motions listed.
 */
const AMOUNT_RANGES: Partial<Record<TextMotion, MotionAmountRange>> = {
  [TextMotion.SLIDE_UP]: DISTANCE,
  [TextMotion.SLIDE_DOWN]: DISTANCE,
  [TextMotion.SLIDE_LEFT]: DISTANCE,
  [TextMotion.SLIDE_RIGHT]: DISTANCE,
  [TextMotion.SCALE]: range("From", 0, 300, "%"),
  [TextMotion.BLUR]: range("Blur", 0, 60, "px"),
  [TextMotion.ROTATE]: ANGLE,
  [TextMotion.SPIN]: ANGLE,
  [TextMotion.TWIST]: ANGLE,
  [TextMotion.SCRAMBLE]: range("Speed", 4, 120, ""),
  [TextMotion.RISE_SOFT]: range("Rise", -200, 200, "px"),
  [TextMotion.TRACK_IN]: range("Spread", -40, 40, "px"),
};
/** How a motion's amount is set; null for motions without one. */
export const getMotionAmountRange = (motion: TextMotion): MotionAmountRange | null =>
  AMOUNT_RANGES[motion] ?? null;

/** Seconds between the starts of two units, unless somebody chooses others. */
export function defaultUnitDelay(basis: TextAnimatorBasis): number {
  // Finer units follow one another faster because there are more of them. Ten characters at 0.03
  // seconds put the last start 0.27 seconds after the first; a whole layer has one unit and needs
  // no delay.
  if (basis === TextAnimatorBasis.LINE) return 0.15;
  if (basis === TextAnimatorBasis.WORD) return 0.08;
  return basis === TextAnimatorBasis.CHAR ? 0.03 : 0;
}

/** What an animation is called until somebody renames it. */
export function textMotionLabel(motion: TextMotion, basis: TextAnimatorBasis, style = 0): string {
  const unit = BASIS_LABELS[basis]?.toLowerCase();
  // The special names come first, since they leave out the unit: a scramble by character is just
  // "Scramble".
  if (motion === TextMotion.SCRAMBLE) return MOTION_LABELS[motion];
  if (motion === TextMotion.COUNTER) return style === CounterStyle.TALLY ? "Tally" : "Counter";
  // Any style other than 0 turns a reveal by character into "Typewriter"; with style 0 it goes on
  // to "Appear character".
  if (motion === TextMotion.REVEAL && basis === TextAnimatorBasis.CHAR && style !== 0) return "Typewriter";
  // A transform is called "Custom" here, although its entry in the table reads "Transform".
  const label = motion === TextMotion.MOVE ? "Custom" : (MOTION_LABELS[motion] ?? "Animation");
  if (!unit || basis === TextAnimatorBasis.LAYER) return label;
  // A reveal takes the unit without "by", as in "Appear word", where a fade gives "Fade by word".
  return motion === TextMotion.REVEAL ? `${label} ${unit}` : `${label} by ${unit}`;
}
