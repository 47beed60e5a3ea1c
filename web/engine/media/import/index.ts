export type { AssetRecord, AssetType, StoredFileHandle, TranscriptWord } from "@engine/media/source";
export { extensionForMimeType, readAssetFile } from "@engine/media/source";
