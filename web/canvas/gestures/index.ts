export { createDragWriter, type DragWriter } from "./drag-writer";
export {
  handleChipGesture,
  handleSelectGesture,
  handleTransportGesture,
  registerLabelEditor,
} from "./layers";
export { liftedLayer } from "./lift";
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
export {
  applyScaleToContent,
  collectScalableContent,
  collectWhole,
  type ScalableContent,
} from "./scale-content";
export { childAtPoint, clickToSelectOne, enterGroup, followLayers, SECONDARY_BUTTON } from "./selection";
export { passesBehindScene, passesSelectionFrame, passesUnseenLayer } from "./selection-zone";
export { beginGestureStep, registerEditSettler, settleEdits } from "./transaction";
