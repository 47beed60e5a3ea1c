export {
  type FrameRange,
  getClipFrameRange,
  getDefaultMotionAmount,
  normalizeOrigin,
  TEXT_ANIMATOR_PROGRESS,
} from "@document/world/animation";
export * from "./channels";
export * from "./clipboard";
export {
  addTextAnimation,
  applyTextAnimationPreset,
  editTextAnimation,
  hasStrengthKeyAt,
  keyAnimationStrength,
  removeAnimation,
  setAnimationHidden,
  setTextAnimationPhase,
  type TextAnimationPatch,
  toggleAnimationStrengthKey,
} from "./commands";
export * from "./labels";
export * from "./layer-animations";
export {
  computeChannelPose,
  computeMotionPose,
  evaluateUnitState,
  type UnitPose,
  type WipeDirection,
} from "./pose";
export * from "./presets";
export {
  DEFAULT_ANIMATION_EASING,
  getAnimationPreviewState,
  playAnimationOnce,
  previewActivity,
  previewedEntity,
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
export {
  type AnimationPhase,
  countAnimationUnits,
  findProgressTrack,
  getAnimationPhase,
  getAnimationStrength,
  getAnimatorEasingAt,
  getTextAnimationSpan,
  isOutAnimation,
  layerFrameRate,
  listLayerAnimators,
  sortedKeyframesOf,
  updateTextAnimatorDelays,
  writeInOutKeyframes,
} from "./timing";
