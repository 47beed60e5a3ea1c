export * from "./digest";
export * from "./formats";
export * from "./join-texts";
export * from "./numbers";
export * from "./project-caches";
export * from "./results";
export * from "./slots";
export * from "./time-text";
