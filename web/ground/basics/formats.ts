import { splitGraphemes } from "./graphemes";
import { toHundredths, twoDigits } from "./numbers";

// How numbers read wherever Velk shows them. Signs and short units touch their number (1.60s, 45f, 90°), words don't
// (30 FPS). A place in time has two digits in each part and a point before hundredths (00:04.50); a length hasn't
// (0:04).

export const formatSeconds = (seconds: number, places = 2) => `${seconds.toFixed(places)}s`;
/** Templates count 30 frames a second. */
export const formatFrames = (seconds: number) => `${Math.round(seconds * 30)}f`;
export const formatPixels = (value: number) => `${Math.round(value)}px`;
/** Halves go away from 0, as in number fields. */
export const formatDegrees = (value: number) => `${Math.sign(value) * Math.round(Math.abs(value))}°`;
export const formatDegreesExact = (value: number) => `${value}°`;
export const formatMultiplier = (value: number) => `${value.toFixed(2)}×`;
export const formatFixed2 = (value: number) => value.toFixed(2);
export const formatPercent = (value: number) => `${value}%`;
export const formatPercentRounded = (value: number) => `${Math.round(value)}%`;
/** For shares from 0 to 1. */
export const formatFractionAsPercent = (value: number) => `${Math.round(value * 100)}%`;
const tenths = (value: number) => Math.round(value * 10) / 10;
export const formatPixelsTenths = (value: number) => `${tenths(value)}px`;
export const formatPercentTenths = (value: number) => `${tenths(value)}%`;
export const formatDegreesTenths = (value: number) => `${tenths(value)}°`;

export const formatDimensions = (width: number, height: number) =>
  `${toHundredths(width)} × ${toHundredths(height)}`;
export const formatFrameRate = (rate: number) => `${toHundredths(rate)} FPS`;

/** How long something is: "1:05", or "1:00:00" from an hour on. */
export function formatClockTime(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0;
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor((whole % 3600) / 60)];
  return [...(hours ? [hours, twoDigits(minutes)] : [minutes]), twoDigits(whole % 60)].join(":");
}

/** Where something stands: "00:04.50". Minutes go on counting after an hour. */
export function formatPlaceInTime(hundredths: number): string {
  return `${twoDigits(hundredths / 6000)}:${twoDigits((hundredths / 100) % 60)}.${twoDigits(hundredths % 100)}`;
}

/** "1 Jan 2027", as in the names of new projects; nothing for what is no time. */
export function formatDay(time: string | number | null | undefined): string {
  const at = new Date(time ?? "");
  return Number.isNaN(at.getTime())
    ? ""
    : at.toLocaleDateString("en-GB", { day: "numeric", month: "short", year: "numeric" });
}
/** "14:07" */
export const formatTimeOfDay = (time: string | number): string =>
  new Date(time).toLocaleTimeString("en-GB", { hour: "2-digit", minute: "2-digit" });
/** "1 Jan", where the year is plain. */
export const formatShortDay = (time: string | number): string =>
  new Date(time).toLocaleDateString("en-GB", { day: "numeric", month: "short" });
/** "1 Jan 2027, 14:07" */
export const formatMoment = (time: string | number): string => `${formatDay(time)}, ${formatTimeOfDay(time)}`;

const MINUTE_MS = 60_000;
const DAY_MINUTES = 24 * 60;
const ago = (count: number, unit: string) => `${count} ${unit}${count === 1 ? "" : "s"} ago`;

/** "4 minutes ago", rounded. For what happened lately: it counts in days at most. */
export function relativeTimeText(time: string, now = Date.now()): string {
  const at = Date.parse(time);
  if (Number.isNaN(at)) return "recently";
  const seconds = Math.round((now - at) / 1000);
  const minutes = Math.round(seconds / 60);
  const hours = Math.round(minutes / 60);
  if (seconds < 45) return "just now";
  if (minutes < 60) return ago(minutes, "minute");
  return hours < 24 ? ago(hours, "hour") : ago(Math.round(hours / 24), "day");
}

/** The same for what may be years old, in whole units that have passed. */
export function ageText(time: string, now = Date.now()): string {
  const minutes = Math.floor((now - (Date.parse(time) || now)) / MINUTE_MS);
  const days = Math.floor(minutes / DAY_MINUTES);
  const months = Math.floor(days / 30);
  if (minutes < 1) return "just now";
  if (minutes < 60) return ago(minutes, "minute");
  if (minutes < DAY_MINUTES) return ago(Math.floor(minutes / 60), "hour");
  if (days < 30) return ago(days, "day");
  return months < 12 ? ago(months, "month") : ago(Math.max(1, Math.floor(days / 365)), "year");
}

/** For the place of a photo: the first letters of two words, or the first two of one. */
export function initialsFromName(name: string): string {
  const words = name
    .replace(/(?<=.)@.*/, "")
    .split(/[\s@._-]+/)
    .filter(Boolean);
  const letters =
    words.length > 1
      ? words.slice(0, 2).map((word) => splitGraphemes(word)[0])
      : splitGraphemes(words[0] ?? "").slice(0, 2);
  return letters.join("").toUpperCase();
}
