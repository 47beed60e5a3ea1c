/*
 * Pins evaluateEasing and bezierPeakSpeedTime to known values, including the end of a curve that
 * stops at 0.8 and a spring's end at 1.
 */
import { expect, test } from "vitest";
import {
  bezierPeakSpeedTime,
  EASE_IN_OUT,
  EASE_IN_OUT_STRONG,
  EASE_LINEAR,
  EASE_SNAP,
  evaluateEasing,
} from "./easing";

test.each([
  [0.25, EASE_IN_OUT_STRONG, 0.075058],
  [0.3, EASE_LINEAR, 0.3],
  [1, { ...EASE_LINEAR, ey: 0.8 }, 0.8],
  [1, { ...EASE_LINEAR, spring: { bounce: 0.5, duration: 500 } }, 1],
])("at %d a curve has come to its progress", (t, easing, progress) => {
  expect(evaluateEasing(t, easing)).toBeCloseTo(progress, 6);
});

// A straight line has no peak and answers 0.5; the last curve is steepest at its start and is held
// at 0.05.
test.each([
  [EASE_LINEAR, 0.5],
  [EASE_IN_OUT_STRONG, 0.4989],
  [EASE_IN_OUT, 0.5],
  [EASE_SNAP, 0.191],
  [{ ...EASE_LINEAR, h1x: 0, h1y: 0.5, h2x: 0.5, h2y: 1 }, 0.05],
])("a curve moves fastest where it is steepest", (easing, peak) => {
  expect(bezierPeakSpeedTime(easing)).toBeCloseTo(peak, 3);
});
