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
export {
  boundsAtRest,
  layerParts,
  matrixAtRest,
  placeAtRest,
  positionForAnchor,
  surroundingsAtRest,
} from "./at-rest";
export { fillsParent, updateContainerSize } from "./container";
export { seenBeyondBox, touchesCanvas, updateCulling } from "./culling";
export { acceptGroupPlaces, holdGroups, keepTurnedGroups } from "./hold-groups";
export {
  readMatrix,
  transformOrigin,
  updateLocalTransform,
  updateWorldBounds,
  updateWorldTransform,
  writeMatrix,
} from "./local";
export { notePlaced, standingInSpace } from "./pivots";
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
