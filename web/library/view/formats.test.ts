/*
 * Pins the texts at the borders between units, for unknown values and for the singular.
 */
import { expect, test } from "vitest";
import { formatFileCount, formatFileSize } from "./formats";

test.each([
  [0, "0 B"],
  [1023, "1023 B"],
  [1536, "2 KB"],
  [1_572_864, "1.5 MB"],
  [10_485_760, "10 MB"],
  [null, "—"],
])("%s bytes read %s", (bytes, text) => expect(formatFileSize(bytes)).toBe(text));

test("one file is no files", () => {
  expect([0, 1, 2, null].map(formatFileCount)).toEqual(["0 files", "1 file", "2 files", ""]);
});
