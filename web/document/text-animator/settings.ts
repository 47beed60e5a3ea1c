import { getDefaultMotionAmount, normalizeOrigin } from "@document/world/animation";
import {
  type AnimatorChannels,
  type EditorWorld,
  TextAnimatorBasis,
  type TextAnimatorOrigin,
  TextMotion,
  TextUnitOrder,
} from "@document/world/core";
import {
  applyMutedChannelGroups,
  getMotionChannels,
  makeChannelRecord,
  type TransformChannels,
} from "./channels";

/** How an animator moves the units of a layer. */
export interface TextAnimatorSettings {
  motion: TextMotion;
  basis: TextAnimatorBasis;
  order: TextUnitOrder;
  /** 0 to 1: how far consecutive units overlap when there is no delay. */
  overlap: number;
  amount: number;
  /** A variant of the motion: its caret, its characters or its way of counting. */
  style: number;
  channels: AnimatorChannels | null;
  /** Seconds between the starts of consecutive units; 0 leaves it to the overlap. */
  delay: number;
  origin: TextAnimatorOrigin;
}

export function readTextAnimator(world: EditorWorld, animator: number): TextAnimatorSettings {
  const { TextAnimator } = world.components;
  const motion = TextAnimator.motion[animator] ?? TextMotion.FADE;
  return {
    motion,
    basis: TextAnimator.basis[animator] ?? TextAnimatorBasis.LAYER,
    order: TextAnimator.order[animator] ?? TextUnitOrder.READING,
    overlap: TextAnimator.overlap[animator] ?? 0,
    amount: TextAnimator.amount[animator] ?? getDefaultMotionAmount(motion),
    style: TextAnimator.style[animator] ?? 0,
    channels: TextAnimator.channels[animator] ?? null,
    delay: TextAnimator.delay[animator] ?? 0,
    origin: normalizeOrigin(TextAnimator.origin[animator]),
  };
}

/** Stored records are replaced, never changed, and are asked for in every frame. */
const evaluated = new WeakMap<AnimatorChannels, TransformChannels>();
const REST = makeChannelRecord();

function evaluatedChannels(channels: AnimatorChannels): TransformChannels {
  let record = evaluated.get(channels);
  if (!record) evaluated.set(channels, (record = applyMutedChannelGroups(makeChannelRecord(channels))));
  return record;
}

/** The transform that an animator applies; null for motions without one. */
export function resolveAnimatorChannels({
  motion,
  amount,
  channels,
}: Pick<TextAnimatorSettings, "motion" | "amount" | "channels">): Readonly<TransformChannels> | null {
  if (motion !== TextMotion.MOVE) return getMotionChannels(motion, amount);
  return channels ? evaluatedChannels(channels) : REST;
}
