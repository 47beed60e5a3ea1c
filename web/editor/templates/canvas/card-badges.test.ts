/*
 * Checks where collectSlotBadges puts the numbers of cards that overlap, stick out or are too
 * small.
 */
import type { Quad } from "@document/world/geometry";
import { expect, test } from "vitest";
import { collectSlotBadges } from "./card-badges";

const box = (x: number, y: number, width: number, height: number): Quad => [
  { x, y },
  { x: x + width, y },
  { x: x + width, y: y + height },
  { x, y: y + height },
];
const card = (slot: number, corners: Quad) => ({
  ...{ slot, image: slot, cx: 0, cy: 0, width: 1, height: 1 },
  corners,
});

test("cards are numbered in their corners, where nothing covers the number", () => {
  // Numbers stand 13 from a side and 14 from the top. The first moves right, 200 - 13 = 187; the
  // third counts from the template's top at 0, not its own at -50.
  const badges = collectSlotBadges(
    [
      card(0, box(0, 0, 200, 200)),
      card(1, box(0, 0, 100, 100)),
      card(2, box(300, -50, 100, 100)),
      card(3, box(300, 300, 10, 10)),
    ],
    box(0, 0, 1000, 500),
    1,
    new Set([2]),
  );
  // The first begins under the second, and the third above the template; the fourth is too small.
  expect(badges.map(({ number, x, y, isPicked }) => [number, Math.round(x), y, isPicked])).toEqual([
    [1, 187, 14, false],
    [2, 13, 14, false],
    [3, 313, 14, true],
  ]);
});
