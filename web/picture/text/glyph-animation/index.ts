export {
  computeTextAnimationState,
  scaleChannelsToRepeats,
  type TextSurroundings,
  textSurroundings,
} from "./animation";
export { readCounterOptions } from "./counter";
export { type AnimatorRecord, computeTextAnimatorGlyphs, type TextEye } from "./glyphs";
export { indexGlyphUnits } from "./units";
