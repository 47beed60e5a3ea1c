/*
 * Checks the orders and threshold tiles behind the dither methods, then the density of dots that
 * the methods on the processor give for an even grey.
 */
import { expect, test } from "vitest";
import { blueNoise } from "./blue-noise";
import { hilbertOrder } from "./hilbert";
import { DITHER_METHODS, ditherRunsOnCpu } from "./methods";
import { ditherDots, type Inks } from "./quantise";
import { clusterMatrix } from "./shader";

test("a Hilbert curve leaves out what lies beside the grid", () => {
  // The 3 by 2 grid is walked as part of a 4 by 4 curve, so its order may leap: dot 5 follows dot
  // 3 because the places between them lie outside.
  const cases: [number, number, number[]][] = [
    [1, 1, [0]],
    [2, 2, [0, 2, 3, 1]],
    [3, 2, [0, 1, 4, 3, 5, 2]],
  ];
  for (const [width, height, order] of cases) expect([...hilbertOrder(width, height)]).toEqual(order);
});

test("threshold tiles hold each rank once", () => {
  const noise = Array.from({ length: 4096 }, (_, cell) => blueNoise(cell % 64, Math.floor(cell / 64)));
  for (const tile of [noise, clusterMatrix()]) {
    // Undoes (rank + 0.5) / length, so the sorted values must read 0, 1, 2 and so on; a rank given
    // twice or left out shows up as a shift.
    const ranks = tile.map((value) => value * tile.length - 0.5).sort((a, b) => a - b);
    for (const [rank, found] of ranks.entries()) expect(found).toBeCloseTo(rank, 3);
  }
  // The four middle cells are equally high but for the small terms, which favour the larger column
  // and row, so column 4, row 4 comes first.
  expect(clusterMatrix().indexOf(0.5 / 64)).toBe(4 * 8 + 4);
});

const twoInks: Inks = {
  channels: 1,
  values: Float32Array.of(0, 1),
  choose: (_, wanted) => (wanted[0] >= 0.5 ? 1 : 0),
};

test("dots are as dense as the picture is bright, by each method that knows its neighbours", () => {
  const [width, height] = [96, 64];
  for (const method of DITHER_METHODS.filter(ditherRunsOnCpu)) {
    for (const serpentine of [true, false]) {
      // The spread of -1 matters to blue noise alone: 0.4 - (threshold - 0.5) reaches 0.5 for
      // thresholds up to 0.4, which is 40% of the tile.
      const options = { method, strength: 1, serpentine, noise: 0, spread: -1, frame: 0, state: new Map() };
      const grey = new Float32Array(width * height).fill(0.4);
      // Again with the buffers of the frame before.
      for (const _ of [1, 2]) {
        const dots = ditherDots(grey, width, height, twoInks, options);
        const density = dots.reduce((sum, dot) => sum + dot, 0) / dots.length;
        // Atkinson's method drops a quarter of each error, which makes dark parts darker.
        const [least, most] = method === "Atkinson" ? [0.3, 0.4] : [0.38, 0.42];
        expect(density, method).toBeGreaterThan(least);
        expect(density, method).toBeLessThan(most);
      }
    }
  }
});
