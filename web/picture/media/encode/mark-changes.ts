import { addRow, type PictureRoom } from "./tv-range-planes";

/** The encoder decides for blocks of 16 × 16 pixels, by their four quarters. */
const BLOCK = 16;
const QUARTER = BLOCK / 2;
/** By so much the light of two quarters has to change apart, added up over their pixels. */
const NOTICED = 2 * QUARTER * QUARTER;
/** More than noise, in a quarter's light and in one of the block's colours, added up likewise. */
const [LIGHT_CHANGE, COLOUR_CHANGE] = [40, 32];
/** Narrower rests of blocks at the picture's edges need more, though it must not be seen. */
const MOST_AT_EDGES = 8;

/** Adds up the values of a plane in squares of eight. */
function addUp({ memory, sums }: PictureRoom, plane: PlaneLayout, height: number, squares: Int32Array): void {
  const across = Math.ceil(plane.stride / QUARTER);
  // Two sums in each number, and two numbers for each square.
  const pairs = new Uint32Array(memory, sums, 2 * across);
  for (let top = 0, square = 0; top < height; top += QUARTER) {
    pairs.fill(0);
    for (let y = top; y < Math.min(top + QUARTER, height); y++) {
      const row = plane.offset + y * plane.stride;
      addRow(row, row + plane.stride, sums);
    }
    for (let at = 0; at < 2 * across; at += 2) {
      const [one, other] = [pairs[at]!, pairs[at + 1]!];
      squares[square++] = (one & 0xffff) + (one >>> 16) + (other & 0xffff) + (other >>> 16);
    }
  }
}

/**
 * The browser's own AVC encoder leaves a block as it was when all of it got lighter or darker alike, whatever became of
 * its colours: dissolves are full of blocks in old colours, and specks stay behind what moves. Where a block has
 * changed and the encoder wouldn't notice, this makes one quarter a 220th lighter and another one as much darker. To be
 * called for each picture that lies in the room.
 */
export function createChangeMarker(room: PictureRoom, width: number, height: number): () => void {
  const bytes = new Uint8Array(room.memory);
  const [plane, ofBlue, ofRed] = room.layout as [PlaneLayout, PlaneLayout, PlaneLayout];
  const across = Math.ceil(plane.stride / QUARTER);
  const down = Math.ceil(height / QUARTER);
  const colours = Math.ceil(ofBlue.stride / QUARTER) * Math.ceil(height / BLOCK);
  const sumsOf = (squares: number) => new Int32Array(squares);
  /** The light of quarters and the colours of blocks now, and when the encoder last noticed a change. */
  const [light, blue, red] = [sumsOf(across * down), sumsOf(colours), sumsOf(colours)];
  const [lightNoticed, blueNoticed, redNoticed] = [light, blue, red].map(({ length }) => sumsOf(length)) as [
    Int32Array,
    Int32Array,
    Int32Array,
  ];
  /** The light of quarters in the picture before. */
  const given = sumsOf(across * down);
  let isFirst = true;

  const lighten = (quarter: number, amount: number) => {
    const [column, row] = [quarter % across, Math.floor(quarter / across)];
    const rows = Math.min(QUARTER, height - QUARTER * row);
    const start = plane.offset + QUARTER * row * plane.stride + QUARTER * column;
    for (let y = 0; y < rows; y++)
      for (let x = 0; x < QUARTER; x++) bytes[start + y * plane.stride + x]! += amount;
    // Exactly enough is too little.
    bytes[start]! += amount;
    light[quarter]! += amount * (rows * QUARTER + 1);
  };

  const markBlock = (block: number, column: number, row: number) => {
    const isWhole = BLOCK * (column + 1) <= width && BLOCK * (row + 1) <= height;
    const first = 2 * row * across + 2 * column;
    // Beyond the picture nothing ever changes.
    let [most, least, lightest, darkest] = isWhole
      ? [-Infinity, Infinity, first, first]
      : [0, 0, first, first];
    let hasChanged =
      Math.abs(blue[block]! - blueNoticed[block]!) > COLOUR_CHANGE ||
      Math.abs(red[block]! - redNoticed[block]!) > COLOUR_CHANGE;
    const right = BLOCK * column + QUARTER < width ? 1 : 0;
    const bottom = BLOCK * row + QUARTER < height ? across : 0;
    for (let below = 0; below <= bottom; below += across) {
      for (let quarter = first + below; quarter <= first + below + right; quarter++) {
        const change = light[quarter]! - given[quarter]!;
        if (change > most) [most, lightest] = [change, quarter];
        if (change <= least) [least, darkest] = [change, quarter];
        hasChanged ||= Math.abs(light[quarter]! - lightNoticed[quarter]!) > LIGHT_CHANGE;
      }
    }
    const isNoticed = isFirst || most - least > NOTICED;
    if (!isNoticed && !hasChanged) return;
    if (!isNoticed) {
      const pixels = Math.min(QUARTER, width - BLOCK * column) * Math.min(QUARTER, height - BLOCK * row);
      const step = isWhole ? 1 : Math.min(MOST_AT_EDGES, Math.ceil((NOTICED + 1) / pixels));
      lighten(lightest, step);
      if (darkest !== lightest) lighten(darkest, -step);
    }
    blueNoticed[block] = blue[block]!;
    redNoticed[block] = red[block]!;
    for (let below = 0; below <= bottom; below += across)
      for (let quarter = first + below; quarter <= first + below + right; quarter++)
        lightNoticed[quarter] = light[quarter]!;
  };

  return () => {
    addUp(room, plane, height, light);
    addUp(room, ofBlue, height / 2, blue);
    addUp(room, ofRed, height / 2, red);
    const blocksAcross = Math.ceil(width / BLOCK);
    for (let row = 0; BLOCK * row < height; row++)
      for (let column = 0; column < blocksAcross; column++)
        markBlock(row * blocksAcross + column, column, row);
    given.set(light);
    isFirst = false;
  };
}
