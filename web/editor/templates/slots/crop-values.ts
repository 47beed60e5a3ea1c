import { panFromSourceRect } from "@editor/media-fill/crop-drag";
import { clamp } from "@ground/basics";
import { CROP_SCALE_MAX, CROP_SCALE_MIN, type SlotCrop, slotCropAspect, slotCropRect } from "@picture/paint";

/** What the fields beside a cropped picture show, and what they make of its crop. */

export const CROP_ASPECTS = [
  { value: "original", label: "Original" },
  ...["3:4", "9:16", "1:1", "4:3", "16:9"].map((ratio) => ({ value: ratio, label: ratio })),
  { value: "custom", label: "Custom" },
];

/** The size of a picture after its quarter turns. */
export interface Sides {
  width: number;
  height: number;
}

const SAME_SCALE = 0.001;
const centred = (crop: SlotCrop): SlotCrop => ({ ...crop, panX: undefined, panY: undefined });

/** The scale at which a frame holds the whole picture; at 1 the picture fills the frame. */
export function fitScale(crop: SlotCrop, { width, height }: Sides): number {
  const ratio = slotCropAspect(crop) ?? width / height;
  const aspect = width / height;
  return Math.max(0.1, Math.min(ratio / aspect, aspect / ratio));
}

/** How a picture lies in its frame; null where a person has placed it freely. */
export function fitMode(crop: SlotCrop, sides: Sides): "fill" | "fit" | null {
  if (crop.panX !== undefined || crop.panY !== undefined) return null;
  if (Math.abs(crop.scale - 1) <= SAME_SCALE) return "fill";
  return Math.abs(crop.scale - fitScale(crop, sides)) <= SAME_SCALE ? "fit" : null;
}

export const withFitMode = (crop: SlotCrop, mode: "fill" | "fit", sides: Sides): SlotCrop => ({
  ...centred(crop),
  scale: mode === "fill" ? 1 : fitScale(crop, sides),
});

/** Another shape of the frame. A free one begins with the shape that was there. */
export function withAspect(crop: SlotCrop | null, aspect: string): SlotCrop | null {
  if (aspect === "original") return null;
  const before = crop ?? { aspect: "original", scale: 1 };
  if (aspect !== "custom" || before.aspect === "custom") return { ...before, aspect };
  const [, width = "1", height = "1"] = /^(\d+):(\d+)$/.exec(before.aspect) ?? [];
  return {
    ...before,
    aspect,
    cropW: before.cropW ?? Number(width),
    cropH: before.cropH ?? Number(height),
  };
}

/** Another scale, around the middle of what the frame shows. */
export function withScale(crop: SlotCrop, { width, height }: Sides, wanted: number): SlotCrop {
  const scale = clamp(wanted, CROP_SCALE_MIN, CROP_SCALE_MAX);
  const before = slotCropRect(width, height, crop);
  const next = slotCropRect(width, height, { ...centred(crop), scale });
  if (!before || !next) return crop;
  const left = before.sx + (before.sw - next.sw) / 2;
  const top = before.sy + (before.sh - next.sh) / 2;
  return { ...crop, scale, ...panFromSourceRect(width, height, next.sw, next.sh, left, top) };
}

/** Where the picture begins in its frame, in pixels of the frame where it has a size, else in its own. */
export function positionOf(
  crop: SlotCrop,
  { width, height }: Sides,
  frame?: Sides,
): { x: number; y: number } {
  const seen = slotCropRect(width, height, crop);
  if (!seen) return { x: 0, y: 0 };
  const scale = frame ? frame.width / seen.sw : 1;
  return { x: 0 - seen.sx * scale, y: 0 - seen.sy * scale };
}

export function withPosition(
  crop: SlotCrop,
  { width, height }: Sides,
  change: Partial<{ x: number; y: number }>,
  frame?: Sides,
): SlotCrop {
  const seen = slotCropRect(width, height, crop);
  if (!seen) return crop;
  const scale = frame ? frame.width / seen.sw : 1;
  const left = change.x === undefined ? seen.sx : -change.x / scale;
  const top = change.y === undefined ? seen.sy : -change.y / scale;
  return { ...crop, ...panFromSourceRect(width, height, seen.sw, seen.sh, left, top) };
}

/** The crop of a picture that is turned once more. What was shown whole is so again. */
export function turnCrop(crop: SlotCrop, sides: Sides): SlotCrop {
  const isWhole = fitMode(crop, sides) === "fit";
  const turned = { width: sides.height, height: sides.width };
  return { ...centred(crop), scale: isWhole ? fitScale(crop, turned) : crop.scale };
}
