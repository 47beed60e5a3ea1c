import type { TemplateParams } from "@engine/world/templates";
import { expect, test } from "vitest";
import { EASE_LINEAR } from "../../draw/easing";
import { drawScaleup01, scaleup01SlotTime } from "./place";

const place = (params: TemplateParams, time: number) =>
  drawScaleup01({
    params: { count: 4, duration: 2, stagger: 1, bezier: EASE_LINEAR, ...params },
    slots: Array(4).fill({ width: 400, height: 400 }),
    time,
    width: 1000,
    height: 500,
  });

test.each<[string, TemplateParams, object]>([
  ["grows from the middle", {}, { slot: 0, width: 125, height: 125, cx: 500, cy: 250 }],
  ["fills its part of the frame", { imageFit: "fill" }, { width: 250, height: 125 }],
  ["is cut to a ratio", { imageFit: "fill", ratio: "1:1" }, { width: 125, height: 125 }],
  ["grows from an edge", { growFrom: "cycle" }, { cx: 500, cy: 62.5 }],
  ["turns as it grows", { spin: -40 }, { rotation: (-30 * Math.PI) / 180 }],
  ["shrinks", { scaleStyle: "recede" }, { slot: 3, width: 500 * 0.25 }],
])("the topmost card %s", (_name, params, expected) => {
  const card = place(params, 0.5).at(-1)!;
  for (const [key, value] of Object.entries(expected)) {
    expect(card[key as "cx"], key).toBeCloseTo(value, 6);
  }
});

test.each<[string, TemplateParams, number, number]>([
  ["begins anew with its card", {}, 4, 0.5],
  ["goes on unless asked to", { videoLoop: false }, 4, 8.5],
  ["goes on while all cards stay in view", { duration: 9 }, 4, 8.5],
  ["goes on where two cards would show it", { scaleStyle: "recede" }, 2, 8.5],
])("a film %s", (_name, params, slots, expected) => {
  const setting = { count: 8, duration: 2, stagger: 1, videoLoop: true, ...params };
  expect(scaleup01SlotTime(setting, 0, 8.5, slots)).toBe(expected);
});
