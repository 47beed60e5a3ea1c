export { buildSvgCursor, cursorValue, setCanvasCursor, setTimelineCursor } from "./cursor";
export { drawHud, joinHud } from "./draw-hud";
export { contrastingOutlineColor } from "./label-colour";
export { fitLabelText, measureText, truncateTextToWidth } from "./label-text";
export { type LabelChip, type LabelFacts, labelFacts, labelFrame, registerLabelChip } from "./labels";
export {
  type HudFrame,
  type HudPass,
  type HudPlace,
  registerHudPass,
  registerSelectionDisplay,
  type SelectionDisplay,
  selectionDisplay,
} from "./passes";
export { registerFrameRegion } from "./selection";
export { ACCENT, addQuad, FOCUS_COLOUR, pushHudRegion, rectQuad, roundPixels, SNAP_COLOUR } from "./style";
export { mediaFrame } from "./transport";
