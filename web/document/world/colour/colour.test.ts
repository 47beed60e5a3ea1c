/*
 * Checks the reading of typed colours and the conversions between the stored number, text, HSL and
 * HSV.
 */
import { expect, test } from "vitest";
import {
  colorIntToHex,
  colorIntToRgb,
  colorIntToRgba,
  hslToRgb,
  hsvToRgb,
  parseColorValue,
  rgbToHsl,
  rgbToHsv,
} from ".";

// Text that is no colour is reduced to its hexadecimal digits: "constructor" leaves "cc", repeated
// to cccccc, and "#12345" is padded to 123450.
test.each([
  ["mint", 0x3eb489],
  ["Red ", 0xff0000],
  ["rgb(1, 2, 3)", 0x010203],
  ["rgba(100% 0% 0% / 40%)", 0xff0000],
  ["hsl(120, 100%, 25%)", 0x008000],
  ["#1af", 0x11aaff],
  ["#11aaff80", 0x11aaff],
  ["fff", 0xffffff],
  ["7", 0x777777],
  ["12", 0x121212],
  ["abcd", 0xabcd00],
  ["#12345", 0x123450],
  ["1122334455", 0x112233],
  ["xyz", null],
  ["constructor", 0xcccccc],
  ["  ", null],
])("reads the colour %j", (text, expected) => {
  expect(parseColorValue(text)).toBe(expected);
});

test("colours go to text and to other models and back", () => {
  expect(colorIntToHex(255)).toBe("#0000FF");
  expect(colorIntToRgba(0xff0000, 0.456)).toBe("rgba(255, 0, 0, 0.46)");
  expect(colorIntToRgba()).toBe("rgba(255, 255, 255, 1)");
  expect(rgbToHsl(255, 0, 128)).toEqual({ h: 330, s: 100, l: 50 });
  expect(hslToRgb(330, 100, 50)).toEqual({ r: 255, g: 0, b: 128 });
  // -30 wraps to 330 and 120 is cut to 100.
  expect(hsvToRgb(-30, 120, 100)).toEqual({ r: 255, g: 0, b: 128 });
  // The hue is rounded to whole degrees, and half a degree moves a channel by about 2 of 255,
  // hence the tolerance.
  for (const color of [0x000000, 0xffffff, 0x8a2be2, 0x12f0a1]) {
    const { r, g, b } = colorIntToRgb(color);
    const hsv = rgbToHsv(r, g, b);
    const back = hsvToRgb(hsv.h, hsv.s, hsv.v);
    expect(Math.max(Math.abs(back.r - r), Math.abs(back.g - g), Math.abs(back.b - b))).toBeLessThanOrEqual(2);
  }
});
