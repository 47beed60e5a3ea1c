import { createPlaces } from "@engine/basics";
import { playheadServed } from "@engine/media/decode";
import { type AssetRecord, listFramePictures, readAssetFile } from "@engine/media/source";
import { makeThumbnail } from ".";

/** Enough for the first frame of any moving picture. */
const READ_BYTES = 50 * 2 ** 20;
/** A large photo takes some 50 MB while it is made small. */
const inTurn = createPlaces(4);

/**
 * A small picture of an image, or of a sequence's first frame, that covers so many pixels. It is made beside the page, once
 * the playhead has its own.
 */
export async function makeStillThumbnail(
  asset: AssetRecord,
  cover: { width: number; height: number },
): Promise<Blob> {
  const [frame] = asset.directoryHandle ? await listFramePictures(asset.directoryHandle) : [];
  const { width = 1, height = 1, mimeType } = asset;
  const box = Math.ceil(Math.max(cover.width / width, cover.height / height) * Math.max(width, height));
  return inTurn(async () => {
    await playheadServed();
    const file = frame ? await frame.getFile() : await readAssetFile(asset);
    const { signal } = new AbortController();
    return makeThumbnail(file.slice(0, READ_BYTES, mimeType), false, signal, box);
  });
}
