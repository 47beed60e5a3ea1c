export interface Mask {
  width: number;
  height: number;
  /** 1 for the pixels of regions. */
  cells: Uint8Array;
}

/** What is bright enough. Within the band around the limit a pixel stays what it was in the frame before. */
export function thresholdMask(
  signal: Float32Array,
  { limit, band, isBelow }: { limit: number; band: number; isBelow: boolean },
  before: Uint8Array | null,
): Uint8Array {
  const cells = new Uint8Array(signal.length);
  const level = isBelow ? 1 - limit : limit;
  for (let cell = 0; cell < cells.length; cell++) {
    const value = isBelow ? 1 - signal[cell] : signal[cell];
    if (value >= level + band) cells[cell] = 1;
    else if (value >= level - band) cells[cell] = before ? before[cell] : value >= level ? 1 : 0;
  }
  return cells;
}

/** Grows the regions by a number of pixels, or shrinks them. Beyond the edge nothing eats into them. */
function boxMorphology({ width, height, cells }: Mask, radius: number, grows: boolean): Mask {
  const across = slide(cells, radius, grows, width, 1, height, width);
  return { width, height, cells: slide(across, radius, grows, height, width, width, 1) };
}

function slide(
  cells: Uint8Array,
  radius: number,
  grows: boolean,
  length: number,
  step: number,
  lines: number,
  lineStep: number,
): Uint8Array {
  const result = new Uint8Array(cells.length);
  const beyond = grows ? 0 : 1;
  const enough = grows ? 1 : 2 * radius + 1;
  for (let line = 0; line < lines; line++) {
    const start = line * lineStep;
    const at = (index: number) => (index >= 0 && index < length ? cells[start + index * step] : beyond);
    let sum = 0;
    for (let index = -radius; index <= radius; index++) sum += at(index);
    for (let index = 0; index < length; index++) {
      if (sum >= enough) result[start + index * step] = 1;
      sum += at(index + radius + 1) - at(index - radius);
    }
  }
  return result;
}

/** Closes gaps of up to twice the radius. */
export const mergeGaps = (mask: Mask, radius: number): Mask =>
  radius > 0 ? boxMorphology(boxMorphology(mask, radius, true), radius, false) : mask;
