export * from "./dashes";
export * from "./entity-path";
export * from "./outline";
export * from "./path-builder";
export * from "./path-effects";
export * from "./rounded-box";
export * from "./vertex-edits";
export * from "./vertices";
