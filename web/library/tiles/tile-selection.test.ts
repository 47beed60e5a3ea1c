/*
 * Checks the column count for explicit tracks, numeric repeats and nested parentheses, with 7 as
 * the fallback for uncountable templates.
 */
import { expect, test } from "vitest";
import { countGridColumns } from "./tile-selection";

test.each([
  ["116px 116px", 2],
  ["repeat(5, minmax(0, 1fr))", 5],
  ["100px minmax(0, calc(1fr + (2px))) 2fr", 3],
  ["repeat(auto-fill, 100px)", 7],
  ["[start] 100px [end]", 7],
  ["none", 7],
])("a grid of %s has %i columns", (template, columns) => {
  expect(countGridColumns(template, 7)).toBe(columns);
});
