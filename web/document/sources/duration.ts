import { formatClockTime } from "@ground/basics";

/** "1:05" or "1:00:00" for what has a duration, null for the rest. */
export function formatMediaDuration(asset: { type: string; duration?: number }): string | null {
  if (!["VIDEO", "AUDIO", "SEQUENCE"].includes(asset.type)) return null;
  return formatClockTime(asset.duration ?? 0);
}

const usable = (seconds: number | undefined): seconds is number =>
  seconds !== undefined && Number.isFinite(seconds) && seconds > 0;

/** Seconds; 0 while nobody knows. */
export const mediaDurationOf = (
  asset: { duration?: number },
  element?: { duration: number } | null,
): number => (usable(asset.duration) ? asset.duration : usable(element?.duration) ? element!.duration : 0);
