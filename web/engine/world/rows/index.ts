export * from "./apply";
export * from "./serialize";
export {
  type EntityRow,
  readTemplateImages,
  STORED_COMPONENTS,
  type StoredComponent,
  type StoredKind,
  storedNames,
  writeStored,
} from "./stored";
export { takeOverRows } from "./take-over";
