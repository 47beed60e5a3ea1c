import "./upkeep";

export { selectEntitiesOnly, selectInStep } from "@document/world/core";
export { addAdjustmentLayer, canAddAdjustmentLayer } from "./adjustment-layer";
export { carryCaptions } from "./carry-captions";
export {
  clipEdgeBounds,
  clipRate,
  coverMaskedTime,
  keepLength,
  playableFrames,
  setClipEnd,
  setClipSpan,
  setClipStart,
  shareTime,
  trimForEdges,
} from "./clip-edges";
export { createCopier } from "./copies";
export { addTransition, clipAfterCut, removeTransition, TRANSITIONS } from "./cuts";
export { copySelection, duplicateSelection, pushSelectionRestore, selectCopies } from "./duplicate";
export { cutClipEnd, cutClipStart, shiftEndAnchors, trimToSpan, updateEndAnchors } from "./end-anchors";
export { findFreeSlotRight, panToReveal, placeCopiesBeside } from "./free-space";
export {
  boxAround,
  canGroupSelection,
  groupSelection,
  hasSelectedGroup,
  hasSelectedSequence,
  holdEnds,
  lastOf,
  passTransition,
  planUseAsMask,
  ungroupEntities,
  ungroupSelection,
  unwrapSequence,
  useSelectionAsMask,
} from "./grouping";
export { clipsOfAsset, followMediaLength, playWithinMedia } from "./media-span";
export { addNewLayer, bringToFront, middleOf, type NewPlace, playheadIn } from "./new-layer";
export {
  carveSpanFromClip,
  findNearestFreeSlot,
  freeFramesAfter,
  freeFramesBefore,
  resolveClipOverlaps,
  rippleSequentialChildren,
  shiftClip,
  slotZoomClips,
} from "./overlaps";
export { pasteEntities, pasteTarget, selectedContainer } from "./paste";
export { createRecolorFunction } from "./recolor";
export { liftOverlapping, reparentInPlace, type ShownMoment, shownMomentOf } from "./reparent";
export { collectSnapPoints, type SnapPoint, snapDropFrame, snapMoveOffset, snapTrimFrame } from "./snapping";
export { splitAtPlayhead, splitScreenFilm, splitTarget } from "./split";
export { arrangeLayers, keepStackingOrder, stepSelectionOrder } from "./stacking";
export * from "./subtitles";
export * from "./timeline-metrics";
export * from "./transcripts";
export { shuttleForward, shuttleReverse, stopPlayback, togglePlayback } from "./transport";
export { keepUndoInTurn } from "./undo-in-turn";
export {
  createZoomLayer,
  dedupeZoomLayerKeys,
  getZoomSegmentId,
  isZoomClip,
  type RecordingZoom,
  retimeZoomLayers,
  zoomClipsOf,
} from "./zoom-clips";
