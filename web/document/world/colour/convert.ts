/*
 * Converts colours between one stored number, separate channels, CSS text, HSL and HSV. Both ways
 * into a hue share `hueOf`, and both ways back share `fromHue`, which expects a hue from 0 to 360.
 * The HSV functions bring their input into range themselves; the HSL ones take it as it is, so
 * their callers must do that first.
 */
import { clamp } from "@ground/basics";
export interface Rgb {
  r: number;
  g: number;
  b: number;
}
/** Hue in degrees, the rest in percent. */
export interface Hsl {
  h: number;
  s: number;
  l: number;
}
export interface Hsv {
  h: number;
  s: number;
  v: number;
}

/**
 * Without the limit, a green of 300 would carry into red when the channels are summed.
 */
const channel = (value: number) => clamp(Math.round(value), 0, 255);

/** Colours are stored as 0xRRGGBB; their opacity lives in fields of its own. */
export const rgbToColorInt = (r: number, g: number, b: number) =>
  channel(r) * 65536 + channel(g) * 256 + channel(b);

export const colorIntToRgb = (color: number): Rgb => ({
  r: (color >> 16) & 255,
  g: (color >> 8) & 255,
  b: color & 255,
});

export const colorIntToHex = (color: number) =>
  `#${(color & 0xffffff).toString(16).toUpperCase().padStart(6, "0")}`;

export function colorIntToRgba(color = 0xffffff, alpha = 1): string {
  const { r, g, b } = colorIntToRgb(color);
  return `rgba(${r}, ${g}, ${b}, ${Math.round(clamp(alpha, 0, 1) * 100) / 100})`;
}

function hueOf(r: number, g: number, b: number, max: number, range: number): number {
  // Greys have no hue, and the divisions below would be by zero.
  if (range === 0) return 0;
  const sector = max === r ? ((g - b) / range) % 6 : max === g ? (b - r) / range + 2 : (r - g) / range + 4;
  // Reds that lean to blue give a negative sector. Rounding can yield 360, as for (255, 0, 1),
  // which `fromHue` turns into red like 0.
  return Math.round(sector * 60 + (sector < 0 ? 360 : 0));
}

export function rgbToHsl(red: number, green: number, blue: number): Hsl {
  const [r, g, b] = [red / 255, green / 255, blue / 255];
  const max = Math.max(r, g, b);
  const range = max - Math.min(r, g, b);
  const lightness = max - range / 2;
  // The divisor is the widest range this lightness allows. It is zero for black and white, whose
  // range is zero too.
  const saturation = range === 0 ? 0 : range / (1 - Math.abs(2 * lightness - 1));
  return {
    h: hueOf(r, g, b, max, range),
    s: Math.round(saturation * 100),
    l: Math.round(lightness * 100),
  };
}

export function rgbToHsv(red: number, green: number, blue: number): Hsv {
  const [r, g, b] = [red, green, blue].map((value) => clamp(value, 0, 255) / 255);
  const max = Math.max(r, g, b);
  const range = max - Math.min(r, g, b);
  // Saturation and value stay unrounded, so only the hue loses precision here.
  return { h: hueOf(r, g, b, max, range), s: max === 0 ? 0 : (range / max) * 100, v: max * 100 };
}

/** The channels of a hue with the given chroma, raised by `base`. */
function fromHue(h: number, chroma: number, base: number): Rgb {
  // The middle channel rises and falls once every 120 degrees: at 330 it is half the chroma.
  const x = chroma * (1 - Math.abs(((h / 60) % 2) - 1));
  const [r, g, b] =
    h < 60
      ? [chroma, x, 0]
      : h < 120
        ? [x, chroma, 0]
        : h < 180
          ? [0, chroma, x]
          : h < 240
            ? [0, x, chroma]
            : h < 300
              ? [x, 0, chroma]
              : [chroma, 0, x];
  return {
    r: Math.round((r + base) * 255),
    g: Math.round((g + base) * 255),
    b: Math.round((b + base) * 255),
  };
}

/** The hue is not wrapped. */
export function hslToRgb(h: number, s: number, l: number): Rgb {
  const chroma = (1 - Math.abs((2 * l) / 100 - 1)) * (s / 100);
  return fromHue(h, chroma, l / 100 - chroma / 2);
}

export function hsvToRgb(h: number, s: number, v: number): Rgb {
  const value = clamp(v, 0, 100) / 100;
  const chroma = value * (clamp(s, 0, 100) / 100);
  // `%` keeps the sign, so 360 is added before the second one: -30 becomes 330.
  return fromHue(((h % 360) + 360) % 360, chroma, value - chroma);
}
