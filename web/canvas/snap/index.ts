export {
  findNearestSnap,
  pointSnapCandidates,
  quadSnapCandidates,
  SNAP_DISTANCE,
  type SnapCandidate,
  type SnapCandidates,
  type SnapLine,
  type SnapMatch,
} from "./candidates";
export {
  boxAtRest,
  framedLayers,
  isExcludedFromCanvas,
  layerChildren,
  measureSelectionBox,
  registerCanvasExclusion,
  type SelectionBox,
  snapshotSelectionTransforms,
  type TransformSnapshot,
  transformSnapshots,
} from "./selection-box";
export {
  addSnapLine,
  collectSnapTargets,
  guideSnapping,
  type SnapTargets,
  selectionSnapQuad,
  snapTargets,
} from "./targets";
