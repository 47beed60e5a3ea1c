export * from "./clipboard";
export { deleteSelection, registerMarkedKeyframes, selectedForEdit } from "./delete";
export * from "./frame-keys";
export { isMac, keysLabel } from "./keys";
export { uniqueLayerName } from "./layer-names";
export * from "./placement";
export * from "./table";
export * from "./template-copies";
export * from "./template-media";
