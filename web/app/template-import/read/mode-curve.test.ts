/*
 * Reads a globe row, applies the curves by mode and checks three things: which curve the template
 * ends up with, whether it was replaced, and whether the plan is then eligible.
 */
import { easeThrough } from "@templates/draw/easing";
import { expect, test } from "vitest";
import { checkImportPlan } from "./gate";
import { applyBezierOverride } from "./mode-curve";
import { readV1TemplateRow } from "./row";

const MASTER = easeThrough(0.1, 0.2, 0.3, 0.4);
/**
 * Also what the reader fills in when a row has no curve, as the third case shows.
 */
const STANDARD = easeThrough(0.25, 0.25, 0.75, 0.75);

// In the second case nothing is replaced, but the curve is now confirmed by its mode, so the
// problem goes and the plan becomes eligible.
test.each([
  ["moves by that of its mode", undefined, { globe01: MASTER }, MASTER, true, true],
  ["may have moved just as it does now", undefined, { globe01: STANDARD }, STANDARD, false, true],
  ["keeps the default while its mode has none", undefined, { globe02: MASTER }, STANDARD, false, false],
  ["takes no half curve", undefined, { globe01: { ...MASTER, ey: null } }, STANDARD, false, false],
  ["keeps the one it was saved with", STANDARD, { globe01: MASTER }, STANDARD, false, true],
])("a template without a curve, or with one, %s", (_what, bezier, curves, expected, overridden, eligible) => {
  const settings = { mode: "globe01", fps: 30, bezier, manifest: { v: 1, assets: [] } };
  const read = readV1TemplateRow({ id: "row", name: "Globe", settings });
  const result = applyBezierOverride(read, curves);
  expect(result.overridden).toBe(overridden);
  expect(result.plan.template).toMatchObject({ params: { bezier: expected, count: 40 } });
  expect(checkImportPlan(result.plan).eligible).toBe(eligible);
});
