export * from "./asset";
export * from "./container";
export * from "./types";
