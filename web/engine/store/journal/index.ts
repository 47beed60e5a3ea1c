export * from "./canonical";
export {
  type ArrivedEdits,
  CANVAS_COLOUR,
  EntityJournal,
  HEAD,
  hasArrived,
  type JournalRow,
  type PlaceInRoom,
  type RoomPast,
  type RoomStep,
} from "./capture";
export {
  type AppliedOperations,
  type AppliedStep,
  applyEntityOperations,
  createJournalCheckpoint,
  diffEntityRecord,
  type JournalCheckpoint,
  noteDeletion,
  setRecord,
  TEXTS,
  validateEntityRecordMap,
  WITHIN_PARENT,
  WRITERS_KEPT,
} from "./checkpoint";
export { isLayerRow } from "./kinds";
export { orderKeysBetween } from "./order-keys";
export * from "./own-changes";
export * from "./records";
export {
  componentNamed,
  localEntityRow,
  localEntityRows,
  type SharedEntity,
  shareEntityRow,
  shareEntityRows,
} from "./shared-entity";
