/*
 * Checks the geometry of the spinning card and the time of its films without painting anything.
 * Linear easing keeps the expected angles and seconds easy to work out by hand.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { EASE_LINEAR } from "../../draw/easing";
import { placementOf } from "../../draw/turned";
import { spin01SlotTime, spinningCard } from "./draw";

const cardAt = (params: TemplateParams, time: number) =>
  spinningCard({
    params: { bezier: EASE_LINEAR, imageScale: 50, ...params },
    slots: Array(3).fill({ width: 400, height: 400 }),
    time,
    width: 1000,
    height: 1000,
  });

// Four half turns in 8 seconds take 2 each. At second 1 the card is seen from its edge, hence
// null; at 6 side 3 is up, which with three slots is slot 0 again.
test.each<[TemplateParams, number, number | null, "y" | "x" | "flat"]>([
  [{}, 0, 0, "flat"],
  [{}, 0.5, 0, "y"],
  [{}, 1, null, "flat"],
  [{}, 1.5, 1, "y"],
  [{}, 6, 0, "flat"],
  [{ axis: "x" }, 0.5, 0, "x"],
  [{ alternateAxis: true }, 2.5, 1, "x"],
  [{ delay: 1 }, 1.5, 1, "flat"],
])("with %o the card shows at second %d slot %s, turned about %s", (params, time, slot, axis) => {
  const card = cardAt(params, time);
  expect(card?.slot ?? null).toBe(slot);
  if (!card) return;
  const { width, height, quad } = placementOf(card)!;
  if (axis === "flat") expect([width, height]).toEqual([500, 500].map((side) => expect.closeTo(side, 6)));
  else expect(width < height).toBe(axis === "y");
  // The corners follow each other around the card, from the top left one.
  const [x0, y0, x1, , , y2] = quad!;
  expect(x0 < x1 && y0 < y2).toBe(true);
});

// Covering the frame takes a scale of 3.375, nine tenths of fitting into it 1.944. At 50 % the
// mark gives 3.375 * 0.5 * 500 = 843.75, its absence 1.944 * 0.5 / 0.8 * 500 = 607.5.
test.each([
  [true, 50, 843.75],
  [false, 50, 607.5],
  // It stays whole, and grows all the same.
  [true, 65, 972],
  [true, 80, 1059.48],
  [false, 80, 972],
  [true, 100, 1687.5],
])("with the mark of newer ones %s, a picture of another shape at %d %% is %d wide", (mark, scale, width) => {
  const frame = { slots: [{ width: 500, height: 400 }], time: 0, width: 1080, height: 1350 };
  const card = spinningCard({ ...frame, params: { imageScale: scale, isShareOfFrame: mark } });
  expect(card?.width).toBeCloseTo(width, 6);
});

test("a film begins anew when its side turns to the viewer", () => {
  const params = { bezier: EASE_LINEAR, videoLoop: true };
  // Sides 0 to 3 turn up at -1, 1, 3 and 5. Slot 0 has sides 0 and 3, and at second 4 only the
  // start at -1 has passed, so 5 seconds.
  const seconds = [0, 1, 2].map((slot) => spin01SlotTime(params, slot, 4, 3));
  expect(seconds).toEqual([5, 3, 1].map((expected) => expect.closeTo(expected, 6)));
});
