/*
 * Checks mapping within a tolerance, inversion and the errors for bad options.
 */
import { expect, test } from "vitest";
import { createRecolorFunction } from "./recolor";

test("colours are mapped to others", () => {
  const darken = createRecolorFunction({ map: { "#fff": " 000000" }, tolerance: 2 });
  // 0xfdfdfd is exactly 2 off in each channel and still matches; 0xfc in red is 3 off.
  expect([0xfffffe, 0xfdfdfd, 0xfcffff].map(darken)).toEqual([0, 0, null]);
  expect(createRecolorFunction({ invert: true })(0)).toBe(0xffffff);
  expect(() => createRecolorFunction({ map: { red: "#000" } })).toThrow('"red" is not a hex colour');
  expect(() => createRecolorFunction({ map: {} })).toThrow("Give `map`");
});
