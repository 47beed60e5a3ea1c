import type { SlotTrim } from "@document/world/templates";
import { CROP_SCALE_MAX, CROP_SCALE_MIN, clampCropOffset, type SlotCrop, slotCropRect } from "@picture/paint";
import type { ImportCard, ImportCrop } from "../read/record";
import { anchorPlace } from "./layers";

/** What a person cut off a card, as the slot of a template keeps it. */

interface MediaSize {
  width: number;
  height: number;
}

/** The shape of the window; null where the crop names none. */
function resolveCropAspect(
  { aspectRatio, cropW, cropH }: ImportCrop,
  media: MediaSize,
): Pick<SlotCrop, "aspect" | "cropW" | "cropH"> | null {
  const isOwnSize = aspectRatio === "custom" && Number(cropW) > 0 && Number(cropH) > 0;
  if (isOwnSize) return { aspect: "custom", cropW: cropW!, cropH: cropH! };
  if (aspectRatio === "custom" || aspectRatio === "original")
    return { aspect: "custom", cropW: media.width, cropH: media.height };
  return /^0*[1-9]\d*:0*[1-9]\d*$/.test(aspectRatio) ? { aspect: aspectRatio } : null;
}

/** Differences that come from counting alone. */
const SAME = 1e-9;

/** Null for a crop that leaves the picture as it is. */
export function convertCardCrop(crop: ImportCrop | null, media: MediaSize): SlotCrop | null {
  const shape = crop && resolveCropAspect(crop, media);
  if (!crop || !shape) return null;
  const scale = Math.min(CROP_SCALE_MAX, Math.max(CROP_SCALE_MIN, crop.scale));
  const window = slotCropRect(media.width, media.height, { ...shape, scale });
  if (!window) return null;
  const { sw, sh } = window;
  const place = anchorPlace(crop.anchor);
  const x = place.x * (media.width - sw) - (crop.offsetX / 100) * sw;
  const y = place.y * (media.height - sh) - (crop.offsetY / 100) * sh;
  const isCentred = Math.abs(x - window.sx) <= SAME && Math.abs(y - window.sy) <= SAME;
  const isWhole = Math.abs(sw - media.width) < 0.5 && Math.abs(sh - media.height) < 0.5;
  if (isCentred && isWhole) return null;
  if (isCentred) return { ...shape, scale };
  return {
    ...shape,
    scale,
    panX: clampCropOffset(x, media.width, sw) / media.width,
    panY: clampCropOffset(y, media.height, sh) / media.height,
  };
}

/** Seconds that nobody misses at either end of a film. */
const WHOLE_WITHIN = 0.005;
const SHORTEST = 0.01;
const EARLIEST_START = 0.05;

/** Null for a card whose film plays from its beginning to its end. */
export function convertCardTrim(
  { trim, videoStartAtSec }: Pick<ImportCard, "trim" | "videoStartAtSec">,
  durationSec: number | null,
): SlotTrim | null {
  const cut: SlotTrim = {};
  if (trim) {
    const duration = durationSec && durationSec > 0 ? durationSec : Number.POSITIVE_INFINITY;
    const from = Math.max(0, Math.min(trim.inSec, duration - SHORTEST));
    const to = Math.max(from + SHORTEST, Math.min(trim.outSec, duration));
    const isWhole = from <= WHOLE_WITHIN && to >= duration - WHOLE_WITHIN;
    if (!isWhole) Object.assign(cut, { in: from, out: to });
  }
  if (videoStartAtSec !== null && videoStartAtSec >= EARLIEST_START) cut.startAt = videoStartAtSec;
  return Object.keys(cut).length ? cut : null;
}
