/*
 * Holds the choices and defaults for still pictures, and turns loose input into usable values.
 * Quality and scale fall back to a default when they are no usable number, so callers can pass on
 * raw values.
 */
import type { StillFormat } from "@contracts/export-files";
import { formatDimensions } from "@ground/basics";

export type { StillFormat };

export interface StillImageSettings {
  format: StillFormat;
  scale: number;
  transparent: boolean;
  /** 60 to 100, for formats that lose detail. */
  quality: number;
}

export const STILL_FORMATS: readonly StillFormat[] = ["png", "jpg", "webp"];
export const STILL_SCALES: readonly number[] = [1, 2, 3];
/**
 * Frozen because callers share this one object; copying as PNG hands it straight to the renderer.
 */
export const STILL_EXPORT_DEFAULTS: Readonly<StillImageSettings> = Object.freeze({
  format: "png",
  scale: 1,
  transparent: false,
  quality: 92,
});

const LABELS: Record<StillFormat, string> = { png: "PNG", jpg: "JPG", webp: "WebP" };
export const stillFormatLabel = (format: StillFormat): string => LABELS[format];

export const stillFormatHasAlpha = (format: StillFormat): boolean => format !== "jpg";
export const stillFormatHasQuality = (format: StillFormat): boolean => format !== "png";

/**
 * Rounds before it clamps, so 100.4 gives 100. A numeric string such as "80" is not converted and
 * gives 92.
 */
export const clampStillQuality = (value: unknown): number =>
  typeof value === "number" && Number.isFinite(value)
    ? Math.min(100, Math.max(60, Math.round(value)))
    : STILL_EXPORT_DEFAULTS.quality;

/** The size of a scaled still, as text. */
export function stillScaledSize(width: number, height: number, scale: number): string {
  const factor = Number.isFinite(scale) && scale > 0 ? scale : 1;
  // A side never falls below one pixel: 0 at factor 2 gives 1, and 100.4 gives 201.
  const side = (value: number) => Math.max(1, Math.round((Number.isFinite(value) ? value : 0) * factor));
  return formatDimensions(side(width), side(height));
}
