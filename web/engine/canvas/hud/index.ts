import { provideServices } from "@engine/world/core";
import { setCanvasCursor } from "./cursor";

provideServices({ setCanvasCursor });

export { buildSvgCursor, cursorValue, setCanvasCursor, setTimelineCursor } from "./cursor";
export { drawHud } from "./draw-hud";
export { drawInnerLabel } from "./inner-label";
export { pickLabelColour } from "./label-colour";
export { fitLabelText, measureText } from "./label-text";
export {
  type LabelChip,
  type LabelFacts,
  labelFrame,
  registerLabelChip,
  registerLabelFacts,
} from "./labels";
export { highlightAdjustmentTarget } from "./outlines";
export {
  type HudFrame,
  type HudPass,
  type HudPlace,
  isFocusedScene,
  registerFocusedScene,
  registerHudPass,
  registerSelectionDisplay,
  type SelectionDisplay,
  selectionDisplay,
} from "./passes";
export { registerFrameRegion } from "./selection";
export { ACCENT, addQuad, FOCUS_COLOUR, pushHudRegion, rectQuad, roundPixels, SNAP_COLOUR } from "./style";
export { mediaFrame } from "./transport";
