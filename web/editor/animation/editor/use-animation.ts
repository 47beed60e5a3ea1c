import { useLiveFieldOrUnset } from "@document/live";
import {
  type AnimationPhase,
  editTextAnimation,
  getAnimationPhase,
  readTextAnimator,
  type TextAnimationPatch,
  type TextAnimatorSettings,
  type TransformChannels,
  toTransformMotion,
} from "@document/text-animator";
import { useDocumentValue, useWorld } from "@ui/controls";
import { type Accessor, createMemo } from "solid-js";

/** An animation as its editor shows and changes it. */
export interface AnimationEditing {
  readonly animation: number;
  settings: Accessor<TextAnimatorSettings>;
  /** The pose of a transform, also of motions that are one by another name; null for all others. */
  channels: Accessor<TransformChannels | null>;
  phase: Accessor<AnimationPhase>;
  /** One undo step, or part of the drag that is going on. */
  edit: (patch: TextAnimationPatch) => void;
}

export function useAnimation(animation: number): AnimationEditing {
  const world = useWorld();
  const { TextAnimator } = world.components;
  const { motion, basis, order, overlap, amount, style, channels, delay, origin } = TextAnimator;
  const fields = [motion, basis, order, overlap, amount, style, channels, delay, origin].map((column) =>
    useLiveFieldOrUnset<unknown>(column, animation),
  );
  const settings = createMemo(() => {
    for (const read of fields) read();
    return readTextAnimator(world, animation);
  });
  return {
    animation,
    settings,
    channels: createMemo(() => toTransformMotion(settings())?.channels ?? null),
    phase: useDocumentValue(() => getAnimationPhase(world, animation)),
    edit: (patch) => editTextAnimation(world, animation, patch),
  };
}
