import type { PictureRoom } from "./tv-range-planes";

/** The encoder decides for blocks of 16 × 16 pixels, by their four quarters. */
const BLOCK = 16;
const QUARTER = BLOCK / 2;
/** By so much the light of two quarters has to change apart, added up over their pixels. */
const NOTICED = 2 * QUARTER * QUARTER;
/** More than noise, in a quarter's light and in one of the block's colours, added up likewise. */
const [LIGHT_CHANGE, COLOUR_CHANGE] = [40, 32];
/** Narrower rests of blocks at the picture's edges need more, though it must not be seen. */
const MOST_AT_EDGES = 8;

/** Adds up the values in some rows of a plane, four at once. */
function sumOf(fours: Uint32Array, start: number, stride: number, across: number, down: number): number {
  let pairs = 0;
  for (let row = start; row < start + down * stride; row += stride) {
    for (let at = row; at < row + across; at++) {
      const four = fours[at]!;
      pairs += (four & 0xff00ff) + ((four >>> 8) & 0xff00ff);
    }
  }
  return (pairs & 0xffff) + (pairs >>> 16);
}

/**
 * The browser's own AVC encoder leaves a block as it was when all of it got lighter or darker alike, whatever became of
 * its colours: dissolves are full of blocks in old colours, and specks stay behind what moves. Where a block has
 * changed and the encoder wouldn't notice, this makes one quarter a 220th lighter and another one as much darker. To be
 * called for each picture that lies in the room.
 */
export function createChangeMarker(
  { memory, layout }: PictureRoom,
  width: number,
  height: number,
): () => void {
  const fours = new Uint32Array(memory, 0, memory.byteLength >> 2);
  const bytes = new Uint8Array(memory);
  const [light, ...colours] = layout.map(({ offset, stride }) => ({ start: offset / 4, stride: stride / 4 }));
  const { offset: first, stride: rowLength } = layout[0]!;
  const across = Math.ceil(width / BLOCK);
  const blocks = across * Math.ceil(height / BLOCK);
  /** The light of each block's quarters in the picture before. */
  const given = new Int32Array(4 * blocks);
  /** The same and two colours, when the encoder last noticed a change. */
  const noticed = new Int32Array(6 * blocks);
  const now = new Int32Array(6);
  let isFirst = true;

  const lighten = (x: number, y: number, quarter: number, amount: number) => {
    const top = y + QUARTER * (quarter >> 1);
    const left = first + x + QUARTER * (quarter & 1);
    const rows = Math.min(QUARTER, height - top);
    for (let row = 0; row < rows; row++) {
      const start = left + (top + row) * rowLength;
      for (let at = start; at < start + QUARTER; at++) bytes[at]! += amount;
    }
    // Exactly enough is too little.
    bytes[left + top * rowLength]! += amount;
    now[quarter]! += amount * (rows * QUARTER + 1);
  };

  const markBlock = (block: number, x: number, y: number) => {
    now.fill(0);
    // Beyond the picture nothing ever changes.
    const isWhole = x + BLOCK <= width && y + BLOCK <= height;
    let [most, least, lightest, darkest] = isWhole ? [-Infinity, Infinity, 0, 0] : [0, 0, 0, 0];
    for (let quarter = 0; quarter < 4; quarter++) {
      const [left, top] = [x + QUARTER * (quarter & 1), y + QUARTER * (quarter >> 1)];
      if (left >= width || top >= height) continue;
      const start = light!.start + top * light!.stride + left / 4;
      now[quarter] = sumOf(fours, start, light!.stride, 2, Math.min(QUARTER, height - top));
      const change = now[quarter]! - given[4 * block + quarter]!;
      if (change > most) [most, lightest] = [change, quarter];
      if (change <= least) [least, darkest] = [change, quarter];
    }
    for (const [at, { start, stride }] of colours.entries()) {
      const corner = start + (y / 2) * stride + x / 8;
      const rows = Math.min(QUARTER, (height - y) / 2);
      now[4 + at] = sumOf(fours, corner, stride, Math.min(2, stride - x / 8), rows);
    }
    const isNoticed = isFirst || most - least > NOTICED;
    const hasChanged = now.some(
      (sum, at) => Math.abs(sum - noticed[6 * block + at]!) > (at < 4 ? LIGHT_CHANGE : COLOUR_CHANGE),
    );
    if (!isNoticed && hasChanged) {
      const pixels = Math.min(QUARTER, width - x) * Math.min(QUARTER, height - y);
      const step = isWhole ? 1 : Math.min(MOST_AT_EDGES, Math.ceil((NOTICED + 1) / pixels));
      lighten(x, y, lightest, step);
      if (darkest !== lightest) lighten(x, y, darkest, -step);
    }
    if (isNoticed || hasChanged) noticed.set(now, 6 * block);
    given.set(now.subarray(0, 4), 4 * block);
  };

  return () => {
    for (let block = 0; block < blocks; block++) {
      markBlock(block, BLOCK * (block % across), BLOCK * Math.floor(block / across));
    }
    isFirst = false;
  };
}
