/*
 * Checks the camera's two paths, the size, fade and blur of cards by distance, and the intro.
 * Which path was taken shows only in the coordinates, so the tests compare points between the
 * stops or tenths at them.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { EASE_IN_OUT_STRONG, EASE_LINEAR } from "../../draw/easing";
import { waypoints } from "../../draw/waypoints";
import { cameraAt, proximityBuildEnvelope } from "./camera";
import { PROXIMITY } from "./family";
import { drawProximity01 } from "./place";

const slots = Array.from({ length: 6 }, () => ({ width: 400, height: 500 }));
const place = (params: TemplateParams, time = 0) =>
  drawProximity01({ params, slots, time, width: 1080, height: 1350 });
const at = (progress: number, params: TemplateParams = {}, easing = EASE_IN_OUT_STRONG) => {
  const { x, y } = cameraAt(params, progress, easing);
  return [x, y].map((value) => Math.round(value * 10) / 10);
};

test("the camera starts and ends in the middle of the field", () => {
  for (const progress of [0, 1]) expect(at(progress)).toEqual([540, 675]);
  expect(at(112 / 343)).toEqual([1006, 966.2]);
});

test("a moved stop or another feel leads the camera through the stops in curves", () => {
  const [first, second, ...rest] = PROXIMITY.standard.waypoints;
  // A hundredth of a cell is well beyond the tolerance of 1e-4, so the tour no longer counts as
  // untouched.
  const moved = { waypoints: [first, { ...second, c: second.c + 0.01 }, ...rest] };
  const between = 20 / 343;
  expect(at(between, moved)).not.toEqual(at(between));
  expect(at(between, {}, EASE_LINEAR)).not.toEqual(at(between));
  // The stop in cells gives 493.92, while the camera's own key says 493.8; the tenth shows that
  // the spline was used.
  expect(at(40 / 343, {}, EASE_LINEAR)).toEqual([209.9, 493.9]);

  const square = { waypoints: waypoints([2, 2, 0], [4, 2, 0.25], [4, 4, 0.5], [2, 4, 0.75], [2, 2, 1]) };
  // Cells 2 and 4 lie 360 to either side of the middle: 180 and 900 across, 315 and 1035 down.
  expect([0, 0.25, 0.5, 0.75, 1].map((progress) => at(progress, square, EASE_LINEAR))).toEqual([
    [180, 315],
    [900, 315],
    [900, 1035],
    [180, 1035],
    [180, 315],
  ]);
});

test("cards are largest at the camera, and as small as set beyond its reach", () => {
  const cards = place({ atmosphere: 100, minScale: 10, blur: 50 });
  const reach = 0.28 * 1080;
  for (const { cx, cy, width, opacity, blur } of cards) {
    const away = Math.min(1, Math.hypot(cx - 540, cy - 675) / reach);
    // From 0.6 at the camera down to 0.1 at the edge of its reach, times the card width of 400.
    expect(width).toBeCloseTo(400 * (0.6 - 0.5 * away), 6);
    if (away < 0.5) expect(opacity).toBe(1);
    // Half of the largest blur of 9. The cap by card size does not bite, as even the smallest card
    // allows 16.
    expect(blur).toBeCloseTo(4.5 * away, 6);
  }
  expect(cards.length).toBeGreaterThan(10);
});

test("with an intro, cards grow out of nothing", () => {
  expect([0, 0.5, 1].map(proximityBuildEnvelope)).toEqual([0, 1, 0]);
  expect(place({ buildInOut: "on" })).toEqual([]);
});
