// The projects of this device as lists show them. Pages that open none load this instead of the whole store,
// which brings the document with it.
export { projectTabLock } from "./let-go";
export * from "./names";
export * from "./pending-deletions";
export * from "./project-copies";
export * from "./project-ids";
export * from "./registry";
export * from "./sync-state";
export * from "./thumbnail-changes";
