/*
 * Checks the wording and rounding of the memory lines.
 */
import { expect, test } from "vitest";
import { formatMemoryReport } from "./memory";

test("memory is summed up, then told by holder", () => {
  expect(formatMemoryReport([])).toEqual([]);
  const reports = [
    { label: "models", count: 3, unique: 2, bytes: 1.5e9 },
    { label: "pictures", count: 1, bytes: 2.4e6 },
  ];
  // The sum of 1.5024 GB rounds to 1.50; pictures give no distinct count, so none is shown.
  expect(formatMemoryReport(reports)).toEqual([
    "memory ≈ 1.50 GB",
    "  models 3 (2 distinct) 1.50 GB",
    "  pictures 1 2 MB",
  ]);
});
