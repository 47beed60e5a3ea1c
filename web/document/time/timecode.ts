/*
 * Splits seconds into hours, minutes, seconds and frames once, for both the full and the compact
 * notation.
 */
import { twoDigits } from "@ground/basics";

/**
 * Rounding to whole frames comes first so that it can carry: 0.99 s at 30 fps is 30 frames, hence
 * 1 s and 0 frames.
 */
function timecodeParts(seconds: number, frameRate: number): [h: number, m: number, s: number, f: number] {
  const rate = Math.max(1, Math.round(frameRate));
  const frames = Math.round(seconds * rate);
  const whole = Math.floor(frames / rate);
  return [Math.floor(whole / 3600), Math.floor((whole % 3600) / 60), whole % 60, frames % rate];
}

/** HH:MM:SS:FF */
export const formatTimecode = (seconds: number, frameRate: number): string =>
  timecodeParts(seconds, frameRate).map(twoDigits).join(":");

/** Only the parts that are not zero, as in 01s15f. */
export function formatCompactTimecode(seconds: number, frameRate: number): string {
  const units = ["h", "m", "s", "f"];
  const pieces = timecodeParts(seconds, frameRate).map((part, i) =>
    part === 0 ? "" : `${twoDigits(part)}${units[i]}`,
  );
  // At zero every piece is empty.
  return pieces.join("") || "0f";
}
