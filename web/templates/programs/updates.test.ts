/*
 * Sends a header through the parser, as a stored program would, and checks which updates are found
 * when one parameter is missing.
 */
import { expect, test } from "vitest";
import { FAMILIES } from "../families/index";
import { parseTemplateHeader } from "./text";
import { findTemplateUpdate } from "./updates";

// Zoom came with version 25, so 24 gains it and 25 doesn't; gap has no listed version and counts
// as 0.
test.each([
  ["runway01", 24, "zoom", ["new-controls"]],
  ["runway01", 25, "zoom", null],
  ["pile01", 25, "hold", ["new-controls"]],
  ["carousel01", 1, "gap", null],
  ["runway01", 46, "zoom", null],
  ["runway99", 1, "zoom", null],
])("%s of version %d without %s", (template, v, missing, reasons) => {
  // An unknown family has no defaults, which leaves the parameters empty.
  const { [missing]: _left, ...params } = FAMILIES.get(template)?.defaults ?? {};
  const header = { template, name: "", params, images: [], width: 1080, height: 1350, v };
  const update = findTemplateUpdate(parseTemplateHeader(`// @velk-params ${JSON.stringify(header)}\n`)!);
  expect(update?.reasons ?? null).toEqual(reasons);
  if (update) expect(update.nextParams[missing]).toEqual(FAMILIES.get(template)!.defaults[missing]);
});
