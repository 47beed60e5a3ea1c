export {
  type FillCrop,
  type FillCropView,
  fillCropFromFit,
  fillCropMatrix,
  fillCropToView,
  isValidFillCrop,
  resetFillCrop,
  rotateFillCrop,
  viewCropToFill,
} from "@document/paints/crop";
export {
  CROP_SCALE_MAX,
  CROP_SCALE_MIN,
  clampCropOffset,
  type SlotCrop,
  type SourceRect,
  slotCropAspect,
  slotCropRect,
} from "@document/paints/crop-window";
export { normalizeCssColor } from "@ground/page/css-colour";
export {
  type CapturedBackdrop,
  captureBlurredBackdrop,
  type DrawBehind,
  drawWithBehind,
  paintCapturedBackdrop,
  setBehind,
} from "./backdrop";
export { backdropReadings, boundDrawings, noteBoundDrawing } from "./bound";
export { blendModeOf, drawFills, type PaintHost } from "./fills";
export {
  type Adjustments,
  adjustments,
  backdropBlurOf,
  buildLayerFilter,
  effectFilterFunction,
  filterOf,
} from "./filter";
export { fitImageRect, type Rect } from "./fit";
export {
  addGradientStops,
  angularGradientStrokeStyle,
  buildAngularGradient,
  buildLinearGradient,
  buildRadialGradient,
  gradientPlacement,
  paintStyle,
} from "./gradient";
export { FAILED_MEDIA_COLOR, fullFrames, type Picture, shaderSourceRect } from "./media-fill";
export { type CanvasShadow, drawClippedShadow, drawOffsetShadow, type TracePath } from "./offset-shadow";
export { type Outline, outlineOf, traceEntityOutline, traceOutlineInset } from "./outline";
export { rectangleStart, startOn, startOutlineAt } from "./path-start";
export {
  type ShaderFillHost,
  type ShaderFills,
  shaderFills,
  shaderSourceOf,
} from "./shader-fill";
export { drawDropShadows, drawInnerShadows } from "./shadows";
export { isFilledWhole } from "./silhouette-shadow";
export { applyTextStrokeStyle, drawStrokes, hasStrokeSides, strokeSidesOf, strokeWidthOf } from "./strokes";
export {
  BLEND_OPERATIONS,
  canvasScaleOf,
  colorStyle,
  type DrawContext,
  FILTER_BLUR,
  measuredZoom,
  shadowBlurToCanvas,
  shadowOffset,
} from "./style";
export { getTintedImage } from "./tint";
export {
  type ControlRect,
  layoutVideoControls,
  type VideoControlsLayout,
  type VideoControlsState,
} from "./video-controls";
export { waveforms } from "./waveform-fill";
