import { TextMotion } from "@document/world/core";
import { clamp01 } from "@ground/basics";
import type { TransformChannels } from "./channels";
import { resolveAnimatorChannels, type TextAnimatorSettings } from "./settings";

export type WipeDirection = "right" | "left" | "up" | "down";

/** How one unit stands on its way. Angles in degrees. */
export interface UnitPose {
  alpha: number;
  dx: number;
  dy: number;
  scale: number;
  rotation: number;
  blur: number;
  sx: number;
  sy: number;
  skewX: number;
  skewY: number;
  /** The share of the unit that a wipe has uncovered. */
  wipe: number;
  wipeDirection: WipeDirection;
  mask: boolean;
  /** Only while the unit is turned out of the picture plane. */
  tiltX?: number;
  tiltY?: number;
  persp?: number;
  depthZ?: number;
}

const REST: UnitPose = {
  alpha: 1,
  dx: 0,
  dy: 0,
  scale: 1,
  rotation: 0,
  blur: 0,
  sx: 1,
  sy: 1,
  skewX: 0,
  skewY: 0,
  wipe: 1,
  wipeDirection: "right",
  mask: false,
};

const WIPES: Partial<Record<TextMotion, WipeDirection>> = {
  [TextMotion.WIPE_RIGHT]: "right",
  [TextMotion.WIPE_LEFT]: "left",
  [TextMotion.WIPE_UP]: "up",
  [TextMotion.WIPE_DOWN]: "down",
};

/** The pose of a motion that no transform expresses. */
export function computeMotionPose(motion: TextMotion, _amount: number, progress: number): UnitPose {
  const share = clamp01(progress);
  const wipeDirection = WIPES[motion];
  if (wipeDirection) return { ...REST, wipe: share, wipeDirection };
  if (motion === TextMotion.DRAW) return REST;
  if (motion === TextMotion.SHINE) {
    const gleam = 0.55 + 0.45 * Math.exp(-(((share - 0.5) / 0.22) ** 2));
    return { ...REST, alpha: Math.max(share, gleam) };
  }
  return { ...REST, alpha: share };
}

const cosine = (degrees: number) => (degrees === 0 ? 1 : Math.cos((degrees * Math.PI) / 180));

/** The pose on the way from a transform to rest. Beyond 1 the unit overshoots; only opacity and blur stop there. */
export function computeChannelPose(channels: TransformChannels, progress: number): UnitPose {
  const share = clamp01(progress);
  const left = Number.isFinite(progress) ? 1 - progress : 1 - share;
  const tiltX = channels.rotationX * left;
  const tiltY = channels.rotationY * left;
  const pose: UnitPose = {
    alpha: channels.cut > 0 ? (share > 1e-6 ? 1 : 0) : channels.opacity + (1 - channels.opacity) * share,
    dx: channels.x * left,
    dy: channels.y * left,
    scale: channels.scale + (1 - channels.scale) * (1 - left),
    rotation: channels.rotation * left,
    blur: channels.blur * (1 - share),
    sx: cosine(tiltY),
    sy: cosine(tiltX),
    skewX: channels.skewX * left,
    skewY: channels.skewY * left,
    wipe: 1,
    wipeDirection: "right",
    mask: channels.mask > 0,
  };
  if (tiltX === 0 && tiltY === 0) return pose;
  return { ...pose, tiltX, tiltY, persp: channels.perspective, depthZ: channels.z * left };
}

/** The pose of one unit of an animator at its own progress. */
export function evaluateUnitState(
  animator: Pick<TextAnimatorSettings, "motion" | "amount" | "channels">,
  progress: number,
): UnitPose {
  const channels = resolveAnimatorChannels(animator);
  return channels
    ? computeChannelPose(channels, progress)
    : computeMotionPose(animator.motion, animator.amount, progress);
}
