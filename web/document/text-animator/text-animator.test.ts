/*
 * Pins the arithmetic that spreads one progress over many units, the order in which they start,
 * and the poses they pass through. Expected values are worked out by hand, so a changed formula
 * shows up here.
 */
import { TextMotion, TextUnitOrder } from "@document/world/core";
import { describe, expect, test } from "vitest";
import {
  computeChannelPose,
  computeMotionPose,
  computeStaggerWindow,
  computeUnitOrder,
  evaluateUnitState,
  makeChannelRecord,
  unitProgress,
} from "./index";

test("staggered units share the span", () => {
  // The delay is 0.08 * 30 = 2.4 frames; four of them leave 50.4 of 60 frames per unit, hence 0.84
  // and 0.04.
  const window = computeStaggerWindow({ delay: 0.08, overlap: 0 }, 5, 60, 30);
  expect(window.w).toBeCloseTo(0.84);
  expect(window.step).toBeCloseTo(0.04);
  expect(computeStaggerWindow({ delay: 0, overlap: 0.5 }, 4, 60, 30)).toEqual({ w: 0.625, step: 0.125 });
  expect(computeStaggerWindow({ delay: 1, overlap: 0 }, 1, 60, 30)).toEqual({ w: 1, step: 0 });
  // The last unit starts at 4 * 0.04 = 0.16 and takes 0.84, so it ends exactly with the whole.
  expect(unitProgress(1, 4, window)).toBeCloseTo(1);
});

describe("orders", () => {
  // Results are ranks indexed by unit, not the starting sequence: CENTER_OUT starts 2, 1, 3, 0, 4,
  // with ties going to the lower unit.
  test.each([
    [5, TextUnitOrder.CENTER_OUT, [3, 1, 0, 2, 4]],
    [4, TextUnitOrder.EDGES_IN, [0, 2, 3, 1]],
    [3, TextUnitOrder.REVERSED, [2, 1, 0]],
    [0, TextUnitOrder.RANDOM, []],
  ])("of %d units, order %d", (count, order, ranks) => {
    expect(computeUnitOrder(count, order)).toEqual(ranks);
  });

  test("a random order holds every place once and never changes", () => {
    const ranks = computeUnitOrder(12, TextUnitOrder.RANDOM);
    expect(ranks.toSorted((a, b) => a - b)).toEqual(computeUnitOrder(12, TextUnitOrder.READING));
    expect(ranks).toEqual(computeUnitOrder(12, TextUnitOrder.RANDOM));
    expect(ranks).not.toEqual(computeUnitOrder(12, TextUnitOrder.READING));
  });
});

test("poses", () => {
  const scale = { motion: TextMotion.SCALE, amount: 0.5, channels: null };
  expect(evaluateUnitState(scale, 0)).toMatchObject({ scale: 0.5, alpha: 0 });
  expect(evaluateUnitState(scale, 1)).toMatchObject({ scale: 1, alpha: 1 });
  expect(computeMotionPose(TextMotion.SHINE, 0, 0.5).alpha).toBe(1);
  expect(computeMotionPose(TextMotion.SHINE, 0, 0).alpha).toBeCloseTo(0.5526, 3);
  // An easing may overshoot: position follows it past the target, while blur stops at 0.
  const past = computeChannelPose(makeChannelRecord({ y: 100, blur: 10 }), 1.1);
  expect(past.dy).toBeCloseTo(-10);
  expect(past.blur).toBe(0);
  const cut = makeChannelRecord({ opacity: 0, cut: 1 });
  expect([0, 0.01].map((progress) => computeChannelPose(cut, progress).alpha)).toEqual([0, 1]);
});
