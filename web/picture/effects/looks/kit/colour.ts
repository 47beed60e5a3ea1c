import { colorVector } from "../../registry/colour";

/** Red, green and blue from 0 to 255. */
export type Rgb = readonly [red: number, green: number, blue: number];

export function parseColor(text: string): Rgb {
  const [red, green, blue] = colorVector(text);
  return [red * 255, green * 255, blue * 255];
}

export const formatRgb = ([red, green, blue]: Rgb): string =>
  `rgb(${Math.round(red)},${Math.round(green)},${Math.round(blue)})`;

export const mixColor = (from: Rgb, to: Rgb, share: number): Rgb => [
  from[0] + (to[0] - from[0]) * share,
  from[1] + (to[1] - from[1]) * share,
  from[2] + (to[2] - from[2]) * share,
];

/** How light a colour is, from 0 to 1. */
export const colorLuma = ([red, green, blue]: Rgb): number =>
  (0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255;

/** Six digits in upper case. */
export const hexDigits = (color: Rgb): string =>
  color
    .map((part) => Math.round(part).toString(16).padStart(2, "0"))
    .join("")
    .toUpperCase();

const RAMP_STEPS = 64;

/** Colour texts between two colours, made once, for looks that ask for thousands of them. */
export function colorRamp(from: string, to: string): (share: number) => string {
  const [start, end] = [parseColor(from), parseColor(to)];
  const steps = Array.from({ length: RAMP_STEPS + 1 }, (_, step) =>
    formatRgb(mixColor(start, end, step / RAMP_STEPS)),
  );
  return (share) => steps[Math.round(Math.min(1, Math.max(0, share)) * RAMP_STEPS)];
}
