export { AnimationsSection } from "./animations-section";
export { BezierHandlesEditor } from "./easing/bezier-editor";
export { EasingPicker, type EasingPickerProps } from "./easing/easing-picker";
export { EasingPreview } from "./easing/easing-preview";
export {
  type CurveHandles,
  easingKind,
  nameOfCurve,
  nameOfSpring,
  readCurve,
  readSpring,
  writeCurve,
  writeSpring,
} from "./easing/easing-text";
export { InterpolationPanel } from "./easing/interpolation-panel";
export { SpringCurveEditor } from "./easing/spring-editor";
export { StepsEditor } from "./easing/steps-editor";
export { showAnimation } from "./open-panels";
