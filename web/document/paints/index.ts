export * from "./background";
export * from "./background-presets";
export * from "./fills";
