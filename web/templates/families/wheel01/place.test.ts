/*
 * Checks where the wheel's cards stand at chosen times. The helper place fixes a linear easing, a
 * radius of 400 and a round of 10 seconds in a square of 1000, so that a step takes one second and
 * positions can be worked out by hand. The last test calls the placing function directly, since it
 * needs layers of other sizes.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { EASE_LINEAR } from "../../draw/easing";
import { drawWheel01 } from "./place";

const slots = Array(10).fill({ width: 400, height: 400 });
const place = (params: TemplateParams, time: number) =>
  drawWheel01({
    params: { bezier: EASE_LINEAR, ringRadius: 400, duration: 10, ...params },
    slots,
    time,
    width: 1000,
    height: 1000,
  });

test("the picture that comes to the anchor stands behind the ring, under a shade", () => {
  const [first, shade, ...ring] = place({}, 0);
  expect(first).toMatchObject({ slot: 0, cx: 500, cy: 500 });
  expect(shade).toMatchObject({ slot: null, width: 1000, shade: 0.1 });
  // Ten pictures, each twice, and none so far out that it is left out.
  expect(ring).toHaveLength(20);
  // Halfway through a step the ring moves fastest, and the next one takes over.
  expect([0.45, 0.55, 1].map((time) => place({}, time)[0].slot)).toEqual([0, 1, 1]);
  expect(place({}, 0.5)[0].width).toBeCloseTo(1000 * 1.15 * 1.07, 6);
});

// A step turns the ring by 180 / 10 = 18 degrees, which is the Math.PI / 10 below. Without repeats
// it is 36 degrees, so 2.5 steps make the quarter turn from the top to the right.
test.each<[string, TemplateParams, number, object]>([
  ["at the top", {}, 0, { cx: 500, cy: 100 }],
  ["one step on", {}, 1, { cx: 500 + 400 * Math.sin(Math.PI / 10), rotation: Math.PI / 10 }],
  ["the other way", { direction: "reverse" }, 1, { cx: 500 - 400 * Math.sin(Math.PI / 10) }],
  ["by a whole place of a ring without repeats", { repeatImages: "off" }, 2.5, { cx: 900, cy: 500 }],
  ["at rest before the step ends", { delay: 0.5 }, 0.6, { rotation: Math.PI / 10 }],
  ["a quarter past the left of a flat ring", { anchor: "left", ringSquash: 50 }, 5, { cx: 500, cy: 300 }],
  ["larger at the anchor", { focusScale: 200, focusDim: 50 }, 0, { width: 368, shade: 0 }],
])("the first picture of the ring is %s", (_name, params, time, expected) => {
  // Without the large picture and the shade, the ring's cards are the only ones.
  const ring = place({ ...params, bigImage: "off", dimAmount: 0 }, time);
  // Where one is in focus it comes last.
  const card = "focusScale" in params ? ring.at(-1)! : ring[0];
  expect(card.slot).toBe(0);
  for (const [key, value] of Object.entries(expected)) {
    expect(card[key as "cx"], key).toBeCloseTo(value, 6);
  }
});

test("a ring around a layer too small to show any of it shrinks into it, and no other one", () => {
  const ring = { bigImage: "off", dimAmount: 0, offsetY: 48, ringRadius: 784, thumbSize: 158 };
  const widthIn = (width: number, height: number) => {
    const cards = drawWheel01({ params: ring, slots, time: 0, width, height });
    const seen = cards.filter(({ cx, cy }) => cx > 0 && cx < width && cy > 0 && cy < height);
    return seen[0]?.width;
  };
  // At 320 by 400 the ring passes outside the layer and shrinks by 320 / 1080. At 800 by 1000 its
  // top is at 980 - 784 = 196, in view, so it keeps its size.
  expect(widthIn(320, 400)).toBeCloseTo((158 * 320) / 1080, 6);
  for (const size of [800, 1080, 3000]) expect(widthIn(size, size * 1.25)).toBe(158);
});
