export * from "./convert";
export * from "./names";
export { parseColorValue, parseCssColor, readCssColorVariable } from "./parse";
export * from "./screen-color";
