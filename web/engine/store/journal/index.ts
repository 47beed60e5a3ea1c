export * from "./canonical";
export {
  type ArrivedEdits,
  CANVAS_COLOUR,
  EntityJournal,
  HEAD,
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
  localEntityRow,
  type SharedEntity,
  setRecord,
  shareEntityRow,
  shareEntityRows,
  TEXTS,
  validateEntityRecordMap,
  WITHIN_PARENT,
  WRITERS_KEPT,
} from "./checkpoint";
export { orderKeysBetween } from "./order-keys";
export * from "./own-changes";
export { componentNamed } from "./parts";
export * from "./records";
