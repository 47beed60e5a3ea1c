/*
 * Checks how a number is read out of a text, how its characters get decimal places from that
 * reading, and which two digits a place shows partway through a roll.
 */
import { expect, test } from "vitest";
import { classifyNumberChars, computeDigitRoll, detectNumberFormat } from "./numbers";

// A lone separator groups thousands when exactly three digits follow, unless a single 0 leads. Of
// several numbers the longest match wins, so "4,500" beats "12".
test.each([
  ["1,234.56", 1234.56, 2, ",", "."],
  ["1.234", 1234, 0, ".", ""],
  ["3,5", 3.5, 1, "", ","],
  ["0.125", 0.125, 3, "", "."],
  ["12 345", 12345, 0, " ", ""],
  ["1'000'000", 1000000, 0, "'", ""],
  ["Up 12% to 4,500 users", 4500, 0, ",", ""],
])("reads the number in %j", (text, value, decimals, thousands, decimal) => {
  expect(detectNumberFormat(text)).toMatchObject({ value, decimals, thousands, decimal });
});

test("a text without digits has no number", () => {
  expect(detectNumberFormat("none")).toBeNull();
});

test("places count away from the decimal separator", () => {
  const text = "$1,234.5";
  const chars = classifyNumberChars(text, detectNumberFormat(text)!);
  // A thousands separator shares the place of the digit on its left.
  expect(chars.map(({ kind, place }) => `${kind} ${place}`)).toEqual([
    "digit 3",
    "thousands 3",
    "digit 2",
    "digit 1",
    "digit 0",
    "decimal 0",
    "digit -1",
  ]);
  expect(chars.map(({ index }) => text[index]).join("")).toBe("1,234.5");
});

// From 7 up to 2 is 5 steps, plus 10 for the turn: halfway, 7 + 7.5 = 14.5 shows 4 moving to 5.
test.each([
  ["7", "2", 0.5, { direction: 0, turns: 1 }, { ch: "4", next: "5", frac: 0.5 }],
  ["7", "2", 1, { direction: 0, turns: 1 }, { ch: "2", next: "3", frac: 0 }],
  ["", "3", 0, { direction: 0, turns: 0 }, { ch: "", next: "0", frac: 0 }],
  ["", "3", 0, { direction: 1, turns: 0 }, { ch: "", next: "0", frac: 0 }],
  ["3", "1", 0.25, { direction: 1, turns: 0 }, { ch: "2", next: "3", frac: 0.5 }],
  ["5", "5", 0.5, { direction: 0, turns: 0 }, { ch: "5", next: "6", frac: 0 }],
])("rolls from %j to %j at %d", (from, to, progress, options, expected) => {
  expect(computeDigitRoll(from, to, progress, options)).toEqual(expected);
});
