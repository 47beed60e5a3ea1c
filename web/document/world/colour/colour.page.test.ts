/*
 * Checks that `parseCssColor` reads notations it has no pattern for, which takes a runtime with
 * `OffscreenCanvas`.
 */
import { expect, test } from "vitest";
import { parseCssColor } from ".";

test.each([
  ["rebeccapurple", 0x663399],
  ["oklch(100% 0 0)", 0xffffff],
  ["color(srgb 1 0.2 0)", 0xff3300],
  ["hwb(120 0% 0%)", 0x00ff00],
  ["nonsense", null],
  ["12", null],
])("the browser helps to read %j", (text, expected) => {
  expect(parseCssColor(text)).toBe(expected);
});
