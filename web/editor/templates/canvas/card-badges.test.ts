import type { Quad } from "@engine/world/geometry";
import { expect, test } from "vitest";
import { collectSlotBadges } from "./card-badges";

const box = (x: number, y: number, width: number, height: number): Quad => [
  { x, y },
  { x: x + width, y },
  { x: x + width, y: y + height },
  { x, y: y + height },
];
const card = (slot: number, corners: Quad, quad?: number[]) => ({
  ...{ slot, image: slot, cx: 0, cy: 0, width: 1, height: 1 },
  corners,
  quad,
});
const mirrored = ([a, b, c, d]: Quad): Quad => [b, a, d, c];

test("cards are numbered where their numbers can be read", () => {
  const badges = collectSlotBadges(
    [
      card(0, box(0, 0, 200, 200)),
      card(1, box(50, 50, 200, 200)),
      card(2, mirrored(box(300, 0, 100, 100)), []),
      card(3, box(300, 300, 10, 10)),
      card(4, box(400, 300, 100, 50), []),
    ],
    box(0, 0, 1000, 500),
    1,
  );
  // The first is covered, the third seen from behind, the fourth too small.
  expect(badges.map(({ number, height }) => [number, height])).toEqual([
    [2, 60],
    [5, 60],
  ]);
  // Half as high as the card that faces us most: its number lies flat on it.
  expect(badges[1].matrix).toEqual([1, 0, 0, 0.5, 450, 325]);
});
