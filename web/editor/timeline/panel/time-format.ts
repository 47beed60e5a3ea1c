/*
 * Turns a frame number into the text of a time readout in one of three formats, and lists those
 * formats for a menu.
 */
import { formatPlaceInTime } from "@ground/basics";

export type TimeFormat = "standard" | "timecode" | "frames";

export const TIME_FORMAT_OPTIONS: readonly { value: TimeFormat; label: string; example: string }[] = [
  { value: "standard", label: "Standard", example: "MM:SS.CS" },
  { value: "timecode", label: "Timecode", example: "HH:MM:SS:FF" },
  { value: "frames", label: "Frames", example: "30f" },
];

const joinFields = (...fields: number[]): string =>
  fields.map((field) => String(Math.floor(field)).padStart(2, "0")).join(":");

export function formatTimelineTime(frame: number, frameRate: number, format: TimeFormat): string {
  // A missing, infinite or non-positive rate counts as 30, which keeps the divisions below finite.
  const fps = Number.isFinite(frameRate) && frameRate > 0 ? frameRate : 30;
  const frames = Number.isFinite(frame) ? Math.max(0, frame) : 0;
  if (format === "frames") return `${Math.round(frames)}f`;
  const seconds = frames / fps;
  if (format === "timecode") {
    const whole = Math.floor(seconds);
    // At 30 fps, frame 3725 is 124.17 s, so the fields read 00:02:04:05. joinFields floors each
    // field, which is why the quotients may stay fractional here.
    return joinFields(whole / 3600, (whole % 3600) / 60, whole % 60, frames % fps);
  }
  // Counted in frames: 2.3 s in seconds alone would read as 29 hundredths.
  return formatPlaceInTime(Math.floor((frames * 100) / fps + 1e-6));
}
