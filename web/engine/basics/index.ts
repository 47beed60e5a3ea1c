export * from "./async-mutex";
export * from "./digest";
export * from "./names";
export * from "./numbers";
export * from "./project-caches";
export * from "./results";
export * from "./slots";
export * from "./time-text";
