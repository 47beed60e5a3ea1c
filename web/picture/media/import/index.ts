export type { AssetRecord, AssetType, StoredFileHandle, TranscriptWord } from "@document/sources";
export { extensionForMimeType, readAssetFile } from "@document/sources";
export { isOwnFile, removeAssetFiles } from "./files";
export {
  assetFolderOf,
  createFolderTree,
  createMediaFolder,
  deleteFolderTree,
  folderWithDescendants,
  markFoldersChanged,
  moveAssetsToFolder,
  moveMediaFolder,
  nextMediaFolderName,
  openMediaFolder,
  renameMediaFolder,
  saveMediaFolderOrder,
} from "./folders";
export {
  buildPathAssetRecord,
  fileFromDataTransferItem,
  type ImportItem,
  type ImportOptions,
  importMediaAsset,
} from "./import";
export { importingCount, importMediaFiles, type PendingImport, whileImporting } from "./import-files";
export {
  addAssetLayer,
  createAssetLayer,
  endOfFilm,
  insertAssetIntoScene,
  layoutGridAround,
  placeAsset,
  placeAssetsAsLayers,
} from "./insert";
export { detectMimeType } from "./mime";
export { normalizeImportedFile } from "./normalize";
export { imageTypeOf, normalizeImageFile } from "./normalize-image";
export { pictureTypeOf } from "./picture-type";
export { probeMediaFile } from "./probe";
export { newAssetId, saveAssetRecord, updateAssetRecords } from "./records";
export { findMediaUses, removeMediaAssets } from "./remove";
export { replaceMediaFile, writeRestoredMediaFile } from "./replace";
export { markScriptInUse, saveScriptAsset, scriptsInUse } from "./script";
export { selectChildLayers } from "./select-children";
export { localAssetFile, mediaSourceOf, resolveSource } from "./sources";
export { normalizeSvgFile, readSvgSize } from "./svg";
