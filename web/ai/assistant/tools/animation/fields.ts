/*
 * Holds the settings that an animation takes from tool arguments, and writes them to the document.
 * The schema fields tell a client what it can send, and applyAnimationOptions reads the same names
 * back: most are gathered into one patch, while duration, delay and easing are set one after
 * another. A setting whose argument is left out isn't touched, so the same path serves a new
 * animation and a later change.
 */
import { isRecord } from "@contracts/values";
import { easingForStorage, parseEasingText } from "@document/keyframes";
import {
  type AnimationPhase,
  editTextAnimation,
  mirrorOrderForPhase,
  setAnimationDelay,
  setAnimationDuration,
  sortedKeyframesOf,
  type TextAnimationPatch,
  TRANSFORM_CHANNEL_DEFAULTS,
  TRANSFORM_CHANNEL_FIELDS,
} from "@document/text-animator";
import { type EditorWorld, setComponent } from "@document/world/core";
import { clamp } from "@ground/basics";
import { ORDER_WORDS, PIVOT_WORDS, UNIT_WORDS } from "../methods/animations";
import { type Limits, requireNumberArg, taughtWords, type Words, wordArg } from "../protocol/arguments";
import { type ArgumentSchema, number, type ToolArguments, text } from "../protocol/tool";

export const SIDE_WORDS: Words<AnimationPhase> = [
  ["in", "in"],
  ["out", "out"],
];

/** What can be set of every animation, when it is added and later. */
export const ANIMATION_FIELDS: Readonly<Record<string, ArgumentSchema>> = {
  duration: number("seconds the animation takes (default: the preset's)"),
  delay: number("seconds: an In after the layer starts, an Out before the layer ends"),
  per: {
    type: "string",
    enum: taughtWords(UNIT_WORDS),
    description: "animate the whole layer, or by line, word or character",
  },
  order: { type: "string", enum: taughtWords(ORDER_WORDS), description: "order of the units" },
  stagger: number("seconds between one unit and the next (0 = fit them in the duration)"),
  pivot: {
    type: "string",
    enum: taughtWords(PIVOT_WORDS),
    description: "the height in each unit that rotation, 3D turns and scale pivot on; center by default",
  },
  easing: text('a preset name ("Ease", "Flow", "Ease Out" …) or "cubicBezier(x1,y1,x2,y2)"'),
  start_from: {
    type: "object",
    description:
      "Transform animations: where each unit starts: opacity 0..1, x and y in px, scale, rotation in degrees, rotationX and rotationY in degrees with perspective 0..100 and z (depth in px toward the viewer), skewX and skewY in degrees, blur in px, tracking, and the 0/1 flags mask and cut",
  },
  counter_from: number("Counter and Tally: the number counted from (the text is the end value and format)"),
};

/**
 * From nothing to an hour, shared by duration, delay and stagger.
 */
const SECONDS: Limits = [0, 3600];

/** The numbers among the channels of a transform, within what the panel allows. */
function readChannels(given: unknown) {
  if (!isRecord(given)) return undefined;
  // Unknown names and values that aren't numbers are dropped without an error. The own-key check
  // also keeps out names that any object inherits, such as "constructor".
  const channels = Object.entries(given).flatMap(([key, value]) => {
    if (!Object.hasOwn(TRANSFORM_CHANNEL_DEFAULTS, key) || typeof value !== "number") return [];
    const field = TRANSFORM_CHANNEL_FIELDS.find((one) => one.key === key);
    // The panel's bounds are in its own units, and the factor leads back to stored ones: a field
    // from 0 to 100 with a factor of 100 allows 0 to 1. A channel without a field is held to 0 to
    // 1, the range of a flag.
    const limits: Limits = field ? [field.min / field.factor, field.max / field.factor] : [0, 1];
    return [[key, clamp(value, ...limits)] as const];
  });
  // An empty result becomes undefined, so that readSettings adds no channels and a start_from
  // without usable entries causes no edit.
  return channels.length ? Object.fromEntries(channels) : undefined;
}

function readSettings(args: ToolArguments, side: AnimationPhase): TextAnimationPatch {
  const basis = wordArg(args.per, "per", UNIT_WORDS);
  const order = wordArg(args.order, "order", ORDER_WORDS);
  const origin = wordArg(args.pivot, "pivot", PIVOT_WORDS);
  const channels = readChannels(args.start_from);
  // Spreading false adds no key, so the patch holds just what was given and is empty when nothing
  // was. Some names change on the way: per becomes basis, pivot becomes origin, counter_from
  // becomes amount. The patch's delay is the gap between units and comes from stagger; the
  // argument called delay is handled in applyAnimationOptions.
  return {
    ...(basis !== undefined && { basis }),
    // An exit is stored as the entrance that it plays backwards.
    ...(order !== undefined && { order: mirrorOrderForPhase(order, side) }),
    ...(args.stagger !== undefined && { delay: requireNumberArg(args.stagger, "stagger", SECONDS) }),
    ...(origin !== undefined && { origin }),
    ...(channels && { channels }),
    ...(args.counter_from !== undefined && {
      amount: requireNumberArg(args.counter_from, "counter_from", [-1e12, 1e12]),
    }),
  };
}

/** Gives an animation what the arguments say of it, within the open step. */
export function applyAnimationOptions(
  world: EditorWorld,
  animation: number,
  side: AnimationPhase,
  args: ToolArguments,
): void {
  const settings = readSettings(args, side);
  if (Object.keys(settings).length) editTextAnimation(world, animation, settings);
  if (args.duration !== undefined) {
    // An animation lasts at least one frame: at 30 frames a second, a duration of 0 becomes 1/30
    // of a second. The inner maximum keeps a frame rate of 0 from dividing by zero.
    const shortest = 1 / Math.max(1, world.frameRate);
    const seconds = requireNumberArg(args.duration, "duration", SECONDS);
    setAnimationDuration(world, animation, Math.max(shortest, seconds));
  }
  if (args.delay !== undefined)
    setAnimationDelay(world, animation, requireNumberArg(args.delay, "delay", SECONDS));
  if (args.easing === undefined) return;
  // The easing is written to the first keyframe in sorted order. An animation without keyframes
  // has no place for it, and the argument then has no effect. Text from which the parser gets
  // nothing becomes the straight curve.
  const [first] = sortedKeyframesOf(world, animation);
  if (first === undefined) return;
  // Without a curve of its own it would have the usual one.
  const easing = parseEasingText(args.easing) || "cubicBezier(0,0,1,1)";
  setComponent(world, first, world.components.Keyframe, { easing: easingForStorage(world, first, easing) });
}
