export * from "./clipboard";
export * from "./clipboard-marker";
export {
  deletedSpans,
  deleteLayers,
  deleteSelection,
  registerMarkedKeyframes,
  selectedForEdit,
} from "./delete";
export { type Draft, draft } from "./draft";
export * from "./first-scene";
export * from "./frame-keys";
export * from "./keyboard-owner";
export { isMac, keysLabel } from "./keys";
export { uniqueLayerName } from "./layer-names";
export * from "./placement";
export * from "./table";
export * from "./template-copies";
export * from "./template-media";
export { makingTools, TOOL_COMMANDS } from "./tools";
