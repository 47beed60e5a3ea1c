/*
 * Checks where the scale family puts its cards and which time its films show. place fills in a
 * small linear setting, four square pictures and a frame of 1000 by 500, so sizes can be worked
 * out by hand; two tests then step through whole loops to catch jumps and gaps.
 */
import type { TemplateParams } from "@document/world/templates";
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

// At 0.5 of 2 seconds a card has a quarter of its size: a box of 250 by 125, in which a square
// picture is 125 wide. Spin has three quarters left, so -40 becomes -30.
test.each<[string, TemplateParams, object]>([
  ["grows from the middle", {}, { slot: 0, width: 125, height: 125, cx: 500, cy: 250 }],
  ["fills its part of the frame", { imageFit: "fill" }, { width: 250, height: 125 }],
  ["is cut to a ratio", { imageFit: "fill", ratio: "1:1" }, { width: 125, height: 125 }],
  ["grows from an edge", { growFrom: "cycle" }, { cx: 500, cy: 62.5 }],
  ["turns as it grows", { spin: -40 }, { rotation: (-30 * Math.PI) / 180 }],
  ["shrinks", { scaleStyle: "recede" }, { slot: 3, width: 500 * 0.25 }],
])("the topmost card %s", (_name, params, expected) => {
  // Cards come in painting order, so the last one lies on top.
  const card = place(params, 0.5).at(-1)!;
  for (const [key, value] of Object.entries(expected)) {
    expect(card[key as "cx"], key).toBeCloseTo(value, 6);
  }
});

// With 8 cards on 4 slots, slot 0 starts at 0 and 4; 8.5 is 0.5 into the second loop of 8 seconds.
test.each<[string, TemplateParams, number, number]>([
  ["begins anew with its card", {}, 4, 0.5],
  ["goes on unless asked to", { videoLoop: false }, 4, 8.5],
  ["goes on while all cards stay in view", { duration: 9 }, 4, 8.5],
  ["goes on where two cards would show it", { scaleStyle: "recede" }, 2, 8.5],
])("a film %s", (_name, params, slots, expected) => {
  const setting = { count: 8, duration: 2, stagger: 1, videoLoop: true, ...params };
  expect(scaleup01SlotTime(setting, 0, 8.5, slots)).toBe(expected);
});

const LARGE = { count: 8, imageFit: "fill", planeSize: 100 };

test("a card that shrinks away reveals the next one, however late that begins", () => {
  // Covers one loop of 8 cards, 3 seconds apart. Each shrinks within 2 seconds, so for the third
  // only the next card fills the frame.
  for (let time = 0; time < 24; time += 0.05) {
    const [behind] = place({ ...LARGE, scaleStyle: "recede", stagger: 3 }, time);
    expect([behind?.width, behind?.opacity], `${time}`).toEqual([1000, undefined]);
  }
});

test.each([10, -20])("cards go on growing evenly when each is %s %% larger than the next", (sizeStep) => {
  const widths = new Map<unknown, number>();
  for (let time = 8; time < 16; time += 0.01) {
    // A slot seen for the first time is compared with itself.
    for (const { slot, width } of place({ ...LARGE, count: 4, sizeStep }, time)) {
      // One that begins anew is small.
      if (width > 100) expect(Math.abs(width - (widths.get(slot) ?? width)), `${time}`).toBeLessThan(30);
      widths.set(slot, width);
    }
  }
});
