/*
 * Checks which picture Flicker shows at a time, and its size and position. Six steps in six
 * seconds over three slots make one second per step, with the third slot empty.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { EASE_LINEAR } from "../../draw/easing";
import { drawFlicker01 } from "./place";

const slots = [{ width: 1000, height: 1000 }, { width: 500, height: 1000 }, null];
/**
 * The linear curve comes before the case's params, so a case can replace it.
 */
const place = (params: TemplateParams, time: number) =>
  drawFlicker01({ params: { bezier: EASE_LINEAR, ...params }, slots, time, width: 800, height: 400 });

// The frame is twice as wide as high. Growing by 20 percent starts at 1 - 0.1, hence 720 of 800;
// drifting left by 50 percent starts a quarter of the width to the right, hence 600.
test.each<[string, TemplateParams, number, object | null]>([
  ["the first picture covers the frame", {}, 0.5, { slot: 0, cx: 400, cy: 200, width: 800, height: 800 }],
  ["each has its second", {}, 1.5, { slot: 1, width: 800, height: 1600 }],
  ["an empty slot stays empty", {}, 2.5, null],
  ["the cycle begins again", {}, 6.5, { slot: 0 }],
  ["pictures fit inside", { imageFit: "fit", planeSize: 50 }, 1.5, { slot: 1, width: 100, height: 200 }],
  ["a picture grows from cut to cut", { effect: "scale", scaleAmount: 20 }, 0, { width: 720 }],
  ["and rests in the middle", { effect: "scale", scaleAmount: 20, delay: 0.4 }, 0.6, { width: 800 }],
  ["it drifts on", { effect: "drift", driftDir: "left", driftAmount: 50 }, 0, { cx: 600, cy: 200 }],
  ["a longer rest leaves a twentieth to move in", { effect: "drift", delay: 9 }, 0.03, { cy: 200 }],
  ["cuts come as the curve rises", { pacing: "eased", bezier: { ...EASE_LINEAR, h1y: 0 } }, 1.1, { slot: 0 }],
])("%s", (_name, params, time, expected) => {
  const [card] = place(params, time);
  if (!expected) return expect(card).toBeUndefined();
  // Compares just the listed keys, so a case names no more than it is about.
  for (const [key, value] of Object.entries(expected)) expect(card[key as "cx"], key).toBeCloseTo(value, 6);
});
