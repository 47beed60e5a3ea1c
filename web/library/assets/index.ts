export { downloadAssetFile, renameProjectAsset } from "./asset-actions";
