export * from "./canonical";
export { CANVAS_COLOUR, EntityJournal, type JournalRow, type PlaceInRoom } from "./capture";
export {
  type AppliedOperations,
  applyEntityOperations,
  createJournalCheckpoint,
  diffEntityRecord,
  type JournalCheckpoint,
  localEntityRow,
  type SharedEntity,
  setRecord,
  shareEntityRow,
  shareEntityRows,
  validateEntityRecordMap,
  WITHIN_PARENT,
} from "./checkpoint";
export { orderKeysBetween } from "./order-keys";
export * from "./own-changes";
export { componentNamed } from "./parts";
export * from "./records";
