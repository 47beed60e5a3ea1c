export * from "./canonical";
export { CANVAS_COLOUR, EntityJournal, HEAD, isOwnWork, type JournalRow } from "./capture";
export {
  type AppliedOperations,
  applyEntityOperations,
  createJournalCheckpoint,
  diffEntityRecord,
  type JournalCheckpoint,
  replaceRecords,
  setRecord,
  TEXT,
  textIn,
  WITHIN_PARENT,
} from "./checkpoint";
export { findCutClip, isCutClip } from "./cuts";
export { isLayerRow } from "./kinds";
export {
  findTextChange,
  joinText,
  type NamedText,
  nameText,
  readText,
  rewriteText,
  takeNames,
  writeTextChange,
} from "./letters";
export * from "./own-changes";
export { type FindEntity, isStill, placeOf, wayOf, withPlace } from "./places";
export {
  componentNamed,
  localEntityRow,
  localEntityRows,
  type SharedEntity,
  shareEntityRow,
  shareEntityRows,
} from "./shared-entity";
export { type Change, describeChange, goFurtherBack, joinChanges, takeAllBack, takeBack } from "./take-back";
