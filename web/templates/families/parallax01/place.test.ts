/*
 * Checks that size, fading and speed of the parallax cards follow from one nearness, and that
 * sizes, seed and density behave at their edges. Nine equal pictures and a fixed moment make the
 * results comparable.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { contents } from "./contents";
import { drawParallax01 } from "./place";

const slots = Array.from({ length: 9 }, () => ({ width: 400, height: 500 }));
const place = (params: TemplateParams, time = 4) =>
  drawParallax01({ params, slots, time, width: 1080, height: 1350 });

test("near cards are larger, faded less and move further", () => {
  const cards = place({ fade: 100, density: 20 });
  const widths = cards.map(({ width }) => width);
  expect(widths).toEqual(widths.toSorted((a, b) => a - b));
  // The default sizes run from 238 to 442, a span of 204. A card 340 wide is therefore at nearness
  // 0.5 and has to be faded by 0.5.
  for (const { width, fade } of cards) expect(fade?.amount).toBeCloseTo(1 - (width - 238) / 204, 6);

  // A width serves as the identity of a card: it comes from the random number of its cell and does
  // not change as the camera moves.
  const later = new Map(place({ density: 20 }, 4.1).map((card) => [card.width, card]));
  const moves = cards.flatMap(({ width, cx, cy }) => {
    const same = later.get(width);
    return same ? [Math.hypot(same.cx - cx, same.cy - cy)] : [];
  });
  // Without enough cards found in both frames the order below would prove little.
  expect(moves.length).toBeGreaterThan(8);
  expect(moves).toEqual(moves.toSorted((a, b) => a - b));
});

test("the two sizes may be given either way", () => {
  expect(place({ minSize: 500, maxSize: 200 })).toEqual(place({ minSize: 200, maxSize: 500 }));
});

test("another seed scatters other cards", () => {
  expect(place({ seed: 2 })).not.toEqual(place({ seed: 3 }));
});

test.each([
  [2, 6],
  [8, 16],
  [25, 40],
  [undefined, 16],
])("with a density of %s there are %d cards without pictures", (density, count) => {
  expect(contents.placeholders?.({ density })).toBe(count);
});
