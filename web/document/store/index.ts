export { untilShowable } from "./arrival";
export * from "./content";
export * from "./document";
export { whenIdle } from "./idle";
export * from "./journal";
export { projectTabLock, whenLetGo } from "./let-go";
export * from "./media-listing";
export * from "./media-metadata";
export * from "./names";
export * from "./open-timing";
export * from "./pending-deletions";
export * from "./project-copies";
export * from "./project-database";
export * from "./project-ids";
export * from "./project-store";
export * from "./registry";
export * from "./restore";
export { checkRowFields, isEntityId } from "./row-check";
export * from "./save-state";
export * from "./saved-versions";
export * from "./storage-error";
export {
  listMediaOfProject,
  readStoredAsset,
  readStoredFolder,
  readStoredFont,
  storedAsset,
} from "./stored-media";
export * from "./sync-state";
export * from "./thumbnail-changes";
export * from "./told-ids";
export * from "./world-state-writer";
export * from "./write-queue";
