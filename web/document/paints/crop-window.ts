/**
 * The window that a picture is seen through, as the crop views edit it: a shape, a zoom and a place. Fills
 * and the slots of templates use the same record.
 */
export interface SlotCrop {
  /** "original" (the whole picture), "custom" (then `cropW` to `cropH`) or a ratio such as "16:9". */
  aspect: string;
  scale: number;
  cropW?: number;
  cropH?: number;
  /** Left and top edge of the window as parts of the picture's width and height; centred when absent. */
  panX?: number;
  panY?: number;
}

export interface SourceRect {
  sx: number;
  sy: number;
  sw: number;
  sh: number;
}

export const CROP_SCALE_MIN = 0.05;
export const CROP_SCALE_MAX = 10;

/** Width to height of the window; null when the whole picture is shown. */
export function slotCropAspect({ aspect, cropW, cropH }: SlotCrop): number | null {
  if (aspect === "custom")
    return cropW !== undefined && cropH !== undefined && cropW > 0 && cropH > 0 ? cropW / cropH : null;
  const sides = /^(\d+):(\d+)$/.exec(aspect);
  return sides ? Number(sides[1]) / Number(sides[2]) : null;
}

/** The window may leave the picture, but one pixel of it stays inside. */
export const clampCropOffset = (offset: number, size: number, span: number) =>
  Math.min(size - 1, Math.max(1 - span, offset));

/** What the window shows, in pixels of the picture; it may reach beyond its edges. Null without a crop. */
export function slotCropRect(
  imageWidth: number,
  imageHeight: number,
  crop: SlotCrop | null | undefined,
): SourceRect | null {
  if (!crop || !(imageWidth > 0) || !(imageHeight > 0)) return null;
  const ratio = slotCropAspect(crop);
  if (ratio === null || !Number.isFinite(ratio) || ratio <= 0) return null;
  const zoom = Number.isFinite(crop.scale)
    ? Math.min(CROP_SCALE_MAX, Math.max(CROP_SCALE_MIN, crop.scale))
    : 1;
  const wide = imageWidth / imageHeight > ratio;
  const sw = (wide ? imageHeight * ratio : imageWidth) / zoom;
  const sh = (wide ? imageHeight : imageWidth / ratio) / zoom;
  return {
    sx:
      crop.panX === undefined
        ? (imageWidth - sw) / 2
        : clampCropOffset(crop.panX * imageWidth, imageWidth, sw),
    sy:
      crop.panY === undefined
        ? (imageHeight - sh) / 2
        : clampCropOffset(crop.panY * imageHeight, imageHeight, sh),
    sw,
    sh,
  };
}
