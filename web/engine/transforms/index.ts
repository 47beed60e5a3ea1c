export {
  type AdjustmentLayers,
  adjustmentHere,
  adjustmentLayers,
  adjustmentOf,
  applyAdjustmentTransforms,
  placeOnCanvas,
  type TransformPass,
  withoutTheirAdjustments,
} from "./adjustment";
export { fillsParent, updateContainerSize } from "./container";
export { seenBeyondBox, touchesCanvas, updateCulling } from "./culling";
export { holdGroups, keepTurnedGroups } from "./hold-groups";
export {
  layerParts,
  positionForAnchor,
  readMatrix,
  transformOrigin,
  updateLocalTransform,
  updateWorldBounds,
  updateWorldTransform,
  writeMatrix,
} from "./local";
export { notePlaced } from "./pivots";
export {
  keepStartInPlace,
  moveShown,
  positionForMiddle,
  refreshShown,
  shiftPosition,
  shownExtent,
  shownPosition,
  takeOverTransform,
} from "./place";
export { placeSubtree, refreshTransforms, settleSubtree } from "./tree";
