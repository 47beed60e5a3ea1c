export * from "@document/world/core/asset";
export * from "./awaited";
export * from "./changes";
export * from "./clip-range";
export * from "./container";
export * from "./duration";
export * from "./types";
