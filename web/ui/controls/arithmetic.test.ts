/*
 * Checks the number helpers by tables of typed texts or values and the exact results they must
 * give, null included. Evaluation, lists of numbers and slider labels have tables of their own,
 * since each reads the same text by other rules. Results go through `toBe` where they are single
 * values, which tells -0 from 0.
 */
import { describe, expect, test } from "vitest";
import {
  decimalPlaces,
  evaluateArithmetic,
  formatToStep,
  parseSliderText,
  readNumbers,
  roundToPlacesOf,
  roundToStep,
} from "./arithmetic";

test.each<[string, number | null, string?]>([
  ["2+3*4", 14],
  ["(2+3)*4", 20],
  ["8/2/2", 2],
  ["2-3-4", -5],
  ["2−3", -1],
  ["--5", 5],
  ["10 × 3", 30],
  ["10x3÷2", 15],
  ["1 000", 1000],
  [".5+5.", 5.5],
  ["45°+15", 60, "°"],
  ["1.5 s", 1.5, " s"],
  ["20px", null, "px"],
  ["1/0", null],
  ["2(3)", null],
  ["1e3", null],
  ["(2", null],
  ["2+", null],
  [".", null],
  ["  ", null],
])("%s gives %s", (text, value, unit) => {
  // With its unit "°", "45°+15" becomes 45+15; "px" stays in because its x could multiply, so
  // "20px" gives null.
  expect(evaluateArithmetic(text, unit)).toBe(value);
});

test.each([
  ["0.25, 0.1, −0.2, 1"],
  ["0,25 0,1 –0,2 1"],
  ["0,25, 0,1, -0,2, 1"],
  ["0,25;0,1;-0,2;1"],
  ["cubic-bezier(.25,.1,-.2,1)"],
])("%s are four numbers", (text) => {
  expect(readNumbers(text, 4)).toEqual([0.25, 0.1, -0.2, 1]);
  // A wrong count is refused, not cut down to the first three.
  expect(readNumbers(text, 3)).toBeNull();
});

test.each<[string, number | null]>([
  ["50%", 50],
  ["2x3", 6],
  ["1.5x", 1.5],
  ["12 px", 12],
  ["-45°", -45],
  ["1,5", 1.5],
  ["0,125", 0.125],
  ["1,920 px", 1920],
  ["1.234,5", 1234.5],
  ["1,234.5", 1234.5],
  ["2,5*2", 5],
  // As input methods, the Swiss and text programs write them.
  ["２，５", 2.5],
  ["1'920", 1920],
  ["–7", -7],
  ["no number", null],
])("a slider reads %s as %s", (text, value) => {
  // "2x3" is worked out as 6, while "1.5x" is no whole expression and falls back to its leading
  // number.
  expect(parseSliderText(text)).toBe(value);
});

describe("rounding", () => {
  test.each([
    [1.3, 0.5, 1.5],
    [1 / 3, 0.1, 0.3],
    [-2.5, 1, -2],
    [0.07, 0.01, 0.07],
    [1.1, 0.2, 1.2],
  ])("%d to the nearest multiple of %d is %d", (value, step, rounded) => {
    // 1.1 in steps of 0.2 becomes 6 * 0.2, which is 1.2000000000000002 until the second rounding.
    expect(roundToStep(value, step)).toBe(rounded);
  });

  test.each([
    // 1.45 is stored a little lower than it reads.
    [1.45, 0.1, 1.4],
    [2.5, 1, 3],
    [-2.5, 1, -3],
    [-0.2, 1, 0],
  ])("%d to the places of %d is %d", (value, step, rounded) => {
    expect(roundToPlacesOf(value, step)).toBe(rounded);
  });

  test("counts places of steps that are written with an exponent", () => {
    expect([1, 0.25, 1e-7, 1e21].map(decimalPlaces)).toEqual([0, 2, 7, 0]);
    expect(formatToStep(0.30000000000000004, 0.1)).toBe("0.3");
  });
});
