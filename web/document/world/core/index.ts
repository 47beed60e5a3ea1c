export { normalizeChildOrder, rebuildCaches, refreshParentCaches } from "./caches";
export { changeTogether } from "./change-together";
export * from "./codes";
export * from "./components";
export {
  createEntity,
  DEFAULT_CLIP_LENGTH,
  giveBackMomentaryId,
  hasEntities,
  hideUnreadableEntity,
  restoreEntities,
  restoreParent,
  takeMomentaryId,
} from "./create-entity";
export { createInertStore, type DocumentSlots, documentSlots, onWorldCreated } from "./document-slots";
export * from "./entities";
export * from "./history";
export { registerWorldHooks } from "./hooks";
export * from "./identity";
export { leftContainers } from "./left-containers";
export * from "./own-steps";
export { paintTraits } from "./paint-traits";
export * from "./parenting";
export { perWorld } from "./per-world";
export { notePictureChange, pictureChanges, sharedPictureState } from "./picture-changes";
export {
  isSelectionLeftOut,
  leaveSelectionOut,
  selectEntitiesOnly,
  selectedLayers,
  selectInStep,
} from "./selected";
export { setComponent } from "./set-component";
export { refreshComputedSize } from "./sizes";
export { withoutChange } from "./snapshot";
export { anyOf, ChildOf, keepIdsUpTo, noneOf, type QueryTerm } from "./store";
export { clearTextRanges, listTextRanges, type TextRangeRef } from "./text-ranges";
export { registerUpkeep, type StepUpkeep, setFollowing } from "./upkeep";
export { type FrameSpan, resolveExportRange } from "./work-area";
export * from "./world";
