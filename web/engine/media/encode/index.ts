export * from "./encoder";
export * from "./tv-range";
