export * from "./apply";
export { putEntriesTogether, takeEntriesApart } from "./entries";
export * from "./serialize";
export {
  type EntityRow,
  readTemplateImages,
  STORED_COMPONENTS,
  type StoredComponent,
  type StoredKind,
  storedNames,
  withTodaysTemplate,
  writeStored,
} from "./stored";
export { takeOverRows } from "./take-over";
