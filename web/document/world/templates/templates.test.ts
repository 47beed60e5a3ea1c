/*
 * Checks gradient colours in a 100 by 100 box: a linear extent of zero, the middle and far edge of
 * a full one, and a radial gradient halfway out.
 */
import { expect, test } from "vitest";
import { sampleGradientColor } from ".";

test.each([
  ["linear", 0, 50, 10, "#000000"],
  ["linear", 1, 50, 10, "#808080"],
  ["linear", 1, 100, 90, "#FFFFFF"],
  ["radial", 1, 75, 50, "#808080"],
] as const)("a %s gradient of extent %d at %d, %d is %s", (kind, sx, x, y, colour) => {
  const stops = [
    { offset: 0, color: 0 },
    { offset: 1, color: 0xffffff },
  ];
  const gradient = { kind, px: 0.5, py: 0.5, sx, sy: sx, rotation: 0, stops };
  expect(sampleGradientColor(gradient, x, y, 100, 100)).toBe(colour);
});
