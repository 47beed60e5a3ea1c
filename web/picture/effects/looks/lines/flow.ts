/*
 * Grows lines through a direction field blended from the slope of the picture and drifting noise.
 * Seeds are tried in a shuffled order; one that has enough signal and lies in a free cell is
 * followed both ways, and the two halves are joined into one stroke. The lines share a grid in
 * which a taken cell holds the number of its line. This grid is what keeps them apart, so the
 * order of the seeds decides which lines get room to grow.
 */
import { type Random, seededRandom } from "@ground/basics";
import { hash2 } from "../kit/random";
import type { Pen, Stage } from "./pen";

/** A smooth landscape between 0 and 1. */
function valueNoise(x: number, y: number): number {
  const [column, row] = [Math.floor(x), Math.floor(y)];
  const [u, v] = [x - column, y - row];
  // Eases the weights so that the slope is zero at the cell borders, where a plain blend would
  // crease: 0.25 becomes 0.15625.
  const [easedU, easedV] = [u * u * (3 - 2 * u), v * v * (3 - 2 * v)];
  const above = hash2(column, row) * (1 - easedU) + hash2(column + 1, row) * easedU;
  const below = hash2(column, row + 1) * (1 - easedU) + hash2(column + 1, row + 1) * easedU;
  return above + (below - above) * easedV;
}

/**
 * Two layers, one about twice as fine, whose weights add up to 1, so the sum stays in the range of
 * a single layer.
 */
const flowNoise = (x: number, y: number) =>
  0.65 * valueNoise(x, y) + 0.35 * valueNoise(2.03 * x + 17.3, 2.03 * y - 9.1);

const MOST_LINES = 5000;
const FEWEST_POINTS = 4;
/** Slopes below this are hardly more than the rounding of the picture. */
const GENTLE_SLOPE = 0.004;

/** Where a line that passes here goes on, as a step of length 1. */
function createDirections({ params, field, unit, seconds }: Stage) {
  const scale = params.lNoiseScale / (320 * unit);
  const drift = seconds * params.lNoiseSpeed;
  return (x: number, y: number): [number, number] => {
    const noise = flowNoise(x * scale + drift, y * scale - 0.7 * drift) * 4 * Math.PI;
    if (params.lField === "Pure noise") return [Math.cos(noise), Math.sin(noise)];
    const [across, down] = field.slope(x, y);
    const steepness = Math.hypot(across, down);
    // Flat parts have no direction of their own.
    const share = (1 - params.lNoiseMix) * Math.min(1, steepness / GENTLE_SLOPE);
    const [alongX, alongY] = params.lField === "Along contours" ? [-down, across] : [across, down];
    // Where the picture is flat the steepness is 0; dividing by 1 instead gives 0 rather than NaN,
    // and the noise alone decides.
    const towardX = (alongX / (steepness || 1)) * share + Math.cos(noise) * (1 - share);
    const towardY = (alongY / (steepness || 1)) * share + Math.sin(noise) * (1 - share);
    const length = Math.hypot(towardX, towardY) || 1;
    return [towardX / length, towardY / length];
  };
}

/** Places a spacing apart, each a little off, in a random order. */
function scatterSeeds({ width, height }: Stage, spacing: number, random: Random): [number, number][] {
  const seeds: [number, number][] = [];
  for (let y = spacing / 2; y < height; y += spacing) {
    for (let x = spacing / 2; x < width; x += spacing) {
      const seedX = x + (random() - 0.5) * spacing;
      const seedY = y + (random() - 0.5) * spacing;
      seeds.push([Math.min(width - 1, Math.max(0, seedX)), Math.min(height - 1, Math.max(0, seedY))]);
    }
  }
  for (let last = seeds.length - 1; last > 0; last--) {
    const other = Math.floor(random() * (last + 1));
    [seeds[last], seeds[other]] = [seeds[other], seeds[last]];
  }
  return seeds;
}

/** Lines that follow the picture and keep their distance from each other. */
export function drawFlow(stage: Stage, pen: Pen): void {
  const { params, field, width, height } = stage;
  const directionAt = createDirections(stage);
  const cell = 0.7 * pen.spacing;
  const columns = Math.ceil(width / cell) + 1;
  // 0 marks a free cell, so lines count from 1. Their numbers end at 5001, which 16 bits hold
  // easily.
  const taken = new Uint16Array(columns * (Math.ceil(height / cell) + 1));
  const cellAt = (x: number, y: number) => Math.floor(y / cell) * columns + Math.floor(x / cell);
  const length = Math.max(0.6, 0.8 * pen.step);

  /** Follows the field from a place on; `sum` is that of the signals passed. */
  function trace(startX: number, startY: number, sense: 1 | -1, line: number) {
    const places: number[] = [];
    let [x, y, lastX, lastY, sum] = [startX, startY, 0, 0, 0];
    for (let steps = Math.round(params.lLen); steps > 0; steps--) {
      // `sense` matters only for the first step, while there is no last one; from then on the step
      // before decides.
      let [stepX, stepY] = directionAt(x, y);
      // A direction has two senses: a line never turns back.
      const isTurned = lastX || lastY ? stepX * lastX + stepY * lastY < 0 : sense < 0;
      if (isTurned) [stepX, stepY] = [-stepX, -stepY];
      x += stepX * length;
      y += stepY * length;
      // Checked before the signal and the grid are read, and written as a negation so that NaN
      // ends the line too.
      if (!(x >= 0 && x < width && y >= 0 && y < height)) break;
      const value = field.between(x, y);
      const at = cellAt(x, y);
      // A line may pass through its own cells again, but not through those of another.
      if (value < params.lCut || (taken[at] && taken[at] !== line)) break;
      taken[at] = line;
      places.push(x, y);
      sum += value;
      [lastX, lastY] = [stepX, stepY];
    }
    return { places, sum };
  }

  let line = 0;
  for (const [x, y] of scatterSeeds(stage, pen.spacing, seededRandom(params.lSeed))) {
    if (line > MOST_LINES) break;
    const value = field.between(x, y);
    if (value < params.lCut || taken[cellAt(x, y)]) continue;
    taken[cellAt(x, y)] = ++line;
    const back = trace(x, y, -1, line);
    const ahead = trace(x, y, 1, line);
    const places: number[] = [];
    // The back half was gathered outwards from the seed, so it is reversed pair by pair to lead up
    // to it.
    for (let at = back.places.length - 2; at >= 0; at -= 2) places.push(back.places[at], back.places[at + 1]);
    places.push(x, y, ...ahead.places);
    const count = places.length / 2;
    // A line this short is not drawn, yet its cells stay taken and its number stays used.
    if (count < FEWEST_POINTS) continue;
    const mean = (back.sum + value + ahead.sum) / count;
    const middle = 2 * Math.floor(count / 2);
    const color = pen.colorAt(places[middle], places[middle + 1], mean);
    pen.stroke(places, color, 0.25 + 1.15 * mean);
  }
}
