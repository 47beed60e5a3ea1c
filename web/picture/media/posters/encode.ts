/*
 * Turns a drawn canvas into a finished poster: a WebP picture, a tiny hash to show before it, and
 * its measures. The pixels for the hash are read first, because encoding empties the canvas;
 * whoever hands one in can't draw from it afterwards.
 */
import type { MediaMeta } from "@contracts/library";
import { rgbaToThumbHash } from "thumbhash";

const QUALITY = 0.8;
const HASHED_SIDE = 100;

export interface Poster {
  /** WebP. */
  picture: Blob;
  /** What lists show before the picture is there. */
  meta: MediaMeta & { duration?: number };
}

/** Encodes a small picture, and lets go of its pixels. */
export async function encodeThumbnailWebp(canvas: OffscreenCanvas, signal: AbortSignal): Promise<Blob> {
  try {
    const picture = await canvas.convertToBlob({ type: "image/webp", quality: QUALITY });
    // A browser that can't write WebP gives a PNG here instead of failing.
    if (picture.type !== "image/webp") throw new Error("Thumbnail could not be created.");
    signal.throwIfAborted();
    return picture;
  } finally {
    canvas.width = 0;
    canvas.height = 0;
  }
}

export async function finishPoster(canvas: OffscreenCanvas, signal: AbortSignal): Promise<Poster> {
  const { width, height } = canvas;
  // Only shrinks: 320 × 180 is hashed at 100 × 56, and a very thin picture keeps at least one
  // pixel a side.
  const scale = Math.min(1, HASHED_SIDE / Math.max(width, height));
  const [w, h] = [Math.max(1, Math.round(width * scale)), Math.max(1, Math.round(height * scale))];
  const context = new OffscreenCanvas(w, h).getContext("2d", { willReadFrequently: true })!;
  context.drawImage(canvas, 0, 0, w, h);
  const hash = rgbaToThumbHash(w, h, context.getImageData(0, 0, w, h).data);
  const meta = { thumbhash: btoa(String.fromCharCode(...hash)), tw: width, th: height, ar: width / height };
  return { picture: await encodeThumbnailWebp(canvas, signal), meta };
}
