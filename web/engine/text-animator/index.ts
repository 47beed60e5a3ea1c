export {
  type FrameRange,
  getClipFrameRange,
  getDefaultMotionAmount,
  normalizeOrigin,
  TEXT_ANIMATOR_PROGRESS,
} from "@engine/world/animation";
export {
  applyMutedChannelGroups,
  getMotionChannels,
  makeChannelRecord,
  TRANSFORM_CHANNEL_DEFAULTS,
  type TransformChannels,
} from "./channels";
export {
  computeChannelPose,
  computeMotionPose,
  evaluateUnitState,
  type UnitPose,
  type WipeDirection,
} from "./pose";
export {
  DEFAULT_ANIMATION_EASING,
  getAnimationPreviewState,
  previewedEntity,
  registerPreviewActivity,
  startAnimationPreview,
  stopAnimationPreview,
} from "./preview";
export { readTextAnimator, resolveAnimatorChannels, type TextAnimatorSettings } from "./settings";
export {
  computeStaggerWindow,
  computeUnitOrder,
  isRevealUnitShown,
  overlapStaggerSeconds,
  type StaggerWindow,
  unitProgress,
  wipeRect,
} from "./stagger";
