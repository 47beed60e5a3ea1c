/** "1:05" or "1:00:00" for what has a duration, null for the rest. */
export function formatMediaDuration(asset: { type: string; duration?: number }): string | null {
  if (!["VIDEO", "AUDIO", "SEQUENCE"].includes(asset.type)) return null;
  // A missing, NaN or infinite duration counts as 0 and shows as "0:00"; fractions are dropped, so
  // 65.9 gives "1:05".
  const total = Number.isFinite(asset.duration) ? Math.max(0, Math.floor(asset.duration!)) : 0;
  const hours = Math.floor(total / 3600);
  const minutes = Math.floor((total % 3600) / 60);
  const two = (value: number) => String(value).padStart(2, "0");
  const seconds = two(total % 60);
  // Minutes are padded only behind an hour: 3600 gives "1:00:00", 600 gives "10:00".
  return hours ? `${hours}:${two(minutes)}:${seconds}` : `${minutes}:${seconds}`;
}

/**
 * Zero is refused too, so a record with 0 falls back to the element, whose own duration may be NaN
 * until its metadata has loaded.
 */
const usable = (seconds: number | undefined): seconds is number =>
  seconds !== undefined && Number.isFinite(seconds) && seconds > 0;

/** Seconds; 0 while nobody knows. */
export const mediaDurationOf = (
  asset: { duration?: number },
  element?: { duration: number } | null,
): number => (usable(asset.duration) ? asset.duration : usable(element?.duration) ? element!.duration : 0);
