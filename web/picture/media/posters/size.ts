import type { Size } from "@ground/basics";

/** Phones take 50 million. */
const MAX_PIXELS = 100_000_000;
const USUAL_BOX = 300;

/** The whole picture inside a square box, in whole pixels. Rejects sizes that no thumbnail is made of. */
export function fitThumbnailSize(width: number, height: number, allowUpscale = false, box = USUAL_BOX): Size {
  const pixels = width * height;
  if (!Number.isFinite(pixels) || width <= 0 || height <= 0 || pixels > MAX_PIXELS) {
    throw new Error("Thumbnail dimensions are unsupported.");
  }
  const scale = Math.min(box / width, box / height, allowUpscale ? Number.POSITIVE_INFINITY : 1);
  return {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  };
}
