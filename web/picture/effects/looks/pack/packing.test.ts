/*
 * Checks the packing on a bright-to-the-right signal in a square of 400: circles keep their
 * distance, one seed gives one result, and circles survive while the signal moves.
 */
import { seededRandom } from "@ground/basics";
import { expect, test } from "vitest";
import { boxContainer } from "./container";
import { type PackedCircle, type Packing, type PackLevel, packNested, updatePackedCircles } from "./packing";

const SIZE = 400;
const GAP = 1.5;
const settings = {
  cut: 0.04,
  sizeBy: "Signal",
  depth: 1,
  nestRatio: 0.42,
  attempts: 3000,
  maxCount: 1000,
  pEase: 0.16,
  pDrift: 0.35,
  pSpawn: 220,
};
const level: PackLevel = {
  frame: { x: 0, y: 0, scale: 1 },
  container: boxContainer(0, 0, SIZE, SIZE),
  least: 2,
  most: 36,
  gap: GAP,
  maxCount: settings.maxCount,
  attempts: settings.attempts,
  spawns: settings.pSpawn,
};
/** Brighter to the right, and moving. */
const field = (shift: number) => ({ value: (x: number) => ((x + shift) % SIZE) / SIZE });
/**
 * Each call brings a new generator and counter. Sharing them would make the second packing differ
 * from the first.
 */
const start = (): Packing => ({
  settings,
  field: field(0),
  random: seededRandom(7),
  nextId: 1,
  area: SIZE * SIZE,
});

function expectRoom(circles: readonly PackedCircle[]): void {
  // Without a minimum count, an empty packing would pass the distance check.
  expect(circles.length).toBeGreaterThan(100);
  let least = Number.POSITIVE_INFINITY;
  for (const [index, a] of circles.entries()) {
    least = Math.min(least, level.container.containerClearance(a.x, a.y) - a.radius);
    // Compares each pair once.
    for (const b of circles.slice(index + 1)) {
      least = Math.min(least, Math.hypot(a.x - b.x, a.y - b.y) - a.radius - b.radius - GAP);
    }
  }
  // Leaves room for rounding, as circles may touch the limit exactly.
  expect(least).toBeGreaterThan(-1e-6);
}

test("packed circles keep their distance, and the same seed packs the same ones", () => {
  const circles = packNested(start(), level);
  expectRoom(circles);
  expect(circles.some(({ kids }) => kids.length > 0)).toBe(true);
  expect(packNested(start(), level)).toEqual(circles);
});

test("a packing lives on with the film", () => {
  const packing = start();
  let circles = packNested(packing, level);
  const first = new Set(circles.map(({ id }) => id));
  for (let frame = 1; frame <= 20; frame++) {
    packing.field = field(frame);
    circles = updatePackedCircles(packing, circles, level);
  }
  // Twenty rounds of growing and pushing must not leave an overlap.
  expectRoom(circles);
  // Ids are never reused, so a known id means the same circle is still there.
  expect(circles.filter(({ id }) => first.has(id)).length).toBeGreaterThan(circles.length / 4);
});
