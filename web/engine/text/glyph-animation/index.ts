export {
  computeTextAnimationState,
  registerTextSurroundings,
  scaleChannelsToRepeats,
  type TextSurroundings,
} from "./animation";
export { formatCounterValue, readCounterOptions } from "./counter";
export {
  type AnimatorRecord,
  computeTextAnimatorGlyphs,
  type TextEye,
} from "./glyphs";
export { indexGlyphUnits } from "./units";
