export * from "./asset";
export * from "./changes";
export * from "./container";
export * from "./types";
