/*
 * Compares `shapes.ts` on disk with the text that importing `generate.mjs` builds, which leaves
 * the file untouched.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { shapesFile, shapesText } from "./generate.mjs";

test("icons are shown as they were drawn last", () => {
  const isCurrent = readFileSync(shapesFile, "utf8") === shapesText;
  expect(isCurrent, "`node web/ui/icons/generate.mjs` takes over what changed in svg/").toBe(true);
});
