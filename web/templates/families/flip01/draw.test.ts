/*
 * Checks where `cardsOfRow` puts cards, which way they fold and when `flip01SlotTime` restarts a
 * film. `cardsAt` lays the given params over one shared setting and six equal square slots in a
 * 1000 by 1000 frame, so each case names just what it changes.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { EASE_LINEAR } from "../../draw/easing";
import { placementOf } from "../../draw/turned";
import { cardsOfRow, flip01SlotTime } from "./draw";

/**
 * With linear easing and one second a step, the time equals the steps moved. Cards lie 300 + 24 =
 * 324 apart.
 */
const SETTING = { count: 6, visible: 3, planeSize: 300, gap: 24, speed: 1, bezier: EASE_LINEAR };
const cardsAt = (params: TemplateParams, time: number) => {
  const slots = Array(6).fill({ width: 400, height: 400 });
  return cardsOfRow({ params: { ...SETTING, ...params }, slots, time, width: 1000, height: 1000 });
};

// At second 0.5 cards 0 and 3 stand exactly on edge and are left out, so two remain.
test.each<[TemplateParams, number, [slot: number, x: number, y: number][]]>([
  [
    {},
    0,
    [
      [2, 500, 824],
      [1, 500, 500],
      [0, 500, 176],
    ],
  ],
  [
    { direction: "down" },
    1,
    [
      [3, 500, 176],
      [2, 500, 500],
      [1, 500, 824],
    ],
  ],
  [
    { direction: "right", visible: 2 },
    0,
    [
      [1, 338, 500],
      [0, 662, 500],
    ],
  ],
  [
    { count: 4, visible: 6 },
    0,
    [
      [2, 500, 824],
      [1, 500, 500],
      [0, 500, 176],
    ],
  ],
  [
    {},
    0.5,
    [
      [2, 500, 662],
      [1, 500, 338],
    ],
  ],
])("with %o the row lies at second %d where it should", (params, time, expected) => {
  const cards = cardsAt(params, time).map(({ card }) => [card.slot, card.cx, card.cy].map(Math.round));
  expect(cards).toEqual(expected);
});

test.each(["up", "down", "left", "right"])("moving %s, cards fold away from the viewer", (direction) => {
  const isSideways = direction === "left" || direction === "right";
  const [length, breadth] = isSideways ? (["width", "height"] as const) : (["height", "width"] as const);
  // The first card leaves while the row makes room, then another one comes in: both by 45 degrees here.
  const [leaving, coming] = [cardsAt({ direction }, 0.25).at(-1), cardsAt({ direction }, 0.75)[0]];
  for (const { turned } of [leaving!, coming]) {
    const placement = placementOf(turned!)!;
    // The cosine alone gives 300 * 0.707 = 212 at 45 degrees; less than that means that
    // perspective shrank the far edge too.
    expect(placement[length]).toBeLessThan(300 * Math.SQRT1_2);
    // It is as broad as ever where it hangs on the row.
    expect(placement[breadth]).toBeCloseTo(300, 6);
  }
});

test("the film of a card begins anew as the card unfolds", () => {
  const params = { ...SETTING, videoLoop: true };
  // Slot 3 starts at (3 - 3) mod 6 = 0, thus again at 6, and has run for 0.5 seconds by 6.5.
  expect([0, 3, 5].map((slot) => flip01SlotTime(params, slot, 6.5, 6))).toEqual([3.5, 0.5, 4.5]);
  expect(flip01SlotTime(SETTING, 3, 6.5, 6)).toBe(6.5);
});
