export * from "./encoder";
export * from "./sound";
export * from "./tv-range";
