/*
 * Turns RGBA pixels into palette indices. Each colour is reduced to its cell, and the nearest
 * palette entry is searched once per cell and then remembered for as long as the mapper lives.
 * Where that entry is visibly off, the colour is shifted by a 4 by 4 pattern and looked up again,
 * so that neighbouring pixels mix two entries.
 */
import { CLEAR_ALPHA, cellOf } from "./palette";

/**
 * The entries run from -0.47 to 0.47 and add up to zero, so the pattern does not make a picture
 * lighter or darker as a whole.
 */
const BAYER_4X4 = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5].map((entry) => (entry - 7.5) / 16);
const MAX_DITHER = 24;
/** A squared distance that nobody sees. */
const CLOSE_ENOUGH = 12;

export interface GifMapper {
  colours: number;
  /** Stands for clear and for unchanged pixels. */
  transparentIndex: number;
  dither: number;
  /** Writes the palette index of each pixel. */
  map(rgba: Uint8ClampedArray | Uint8Array, width: number, height: number, out: Uint8Array): void;
}

/** Finds the palette colours of pixels. Between two colours it mixes them in a fixed pattern. */
export function createGifMapper(
  palette: Uint8Array,
  options: { alpha?: boolean; dither?: boolean } = {},
): GifMapper {
  const { alpha = true, dither: wantsDither = true } = options;
  const colours = Math.max(1, palette.length / 3);

  const distanceTo = (index: number, red: number, green: number, blue: number) => {
    const dr = red - palette[3 * index]!;
    const dg = green - palette[3 * index + 1]!;
    const db = blue - palette[3 * index + 2]!;
    return dr * dr + dg * dg + db * db;
  };
  const nearest = (red: number, green: number, blue: number) => {
    let found = 0;
    let closest = Infinity;
    // An exact match ends the search; of equally near entries the first one wins.
    for (let index = 0; index < colours && closest > 0; index++) {
      const distance = distanceTo(index, red, green, blue);
      if (distance < closest) [closest, found] = [distance, index];
    }
    return found;
  };
  /** Per cell of colours its index plus one; 0 until it is looked up. */
  const known = new Uint16Array(1 << 18);
  const lookUp = (cell: number) => {
    // The middle of the cell stands for all its colours: a red of 9 is in step 2, whose middle is
    // 10.
    const index = nearest(((cell >> 12) << 2) + 2, (((cell >> 6) & 63) << 2) + 2, ((cell & 63) << 2) + 2);
    known[cell] = index + 1;
    return index;
  };

  /** Half of the colours have another one at least this close. */
  const spacing = () => {
    const gaps = Array.from({ length: colours }, (_, index) => {
      const [red, green, blue] = palette.subarray(3 * index) as unknown as [number, number, number];
      let closest = Infinity;
      for (let other = 0; other < colours; other++) {
        if (other !== index) closest = Math.min(closest, distanceTo(other, red, green, blue));
      }
      return Math.sqrt(closest);
    });
    // The median gap: of 4, 10 and 30 it is 10. It needs two colours, as a single one has no gap
    // but infinity.
    return gaps.sort((a, b) => a - b)[Math.floor(colours / 2)]!;
  };
  const dither = wantsDither && colours > 1 ? Math.min(MAX_DITHER, spacing()) : 0;
  const shifts = Float64Array.from(BAYER_4X4, (entry) => entry * dither);
  // A value outside 0 to 255 would spill into the bits of another channel in the cell number.
  const clamp = (value: number) => (value < 0 ? 0 : value > 255 ? 255 : value | 0);

  return {
    colours,
    transparentIndex: colours,
    dither,
    map(rgba, width, height, out) {
      let at = 0;
      for (let y = 0; y < height; y++) {
        // The pattern hangs on the pixel's position alone, so equal pictures get equal indices and
        // can be held as repeats.
        const row = (y & 3) * 4;
        for (let x = 0; x < width; x++, at++) {
          const from = 4 * at;
          if (alpha && rgba[from + 3]! <= CLEAR_ALPHA) {
            out[at] = colours;
            continue;
          }
          const red = rgba[from]!;
          const green = rgba[from + 1]!;
          const blue = rgba[from + 2]!;
          const cell = cellOf(red, green, blue);
          let index = known[cell]! - 1;
          if (index < 0) index = lookUp(cell);
          // Off by 3, 1 and 1 gives 11 and stays plain; off by 4 in one channel gives 16 and is
          // dithered.
          if (dither !== 0 && distanceTo(index, red, green, blue) > CLOSE_ENOUGH) {
            const shift = shifts[row + (x & 3)]!;
            const shifted = cellOf(clamp(red + shift), clamp(green + shift), clamp(blue + shift));
            index = known[shifted]! - 1;
            if (index < 0) index = lookUp(shifted);
          }
          out[at] = index;
        }
      }
    },
  };
}
