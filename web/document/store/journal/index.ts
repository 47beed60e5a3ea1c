export * from "./canonical";
export {
  type ArrivedEdits,
  CANVAS_COLOUR,
  EntityJournal,
  HEAD,
  hasArrived,
  type JournalRow,
  joinEdits,
  type PlaceInRoom,
  type RoomPast,
  type RoomStep,
} from "./capture";
export {
  type AppliedOperations,
  type AppliedStep,
  applyEntityOperations,
  createJournalCheckpoint,
  describeLetters,
  diffEntityRecord,
  type JournalCheckpoint,
  nameTextOf,
  noteDeletion,
  placeLike,
  setRecord,
  TEXT,
  textIn,
  validateEntityRecordMap,
  WITHIN_PARENT,
} from "./checkpoint";
export { findCutClip, isCutClip } from "./cuts";
export { isLayerRow } from "./kinds";
export {
  bringUpToDate,
  describeText,
  earlierText,
  findTextChange,
  joinText,
  type NamedText,
  nameText,
  readText,
  rewriteText,
  takeNames,
  writeTextChange,
} from "./letters";
export { orderKeysBetween } from "./order-keys";
export * from "./own-changes";
export { type FindEntity, isStill, wayOf } from "./places";
export * from "./records";
export {
  componentNamed,
  localEntityRow,
  localEntityRows,
  type SharedEntity,
  shareEntityRow,
  shareEntityRows,
} from "./shared-entity";
export { type Change, describeChange, goFurtherBack, joinChanges, takeAllBack, takeBack } from "./take-back";
