import { type AssetRecord, forgetAssetFile, readAssetFile, type StoredFileHandle } from "@document/sources";

export interface AssetReader {
  read(asset: AssetRecord): Promise<Blob>;
  decode(source: Blob | ImageBitmap): Promise<ImageBitmap>;
  forget(handle: StoredFileHandle): void;
}

const pageReader: AssetReader = {
  read: readAssetFile,
  decode: (source) => createImageBitmap(source),
  forget: forgetAssetFile,
};

/** What the canvas shows of a file already; it helps out while the file can't be read. */
const lastGood = new WeakMap<StoredFileHandle, ImageBitmap>();

/**
 * The asset's picture. A file that fails is read once more from the start, as synchronised folders answer
 * late; then the copy already on the canvas serves. Rejects with the first failure.
 */
export async function decodeImageWithFallback(
  asset: AssetRecord,
  reader: AssetReader = pageReader,
): Promise<ImageBitmap> {
  const remember = (bitmap: ImageBitmap) => {
    if (asset.handle) lastGood.set(asset.handle, bitmap);
    return bitmap;
  };
  let failure: unknown;
  try {
    return remember(await reader.decode(await reader.read(asset)));
  } catch (error) {
    failure = error;
  }
  if (!asset.handle) throw failure;
  try {
    reader.forget(asset.handle);
    const bitmap = remember(await reader.decode(await reader.read(asset)));
    console.warn("[velk] image re-read after its first read failed", failure);
    return bitmap;
  } catch {
    // The copy on the canvas is left.
  }
  const shown = lastGood.get(asset.handle);
  if (!shown) throw failure;
  try {
    const bitmap = remember(await reader.decode(shown));
    console.warn("[velk] image file unreadable; using the copy already on the canvas", failure);
    return bitmap;
  } catch {
    throw failure;
  }
}
