/*
 * Checks that a box's painted size is the distance between its rounded edges, under a stubbed
 * screen ratio.
 */
import { afterEach, expect, test, vi } from "vitest";
import { devicePixelsOf } from "./device-pixels";

afterEach(() => vi.unstubAllGlobals());

// Rounding the first row's size, 996.5, would give 997.
test.each([
  // From 463.75 to 1460.25.
  [1.75, 265, 834.4286, 996],
  [1.25, 264, 1016.4, 941],
  [2, 264, 1016.5, 1505],
])("at a ratio of %d a box has the pixels between its painted edges", (ratio, left, right, width) => {
  vi.stubGlobal("devicePixelRatio", ratio);
  expect(devicePixelsOf({ left, right, top: 0, bottom: 100 })).toEqual({ width, height: 100 * ratio });
});
