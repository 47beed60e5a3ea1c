import { type AssetRecord, listFramePictures, readAssetFile } from "@document/sources";
import { createPlaces } from "@ground/basics";
import { playheadServed } from "../decode";
import { encodeThumbnailWebp, fitThumbnailSize, makeThumbnail } from ".";

/** Posters are made of no larger files. */
const MOST_BYTES = 50 * 2 ** 20;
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
    if (file.size > MOST_BYTES) return shrinkHere(file, box, signal);
    return makeThumbnail(file.slice(0, file.size, mimeType), false, signal, box);
  });
}

async function shrinkHere(file: Blob, box: number, signal: AbortSignal): Promise<Blob> {
  const image = await createImageBitmap(file);
  const { width, height } = fitThumbnailSize(image.width, image.height, false, box);
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext("2d")!.drawImage(image, 0, 0, width, height);
  image.close();
  return encodeThumbnailWebp(canvas, signal);
}
