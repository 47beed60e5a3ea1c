export * from "./layout-provider";
export { editorRegion } from "./regions";
