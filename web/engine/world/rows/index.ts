export * from "./apply";
export * from "./serialize";
export {
  type EntityRow,
  STORED_COMPONENTS,
  type StoredComponent,
  type StoredKind,
  storedNames,
} from "./stored";
export { takeOverRows } from "./take-over";
