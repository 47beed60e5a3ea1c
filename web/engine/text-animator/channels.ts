import { type AnimatorChannels, TextMotion } from "@engine/world/core";

/** The pose that a transform gives its units before they arrive; they come to rest at the defaults. */
export interface TransformChannels extends Record<string, number> {
  opacity: number;
  x: number;
  y: number;
  scale: number;
  /** Degrees, about the axis that points at the viewer. */
  rotation: number;
  rotationX: number;
  rotationY: number;
  perspective: number;
  z: number;
  skewX: number;
  skewY: number;
  blur: number;
  tracking: number;
  /** Switches: 0 or 1. */
  mask: number;
  alternate: number;
  cut: number;
}

export const TRANSFORM_CHANNEL_DEFAULTS: Readonly<TransformChannels> = {
  opacity: 1,
  x: 0,
  y: 0,
  scale: 1,
  rotation: 0,
  rotationX: 0,
  rotationY: 0,
  perspective: 0,
  z: 0,
  skewX: 0,
  skewY: 0,
  blur: 0,
  tracking: 0,
  mask: 0,
  alternate: 0,
  cut: 0,
};

export const makeChannelRecord = (channels?: AnimatorChannels | null): TransformChannels => ({
  ...TRANSFORM_CHANNEL_DEFAULTS,
  ...channels,
});

/** The channels of each group, by the group's bit in `rows` and `muted`. */
const GROUP_CHANNELS: readonly (readonly (keyof typeof TRANSFORM_CHANNEL_DEFAULTS)[])[] = [
  ["x", "y"],
  ["scale"],
  ["rotation", "rotationX", "rotationY", "perspective", "z"],
  ["opacity"],
  ["blur"],
  ["skewX", "skewY"],
  ["tracking"],
  ["mask"],
  ["alternate"],
  ["cut"],
];

/** The record to evaluate: channels of muted groups stand at their defaults. */
export function applyMutedChannelGroups(channels: TransformChannels): TransformChannels {
  const muted = Number.isFinite(channels.muted) ? channels.muted : 0;
  if (!muted) return channels;
  const heard = { ...channels };
  GROUP_CHANNELS.forEach((keys, bit) => {
    if (muted & (1 << bit)) for (const key of keys) heard[key] = TRANSFORM_CHANNEL_DEFAULTS[key];
  });
  return heard;
}

/** The transform that expresses a motion; null for motions that no transform can. */
export function getMotionChannels(motion: TextMotion, amount: number): TransformChannels | null {
  const fade = (channels: AnimatorChannels = {}) => makeChannelRecord({ opacity: 0, ...channels });
  switch (motion) {
    case TextMotion.FADE:
      return fade();
    case TextMotion.SLIDE_UP:
      return fade({ y: amount });
    case TextMotion.SLIDE_DOWN:
      return fade({ y: -amount });
    case TextMotion.SLIDE_LEFT:
      return fade({ x: amount });
    case TextMotion.SLIDE_RIGHT:
      return fade({ x: -amount });
    case TextMotion.SCALE:
      return fade({ scale: amount });
    case TextMotion.BLUR:
      return fade({ blur: amount });
    case TextMotion.ROTATE:
      return fade({ rotation: amount });
    case TextMotion.SPIN:
      return fade({ scale: 0, rotation: amount });
    case TextMotion.TWIST:
      return fade({ scale: 2, rotation: amount, x: -30, y: -30 });
    case TextMotion.RISE_SOFT:
      return fade({ y: amount, blur: Math.min(10, 4 + 0.25 * Math.abs(amount)) });
    case TextMotion.TRACK_IN:
      return fade({ tracking: amount });
    default:
      return null;
  }
}
