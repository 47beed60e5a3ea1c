/*
 * Gives a blue-noise threshold for a whole-number position, read from a 64 by 64 tile that repeats
 * in both directions. The first call builds the tile, and later calls share it. Building sets a
 * tenth of the cells at random and evens them out, ranks these by taking them away again, then
 * ranks the rest by filling gaps. A running energy for each cell tells how crowded its
 * surroundings are.
 */
import { seededRandom } from "@ground/basics";

const SIDE = 64;
const CELLS = SIDE * SIDE;
const REACH = 6;
const SPREAD = 1.9;
const FIRST_POINTS = Math.floor(CELLS / 10);

let thresholds: Float32Array | undefined;

/** A tile of thresholds whose neighbours differ as much as they can; making it takes a moment, so it is kept. */
export function blueNoise(x: number, y: number): number {
  thresholds ??= blueNoiseTexture();
  return thresholds[(y & (SIDE - 1)) * SIDE + (x & (SIDE - 1))];
}

/** Ranks all cells so that each next one lies in the largest void ("void and cluster"). */
function blueNoiseTexture(): Float32Array {
  const isSet = new Uint8Array(CELLS);
  const energy = new Float64Array(CELLS);
  const change = (cell: number, set: 0 | 1) => {
    isSet[cell] = set;
    const sign = set ? 1 : -1;
    const [column, row] = [cell % SIDE, Math.floor(cell / SIDE)];
    for (let dy = -REACH; dy <= REACH; dy++) {
      for (let dx = -REACH; dx <= REACH; dx++) {
        // The masks wrap over the edges, so column -1 becomes 63 and the tile repeats without a
        // seam. They need SIDE to be a power of two.
        const at = ((row + dy) & (SIDE - 1)) * SIDE + ((column + dx) & (SIDE - 1));
        energy[at] += sign * Math.exp(-(dx * dx + dy * dy) / (2 * SPREAD ** 2));
      }
    }
  };
  const tightestCluster = () => {
    let found = -1;
    for (let cell = 0; cell < CELLS; cell++) {
      if (isSet[cell] && (found < 0 || energy[cell] > energy[found])) found = cell;
    }
    return found;
  };
  const largestVoid = () => {
    let found = -1;
    for (let cell = 0; cell < CELLS; cell++) {
      if (!isSet[cell] && (found < 0 || energy[cell] < energy[found])) found = cell;
    }
    return found;
  };

  const random = seededRandom(1234);
  for (let placed = 0; placed < FIRST_POINTS; ) {
    const cell = Math.floor(random() * CELLS);
    if (isSet[cell]) continue;
    change(cell, 1);
    placed++;
  }
  // Moves the most crowded point into the largest gap until the gap found is the one just made;
  // the count only bounds the rounds.
  for (let round = 0; round < CELLS; round++) {
    const crowded = tightestCluster();
    change(crowded, 0);
    const empty = largestVoid();
    change(empty, 1);
    if (empty === crowded) break;
  }

  const ranked = new Float32Array(CELLS);
  const rank = (cell: number, place: number) => {
    ranked[cell] = (place + 0.5) / CELLS;
  };
  // Both ranking passes start from the same evened-out pattern, so it is copied before the first
  // pass empties it.
  const [firstSet, firstEnergy] = [isSet.slice(), energy.slice()];
  for (let place = FIRST_POINTS - 1; place >= 0; place--) {
    const cell = tightestCluster();
    change(cell, 0);
    rank(cell, place);
  }
  isSet.set(firstSet);
  energy.set(firstEnergy);
  for (let place = FIRST_POINTS; place < CELLS; place++) {
    const cell = largestVoid();
    change(cell, 1);
    rank(cell, place);
  }
  return ranked;
}
