/*
 * Holds `parseCssColor` to one 0xRRGGBB number for each CSS notation, and to null for "12", which
 * `parseColorValue` takes as a grey.
 */
import { expect, test } from "vitest";
import { parseCssColor, readCssColorVariable } from ".";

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

// Spaces around the value must not matter, and a variable that was never set gives null.
test("a colour of the page's theme is read from its root", () => {
  document.documentElement.style.setProperty("--color-test", " #1a2b3c ");
  expect(readCssColorVariable("--color-test")).toBe(0x1a2b3c);
  expect(readCssColorVariable("--color-missing")).toBeNull();
});
