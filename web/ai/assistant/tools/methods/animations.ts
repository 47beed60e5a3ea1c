/*
 * Translates between the document's animation settings and the words that assistants use, and
 * reports an entrance or exit in those words. Each list pairs words with values, and several words
 * may share one value. A report is put together from the animation's settings, timing and
 * keyframes, and some fields are left out where they would say nothing, such as a pivot at the
 * center.
 */
import { easingForDisplay } from "@document/keyframes";
import {
  type AnimationPhase,
  findAnimationOfSide,
  matchTextPreset,
  mirrorOrderForPhase,
  readAnimationTiming,
  readTextAnimator,
  sortedKeyframesOf,
  textMotionLabel,
} from "@document/text-animator";
import { type EditorWorld, TextAnimatorBasis, TextAnimatorOrigin, TextUnitOrder } from "@document/world/core";
import { toHundredths } from "@ground/basics";
import type { Words } from "../protocol/arguments";

/** The words by which assistants know what animations go by; the first of those with one value is written back. */
export const UNIT_WORDS: Words<TextAnimatorBasis> = [
  ["layer", TextAnimatorBasis.LAYER],
  ["line", TextAnimatorBasis.LINE],
  ["word", TextAnimatorBasis.WORD],
  ["character", TextAnimatorBasis.CHAR],
  ["char", TextAnimatorBasis.CHAR],
  ["letter", TextAnimatorBasis.CHAR],
];
export const ORDER_WORDS: Words<TextUnitOrder> = [
  ["reading", TextUnitOrder.READING],
  ["reversed", TextUnitOrder.REVERSED],
  ["outwards", TextUnitOrder.CENTER_OUT],
  ["inwards", TextUnitOrder.EDGES_IN],
  ["random", TextUnitOrder.RANDOM],
];
/**
 * "centre" and "middle" are understood, but the report says "center", so that entry has to stay
 * ahead of them.
 */
export const PIVOT_WORDS: Words<TextAnimatorOrigin> = [
  ["center", TextAnimatorOrigin.CENTER],
  ["centre", TextAnimatorOrigin.CENTER],
  ["middle", TextAnimatorOrigin.CENTER],
  ["top", TextAnimatorOrigin.TOP],
  ["baseline", TextAnimatorOrigin.BASELINE],
  ["bottom", TextAnimatorOrigin.BOTTOM],
];

/**
 * Gives undefined for a value that no word stands for, so a new enum value needs an entry in its
 * list to be reported.
 */
const wordOf = <T>(words: Words<T>, value: T) => words.find(([, known]) => known === value)?.[0];

/** An animation as every tool reports it. */
export function describeAnimation(world: EditorWorld, animation: number, side: AnimationPhase) {
  const { Keyframe, Name } = world.components;
  const settings = readTextAnimator(world, animation);
  const { motion, basis, style, order, origin } = settings;
  // An empty name counts as none and gives way to a label made from the motion, unit and style.
  const name = Name[animation] || textMotionLabel(motion, basis, style);
  const timing = readAnimationTiming(world, animation);
  // Only the first keyframe in order speaks for the easing. Without keyframes the easing is empty
  // and its field is left out below.
  const [first] = sortedKeyframesOf(world, animation);
  const easing = first === undefined ? "" : Keyframe.easing[first];
  // The order is mirrored for the side, and is missing when the layer moves as a whole, because
  // there are no units to order. Times are cut to hundredths, so 0.333 s reads 0.33. Settings that
  // match no preset are called "custom".
  return {
    preset: matchTextPreset(settings, name)?.id ?? "custom",
    name,
    per: wordOf(UNIT_WORDS, basis),
    ...(basis !== TextAnimatorBasis.LAYER && {
      order: wordOf(ORDER_WORDS, mirrorOrderForPhase(order, side)),
    }),
    ...(origin !== TextAnimatorOrigin.CENTER && { pivot: wordOf(PIVOT_WORDS, origin) }),
    ...(timing && { seconds: toHundredths(timing.time), delay: toHundredths(timing.delay) }),
    ...(easing && { easing: easingForDisplay(world, first, easing) }),
  };
}

/** The entrance or exit of a layer; null without one. */
export function describeSide(world: EditorWorld, layer: number, side: AnimationPhase) {
  const animation = findAnimationOfSide(world, layer, side);
  return animation === null ? null : describeAnimation(world, animation, side);
}
