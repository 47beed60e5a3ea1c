import type { Box } from "@ground/basics";
import { type SlotCrop, slotCropRect } from "@picture/paint";

/** What the view leaves free around the frame. */
export const VIEW_MARGIN = 22;

export interface CropLayout {
  /** The picture's size after its quarter turns. */
  iw: number;
  ih: number;
  /** What the frame shows, in pixels of the turned picture. */
  seen: { sx: number; sy: number; sw: number; sh: number };
  frame: Box;
  picture: Box;
  /** Screen pixels for one pixel of the picture. */
  scale: number;
}

/** Where the frame and the picture stand in a view; null while a size is missing. */
export function layoutCrop(
  viewWidth: number,
  viewHeight: number,
  iw: number,
  ih: number,
  crop: SlotCrop,
): CropLayout | null {
  if (!(viewWidth > 0 && iw > 0 && ih > 0)) return null;
  // A preview may be smaller than its margins.
  const width = Math.max(1, viewWidth - 2 * VIEW_MARGIN);
  const height = Math.max(1, viewHeight - 2 * VIEW_MARGIN);
  const seen = crop.aspect === "original" ? { sx: 0, sy: 0, sw: iw, sh: ih } : slotCropRect(iw, ih, crop);
  if (!seen) return null;
  const aspect = seen.sw / seen.sh;
  const w = Math.min(width, height * aspect);
  const h = w / aspect;
  const frame = { x: (viewWidth - w) / 2, y: (viewHeight - h) / 2, width: w, height: h };
  const scale = w / seen.sw;
  const picture = {
    x: frame.x - seen.sx * scale,
    y: frame.y - seen.sy * scale,
    width: iw * scale,
    height: ih * scale,
  };
  return { iw, ih, seen, frame, picture, scale };
}
