export { downloadAssetFile, renameProjectAsset } from "./asset-actions";
export * from "./entries";
