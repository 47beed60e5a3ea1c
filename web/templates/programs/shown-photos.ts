import { type AssetRecord, forgetAssetFile, noteMediaFault, readAssetFile } from "@document/sources";
import { type EditorWorld, notePictureChange, perWorld } from "@document/world/core";
import { decodeImageWithFallback } from "@picture/media/shown";

/**
 * Photos as large as templates show them. One of 24 megapixels takes 96 MB once it is decoded, and a wall has forty,
 * each of them a few hundred pixels wide.
 */

interface Photo {
  asset: AssetRecord;
  users: number;
  bitmap: ImageBitmap | null;
  /** The longer side that was asked for last. */
  side: number;
  /** Until that is there. */
  decoding: Promise<void> | null;
  hasFailed: boolean;
}

const LEAST_SIDE = 1024;
/** A card may be larger than its frame, and only a part of its picture fill it. */
const SPARE = 2;
/** Somebody may still draw what was just exchanged. */
const CLOSE_AFTER_MS = 1000;

const photosOf = perWorld(() => new Map<string, Photo>());

export const isPhoto = ({ mimeType, width, height }: AssetRecord): boolean =>
  /^image\/(jpeg|heic|heif|png|webp|avif)$/.test(mimeType ?? "") &&
  Math.max(width ?? 0, height ?? 0) > LEAST_SIDE;

/** The outlines of what can be seen through must be the same at any size: such a picture is shown whole. */
function hasTransparency({ mimeType }: AssetRecord, bitmap: ImageBitmap): boolean {
  if (!/^image\/(png|webp|avif)$/.test(mimeType ?? "")) return false;
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  const context = canvas.getContext("2d", { willReadFrequently: true })!;
  context.drawImage(bitmap, 0, 0);
  const { data } = context.getImageData(0, 0, bitmap.width, bitmap.height);
  for (let at = 3; at < data.length; at += 4) if (data[at] < 255) return true;
  return false;
}

async function decode(asset: AssetRecord, photo: Photo, side: number): Promise<void> {
  photo.side = side;
  const { width = 0, height = 0 } = asset;
  const isWhole = side >= Math.max(width, height);
  const resized = width >= height ? { resizeWidth: side } : { resizeHeight: side };
  const reader = {
    read: readAssetFile,
    forget: forgetAssetFile,
    decode: (source: Blob | ImageBitmap) =>
      isWhole ? createImageBitmap(source) : createImageBitmap(source, { ...resized, resizeQuality: "high" }),
  };
  try {
    const bitmap = await decodeImageWithFallback(asset, reader);
    // A larger one was asked for meanwhile, or nobody asks any more.
    if (photo.side !== side || !photo.users) return bitmap.close();
    if (!isWhole && !photo.bitmap && hasTransparency(asset, bitmap)) {
      bitmap.close();
      // No larger one will ever be asked for.
      return decode(asset, photo, Number.POSITIVE_INFINITY);
    }
    const before = photo.bitmap;
    photo.bitmap = bitmap;
    if (before) setTimeout(() => before.close(), CLOSE_AFTER_MS);
  } catch (error) {
    noteMediaFault(asset, "Error decoding image", error);
    photo.hasFailed = true;
  }
  notePictureChange();
}

export function openShownPhoto(world: EditorWorld, asset: AssetRecord) {
  const photos = photosOf(world);
  const opened = photos.get(asset.id);
  // Another record stands for another file.
  const known =
    opened?.asset === asset
      ? opened
      : { asset, users: 0, bitmap: null, side: 0, decoding: null, hasFailed: false };
  photos.set(asset.id, known);
  known.users++;
  let isClosed = false;
  const ask = (pixels: number) => {
    const most = Math.max(asset.width ?? 0, asset.height ?? 0);
    let side = LEAST_SIDE;
    while (side < SPARE * Math.sqrt(pixels) && side < most) side *= 2;
    if (side <= known.side || known.hasFailed || isClosed) return;
    const decoding = decode(asset, known, side).finally(() => {
      if (known.decoding === decoding) known.decoding = null;
    });
    known.decoding = decoding;
  };
  return {
    /** The photo, fine enough for as many pixels as its template may cover; a coarser one until that is there. */
    picture(pixels: number): ImageBitmap | null {
      ask(pixels);
      return known.bitmap;
    },
    /** Fulfils once one that is fine enough is there, or none will come; null when that is so already. */
    whenFine(pixels: number): Promise<void> | null {
      ask(pixels);
      return known.decoding;
    },
    get hasFailed(): boolean {
      return known.hasFailed;
    },
    close(): void {
      if (isClosed) return;
      isClosed = true;
      if (--known.users) return;
      if (photos.get(asset.id) === known) photos.delete(asset.id);
      known.bitmap?.close();
      known.bitmap = null;
    },
  };
}
