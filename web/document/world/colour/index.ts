export * from "./convert";
export * from "./names";
export { parseColorValue, parseCssColor } from "./parse";
export * from "./screen-color";
