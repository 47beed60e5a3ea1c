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
  boxAtAllTimes,
  boxAtRest,
  layerParts,
  matrixAtRest,
  placeAtRest,
  positionForAnchor,
  surroundingsAtRest,
  withReach,
} from "./at-rest";
export { fillsParent, updateContainerSize } from "./container";
export { seenBeyondBox, touchesCanvas, updateCulling } from "./culling";
export { effectPlaces } from "./effect-places";
export { acceptGroupPlaces, holdGroups, keepTurnedGroups } from "./hold-groups";
export {
  originFromCorner,
  readMatrix,
  transformOrigin,
  updateLocalTransform,
  updateWorldBounds,
  updateWorldTransform,
  writeMatrix,
} from "./local";
export { keepStartInPlace, moveOrigin } from "./origin";
export { notePlaced } from "./pivots";
export {
  extentAtRest,
  moveAtPlayhead,
  positionAtRest,
  positionForMiddle,
  refreshShown,
  shiftPosition,
  takeOverTransform,
} from "./place";
export { placeSubtree, refreshTransforms, settleSubtree } from "./tree";
