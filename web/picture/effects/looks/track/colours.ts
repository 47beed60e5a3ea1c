/*
 * Turns a track into a CSS colour by the chosen mode. trackColours parses the two end colours and
 * picks the palette once, then returns a function to be called per track.
 */
import { formatRgb, mixColor, parseColor } from "../kit/colour";
import type { TrackParams } from "./params";
import type { TrackRecord } from "./tracker";

/** Colours that take turns. "Spectrum" is endless and made as needed. */
const TRACK_PALETTES: Readonly<Record<string, readonly string[]>> = {
  Neon: ["#ff2d95", "#00e5ff", "#b8ff3c", "#ffd400", "#9b5cff", "#ff6a00"],
  Ember: ["#ff4d2e", "#ff9a3c", "#ffd06b", "#e0356b", "#ff7043", "#ffb199"],
  Ice: ["#7fdbff", "#b3e5fc", "#4fc3f7", "#e1f5fe", "#80deea", "#9fa8ff"],
  Signal: ["#ff6a3d", "#3dd6ff", "#f4f1ea", "#ffcc33", "#8cff8a"],
  Mono: ["#ffffff", "#c9c9c9", "#8f8f8f"],
};

export const TRACK_PALETTE_NAMES = ["Neon", "Spectrum", "Ember", "Ice", "Signal", "Mono"];

const GOLDEN_ANGLE = 137.508;
const OLD_FRAMES = 240;

/** How each track is coloured. `longSide` is that of the layer, `largest` the area of the largest track. */
export function trackColours(params: TrackParams, longSide: number, largest: number) {
  const [from, to] = [params.bColor, params.bColor2].map(parseColor);
  // Undefined for "Spectrum", which sends the ID mode to the computed hues.
  const palette = TRACK_PALETTES[params.bPalette];
  const between = (share: number) => formatRgb(mixColor(from, to, Math.min(1, share)));
  return ({ id, color, area, speedX, speedY, age }: TrackRecord): string => {
    switch (params.bColorMode) {
      case "Palette per ID":
        // IDs start at 1, so 1 takes the first colour and, with the six of "Neon", 7 takes it
        // again. In the spectrum, 3 gives 412.5, hue 52.5.
        return palette ? palette[(id - 1) % palette.length] : `hsl(${(id * GOLDEN_ANGLE) % 360}, 88%, 62%)`;
      case "Blob source colour": {
        // Lifts dark colours so they show: 0 becomes 12, 100 becomes 127.
        const [red, green, blue] = color.map((part) => Math.min(255, 1.15 * part + 12));
        return formatRgb([red, green, blue]);
      }
      case "Size, A to B":
        // The root compares lengths, not areas: a quarter of the largest area lands halfway.
        return between(Math.sqrt(area / largest));
      case "Speed, A to B":
        // On a long side of 1000, a speed of 8 reaches the second colour.
        return between(Math.hypot(speedX, speedY) / (0.008 * longSide));
      case "Age, A to B":
        return between(age / OLD_FRAMES);
      default:
        return params.bColor;
    }
  };
}
