/*
 * Turns the palette settings into a list of inks and decides whether dots pick them by tone or by
 * colour. The drawing on the processor takes the result of `buildDitherPalette` directly, while
 * `deriveDitherUniforms` packs the same result for the shader, so both engines agree on the order
 * of inks.
 */
import type { GpuUniforms } from "../../registry/definition";
import { colorLuma, mixColor, parseColor, type Rgb } from "../kit/colour";

const DITHER_PALETTES: Readonly<Record<string, readonly string[]>> = {
  "RGB 8": ["#000000", "#ff0000", "#00ff00", "#0000ff", "#ffff00", "#ff00ff", "#00ffff", "#ffffff"],
  "Game Boy": ["#0f380f", "#306230", "#8bac0f", "#9bbc0f"],
  CGA: ["#000000", "#55ffff", "#ff55ff", "#ffffff"],
  "PICO-8": [
    "#000000",
    "#1d2b53",
    "#7e2553",
    "#008751",
    "#ab5236",
    "#5f574f",
    "#c2c3c7",
    "#fff1e8",
    "#ff004d",
    "#ffa300",
    "#ffec27",
    "#00e436",
    "#29adff",
    "#83769c",
    "#ff77a8",
    "#ffccaa",
  ],
  Riso: ["#f4efe3", "#ff48b0", "#0078bf", "#ffe800", "#1f1f1f"],
  Amber: ["#140b00", "#5c3200", "#c77a00", "#ffc95e"],
  Sepia: ["#241708", "#6b4c2c", "#b08d63", "#f0e3c6"],
  Ocean: ["#03045e", "#0077b6", "#00b4d8", "#90e0ef", "#e8fbff"],
  Thermal: ["#000004", "#420a68", "#932667", "#dd513a", "#fca50a", "#fcffa4"],
  Mint: ["#0b1f1a", "#1f6f5c", "#63c7a4", "#e6fff4"],
};

/** Palettes of a person's own colours. */
const OWN = ["1-bit", "Grey levels", "Three tone"];
export const DITHER_PALETTE_CHOICES = [...OWN, ...Object.keys(DITHER_PALETTES)];

interface PaletteParams {
  dPal: string;
  dLevels: number;
  dMap: string;
  /** Paper, ink and accent. */
  bg: string;
  fg: string;
  fg2: string;
}

export const hasOwnInks = ({ dPal }: { dPal?: unknown }): boolean => OWN.includes(dPal as string);

/** Whether each dot gets the ink nearest to its colour; otherwise the signal picks among inks from dark to light. */
export const mapsByColor = ({ dPal, dMap }: { dPal?: unknown; dMap?: unknown }): boolean =>
  dPal === "RGB 8" || (dMap === "Colour" && !hasOwnInks({ dPal }));

/**
 * The order matters when the signal picks the ink: number 0 stands for the lowest signal. A
 * person's own colours therefore run from paper to ink, however bright they are.
 */
function inksOf(params: PaletteParams): Rgb[] {
  const [paper, ink, accent] = [params.bg, params.fg, params.fg2].map(parseColor);
  if (params.dPal === "1-bit") return [paper, ink];
  if (params.dPal === "Three tone") return [paper, accent, ink];
  if (params.dPal === "Grey levels") {
    // At least two levels, so the division below is never by zero. With dLevels 4, last is 3 and
    // the mixes are 0, 1/3, 2/3 and 1.
    const last = Math.max(2, Math.round(params.dLevels)) - 1;
    return Array.from({ length: last + 1 }, (_, level) => mixColor(paper, ink, level / last));
  }
  const inks = DITHER_PALETTES[params.dPal].map(parseColor);
  // The lists are not all written from dark to light; Riso begins with its pale paper. Picking by
  // nearest colour needs no order.
  return mapsByColor(params) ? inks : inks.toSorted((a, b) => colorLuma(a) - colorLuma(b));
}

export interface DitherPalette {
  inks: readonly Rgb[];
  isByColor: boolean;
  /** The first ink is the paper, which need not be painted. */
  hasPaper: boolean;
}

export const buildDitherPalette = (params: PaletteParams): DitherPalette => ({
  inks: inksOf(params),
  isByColor: mapsByColor(params),
  hasPaper: hasOwnInks(params),
});

/**
 * The length of the shader's colour array, which PICO-8 fills. A longer palette needs a larger
 * number here, since the colours are cut to it but the count is not.
 */
export const MOST_INKS = 16;

/**
 * Unused places are filled with black to keep the array's length fixed. The shader stops at
 * `u_colorCount`, so it does not pick them.
 */
export function deriveDitherUniforms(params: PaletteParams): GpuUniforms {
  const { inks, isByColor, hasPaper } = buildDitherPalette(params);
  return {
    u_colors: Array.from({ length: MOST_INKS }, (_, at) => (inks[at] ?? [0, 0, 0]).map((part) => part / 255)),
    u_colorCount: inks.length,
    u_byColor: isByColor,
    u_hasPaper: hasPaper,
  };
}
