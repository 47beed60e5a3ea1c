export { downloadAssetFile, renameProjectAsset } from "./asset-actions";
export * from "./entries";
export * from "./other-projects";
