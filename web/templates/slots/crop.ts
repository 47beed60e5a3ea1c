import { clamp } from "@engine/basics";
import type { SlotCrop } from "./edits";

const MIN_SCALE = 0.05;
const MAX_SCALE = 10;

/** Width by height of what a crop shows; null for the whole picture. */
export function cropAspectRatio({ aspect, cropW = 0, cropH = 0 }: SlotCrop): number | null {
  if (aspect === "custom") return cropW > 0 && cropH > 0 ? cropW / cropH : null;
  const [, width, height] = /^(\d+):(\d+)$/.exec(aspect) ?? [];
  const ratio = Number(width) / Number(height);
  return ratio > 0 && Number.isFinite(ratio) ? ratio : null;
}

/** The part of a picture that a crop shows, in pixels. It may reach over the edges. */
export function slotCropRect(width: number, height: number, crop: SlotCrop | null) {
  const ratio = crop && cropAspectRatio(crop);
  if (!ratio || !(width > 0 && height > 0)) return null;
  const { scale, panX, panY } = crop;
  const zoom = Number.isFinite(scale) ? clamp(scale, MIN_SCALE, MAX_SCALE) : 1;
  const isWider = width / height > ratio;
  const sw = (isWider ? height * ratio : width) / zoom;
  const sh = (isWider ? height : width / ratio) / zoom;
  // One pixel of the picture always stays in the window.
  const place = (pan: number | undefined, size: number, part: number) =>
    pan === undefined ? (size - part) / 2 : Math.min(size - 1, Math.max(1 - part, pan * size));
  return { sx: place(panX, width, sw), sy: place(panY, height, sh), sw, sh };
}
