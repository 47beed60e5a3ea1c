/*
 * Checks the Dynamic motion and card placing with plain numbers and no renderer. Five equal
 * pictures in a square frame of 1000 keep the expected positions easy to work out.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { EASE_LINEAR } from "../../draw/easing";
import { dynamicAngleAt } from "./motion";
import { drawDynamic01 } from "./place";

const slots = Array.from({ length: 5 }, () => ({ width: 400, height: 500 }));
const place = (params: TemplateParams, time = 0) =>
  drawDynamic01({ params, slots, time, width: 1000, height: 1000 });

// Frame 12 lies halfway between the keys 45 and 175.414, hence 110.207. The angle reaches 765 at
// frame 95.677 and holds, so 95.9 and 96 agree; 765 less the starting 45 is 720, two turns.
test("cards run around the curve twice, ahead of their start", () => {
  expect([12, 95.9, 96].map((frame) => dynamicAngleAt(frame / 96, EASE_LINEAR) * 360)).toEqual([
    expect.closeTo(110.207, 6),
    765,
    765,
  ]);
});

// Cards whose scale is 0 are dropped rather than returned with no size, hence the empty last case.
test.each<[string, TemplateParams, number]>([
  ["as many as set", { count: 20 }, 20],
  ["never more than 40", { count: 1e9 }, 40],
  ["none without a size", { minScale: 0, maxScale: 0 }, 0],
])("there are %s", (_name, params, count) => {
  expect(place(params)).toHaveLength(count);
});

test("the card nearest to the focus is the largest and lies on top", () => {
  const cards = place({ focalMode: "center", cardRotation: "upright" }, 1.3);
  // Rounded, so that tiny differences between nearly equal distances don't decide the test.
  const distances = cards.map(({ cx, cy }) => Math.round(Math.hypot(cx - 500, cy - 500)));
  expect(distances.at(-1)).toBe(Math.min(...distances));
  expect(cards.at(-1)!.width).toBeGreaterThan(cards[0].width);
  expect(cards.map(({ rotation }) => rotation)).toEqual(cards.map(() => 0));
});

test("cards can run the other way round, and the whole curve moves with its offset", () => {
  const at = (params: TemplateParams) => place({ ...params, count: 12, stagger: 50 }, 1);
  expect(at({})).not.toEqual(at({ direction: "reverse" }));
  const [plain, moved] = [at({}), at({ offsetX: 10 })];
  // Ten percent of a frame 1000 wide is 100 pixels.
  expect(moved[0].cx - plain[0].cx).toBeCloseTo(100, 6);
});
