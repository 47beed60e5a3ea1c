/*
 * Importing this module wires the pointer gestures into the canvas. As it loads, the drawing hooks
 * get the handlers for layers and for the bare canvas, and the input side gets its pass-through
 * and pick rules; the handlers themselves run later, when events arrive. The exports below gather
 * the gesture entry points and registration functions for callers outside this folder.
 */
import { provide } from "@engine/basics";
import { registerPassThrough, registerPickRules } from "@engine/canvas/input";
import { isExcludedFromCanvas } from "@engine/canvas/snap";
import { drawHooks } from "@engine/render/draw";
import { handleSelectGesture } from "./layers";
import { liftedLayer } from "./lift";
import { handleCanvasGesture } from "./marquee";
import { followLayers } from "./selection";
import { passesSelectionFrame } from "./selection-zone";

provide(drawHooks, {
  onLayerPointer: handleSelectGesture,
  onCanvasPointer: handleCanvasGesture,
  lifted: liftedLayer,
  isExcluded: isExcludedFromCanvas,
});
// Both registrations are side effects of the import, so this module has to load before the first
// pointer event that should follow these rules.
registerPassThrough(passesSelectionFrame);
registerPickRules(followLayers);

export { createDragWriter, type DragWriter } from "./drag-writer";
export {
  handleChipGesture,
  handleSelectGesture,
  handleTransportGesture,
  registerLabelEditor,
} from "./layers";
export { deselectAll, handleCanvasGesture, marqueeQuad } from "./marquee";
export { handleMoveGesture } from "./move";
export { scenesUnderPointer } from "./reparent";
export { handleResizeGesture } from "./resize";
export { handleRotateGesture } from "./rotate";
export {
  clearSecondarySelections,
  type GestureServices,
  gestureServices,
  type InnerDrag,
  isPickedAsParent,
  registerDeselect,
  registerDoubleClick,
  registerDrop,
  registerInnerDrag,
  registerInnerPick,
  registerLift,
  registerPickAsParent,
  registerPin,
  type TextResizing,
} from "./rules";
export { applyScaleToContent, collectScalableContent, type ScalableContent } from "./scale-content";
export { childAtPoint, clickToSelectOne, enterGroup, SECONDARY_BUTTON } from "./selection";
export { beginGestureStep, isBeyondSlop, registerEditSettler, settleEdits } from "./transaction";
