export * from "./layout-provider";
export { editorRegion, regionOf } from "./regions";
