/** Below this opacity a pixel of a GIF is clear; there is nothing in between. */
export const CLEAR_ALPHA = 127;
/**
 * Six bits for each of three channels: 64 × 64 × 64 cells.
 */
const CELLS = 1 << 18;

/** Colours are counted in cells of four steps per channel. */
export const cellOf = (red: number, green: number, blue: number): number =>
  ((red >> 2) << 12) | ((green >> 2) << 6) | (blue >> 2);

/**
 * Each array is indexed by cell. The channels hold sums, not means, so frames can be added one
 * after another and divided once at the end.
 */
export interface ColorHistogram {
  count: Float64Array;
  red: Float64Array;
  green: Float64Array;
  blue: Float64Array;
  total: number;
}

export const createColorHistogram = (): ColorHistogram => ({
  count: new Float64Array(CELLS),
  red: new Float64Array(CELLS),
  green: new Float64Array(CELLS),
  blue: new Float64Array(CELLS),
  total: 0,
});

const commonFactor = (a: number, b: number): number => (b === 0 ? a : commonFactor(b, a % b));

/** Every how many pixels to look at. It shares no factor with the width, or it would see the same columns only. */
export function sampleStride(width: number, height: number, maxSamples: number): number {
  let stride = Math.max(1, Math.floor((width * height) / Math.max(1, maxSamples)));
  // For 3840 by 2160 and 1,600,000 samples the stride starts at 5. Both 5 and 6 share a factor
  // with 3840, so it becomes 7.
  while (stride > 1 && commonFactor(stride, width) > 1) stride++;
  return stride;
}

export function addToHistogram(
  histogram: ColorHistogram,
  rgba: Uint8ClampedArray | Uint8Array,
  stride: number,
  alpha: boolean,
): void {
  const { count, red, green, blue } = histogram;
  // The stride counts pixels, of four bytes each.
  for (let at = 0; at < rgba.length; at += 4 * stride) {
    // The colour beneath a clear pixel is never shown, so it must not take up a place in the
    // palette.
    if (alpha && rgba[at + 3]! <= CLEAR_ALPHA) continue;
    const [r, g, b] = [rgba[at]!, rgba[at + 1]!, rgba[at + 2]!];
    const cell = cellOf(r, g, b);
    count[cell]!++;
    red[cell]! += r;
    green[cell]! += g;
    blue[cell]! += b;
    histogram.total++;
  }
}

/** The occupied cells: their mean colours and how often they occur. */
interface Swatches {
  channels: [red: Float64Array, green: Float64Array, blue: Float64Array];
  weights: Float64Array;
  size: number;
}

/**
 * From here on a cell is a position among the occupied ones, in ascending order, and no longer the
 * number that cellOf gives.
 */
function swatchesOf(histogram: ColorHistogram): Swatches {
  const cells: number[] = [];
  histogram.count.forEach((count, cell) => {
    if (count > 0) cells.push(cell);
  });
  const mean = (sums: Float64Array) =>
    Float64Array.from(cells, (cell) => sums[cell]! / histogram.count[cell]!);
  return {
    channels: [mean(histogram.red), mean(histogram.green), mean(histogram.blue)],
    weights: Float64Array.from(cells, (cell) => histogram.count[cell]!),
    size: cells.length,
  };
}

interface Box {
  cells: number[];
  weight: number;
  mean: number[];
  /** How far its colours lie from their mean, weighted. */
  error: number;
  /**
   * The channel with the widest span: 0 for red, 1 for green, 2 for blue.
   */
  axis: number;
}

function boxOf({ channels, weights }: Swatches, cells: number[]): Box {
  let weight = 0;
  for (const cell of cells) weight += weights[cell]!;
  const spans: number[] = [];
  const mean: number[] = [];
  let error = 0;
  for (const channel of channels) {
    let [sum, squares, low, high] = [0, 0, 255, 0];
    for (const cell of cells) {
      const value = channel[cell]!;
      sum += weights[cell]! * value;
      squares += weights[cell]! * value * value;
      if (value < low) low = value;
      if (value > high) high = value;
    }
    mean.push(sum / weight);
    // The weighted sum of squared distances from the mean, without a second walk over the cells.
    // Values 10 and 20 of weight 1 give 500 - 900 / 2 = 50, which is 5² + 5².
    error += squares - (sum * sum) / weight;
    spans.push(high - low);
  }
  const [red, green, blue] = spans as [number, number, number];
  const axis = green >= red && green >= blue ? 1 : red >= blue ? 0 : 2;
  // A single cell cannot be split, so its error is set to exactly zero and rounding cannot get it
  // chosen.
  return { cells, weight, mean, error: cells.length > 1 ? error : 0, axis };
}

/** Halves a box by weight along its widest channel; both halves keep a cell at least. */
function splitBox(swatches: Swatches, { cells, weight, axis }: Box): [Box, Box] {
  const channel = swatches.channels[axis]!;
  const sorted = cells.toSorted((a, b) => channel[a]! - channel[b]!);
  let passed = 0;
  let cut = 0;
  // Takes at least one cell and stops before the last. Weights 1, 1 and 6 are cut after the
  // second, though only 2 of 8 have passed, as the other half would be empty otherwise.
  do passed += swatches.weights[sorted[cut++]!]!;
  while (passed < weight / 2 && cut < sorted.length - 1);
  return [boxOf(swatches, sorted.slice(0, cut)), boxOf(swatches, sorted.slice(cut))];
}

/** Rounding leaves an error where there is none. */
const NO_ERROR = 1e-6;

/**
 * Splits the box with the largest error again and again. It returns fewer boxes than allowed once
 * none has an error left.
 */
function splitIntoBoxes(swatches: Swatches, most: number): Box[] {
  const boxes = [
    boxOf(
      swatches,
      Array.from({ length: swatches.size }, (_, cell) => cell),
    ),
  ];
  while (boxes.length < most) {
    let worst = -1;
    boxes.forEach(({ error }, index) => {
      if (error > (worst < 0 ? NO_ERROR : boxes[worst]!.error)) worst = index;
    });
    if (worst < 0) break;
    boxes.splice(worst, 1, ...splitBox(swatches, boxes[worst]!));
  }
  return boxes;
}

/** Moves each colour to the middle of the cells that are nearest to it. */
function refine({ channels, weights, size }: Swatches, colours: number[][]): void {
  const [red, green, blue] = channels;
  // A copy, so that all cells are compared with the colours as they were before this pass.
  const flat = Float64Array.from(colours.flat());
  // Four numbers per colour: the weighted sums of red, green and blue, then the weight.
  const sums = new Float64Array(4 * colours.length);
  for (let cell = 0; cell < size; cell++) {
    const [r, g, b] = [red[cell]!, green[cell]!, blue[cell]!];
    let nearest = 0;
    let closest = Infinity;
    for (let at = 0; at < flat.length; at += 3) {
      const dr = r - flat[at]!;
      const dg = g - flat[at + 1]!;
      const db = b - flat[at + 2]!;
      const distance = dr * dr + dg * dg + db * db;
      if (distance < closest) {
        closest = distance;
        nearest = at / 3;
      }
    }
    const weight = weights[cell]!;
    sums[4 * nearest]! += weight * r;
    sums[4 * nearest + 1]! += weight * g;
    sums[4 * nearest + 2]! += weight * b;
    sums[4 * nearest + 3]! += weight;
  }
  colours.forEach((colour, index) => {
    const weight = sums[4 * index + 3]!;
    // A colour that is nearest to no cell stays where it is; dividing by its weight of zero would
    // ruin it.
    if (weight > 0)
      for (let channel = 0; channel < 3; channel++) colour[channel] = sums[4 * index + channel]! / weight;
  });
}

/**
 * The work is cells times colours, the distances one pass computes. With 255 colours, 10,000 cells
 * get 4 passes, 50,000 get 2 and 100,000 none.
 */
function refinementPasses(work: number): number {
  if (work <= 4_000_000) return 4;
  return work <= 20_000_000 ? 2 : 0;
}

/** The colours of a whole film, as red, green and blue bytes. One of the 256 stays free for clear pixels. */
export function buildGifPalette(histogram: ColorHistogram, maxColours = 255): Uint8Array<ArrayBuffer> {
  // Asking for more than 255 has no effect, so the index after the last colour still fits in a
  // byte.
  const most = Math.min(255, Math.max(1, Math.floor(maxColours)));
  const swatches = swatchesOf(histogram);
  // Without a counted pixel the palette is a single black, never empty.
  if (!swatches.size) return new Uint8Array(3);
  let colours: number[][];
  // With few enough cells each gives its mean colour. A cell that holds one colour keeps it
  // exactly, while close shades within a cell become one.
  if (swatches.size <= most) {
    colours = Array.from({ length: swatches.size }, (_, cell) =>
      swatches.channels.map((channel) => channel[cell]!),
    );
  } else {
    colours = splitIntoBoxes(swatches, most).map((box) => box.mean);
    for (let pass = refinementPasses(swatches.size * colours.length); pass > 0; pass--)
      refine(swatches, colours);
  }
  return dedupePalette(colours);
}

/**
 * Means that differ only in their fractions, such as 9.9 and 10.2, round to the same bytes and are
 * kept once. The palette can therefore be shorter than the list, and its length tells how many
 * colours there are.
 */
function dedupePalette(colours: readonly number[][]): Uint8Array<ArrayBuffer> {
  const distinct = new Map<string, number[]>();
  for (const colour of colours) {
    const rounded = colour.map(Math.round);
    const name = rounded.join();
    if (!distinct.has(name)) distinct.set(name, rounded);
  }
  return Uint8Array.from([...distinct.values()].flat());
}
