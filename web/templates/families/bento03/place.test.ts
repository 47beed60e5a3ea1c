/*
 * Checks where the tiles of the wave bento and the columns of grid07 are placed, by calling their
 * drawing functions directly with made-up slots and times.
 */
import { expect, test } from "vitest";
import { drawGrid07 } from "../grid07/place";
import { drawBento03 } from "./place";

const frame = { width: 1080, height: 1350, time: 0, params: {} };
const slotsOf = (count: number) => Array.from({ length: count }, () => ({ width: 300, height: 400 }));

// At time 0 only the four tiles that start at frame 0 are seen. In the wide frame heights shrink
// by 1080 / 1350 = 0.8, so 345 becomes 276 and 630 becomes 504.
test("a bento of waves opens with four tiles, and is as wide as its frame", () => {
  const tiles = drawBento03({ ...frame, slots: slotsOf(6) });
  expect(tiles.map(({ slot }) => slot)).toEqual([0, 1, 2, 3]);
  expect(tiles[3]).toMatchObject({ cx: 540, cy: 345, width: 1020, height: 630 });
  const [, , , wide] = drawBento03({ ...frame, width: 1920, height: 1080, slots: slotsOf(6) });
  expect(wide).toMatchObject({ cx: 960, cy: 276, height: 504 });
});

test("columns show the pictures in turn from below, never have a hole, and stand still without speed", () => {
  const columnAt = (time: number, params = {}) =>
    drawGrid07({ ...frame, params: { cols: 1, gapY: 65, ...params }, time, slots: slotsOf(3) });
  // Sorted from the bottom up, since a larger cy lies lower.
  const upward = (time: number) => columnAt(time).sort((a, b) => b.cy - a.cy);
  for (let time = 0; time < 12.27; time += 0.3) {
    const screens = upward(time);
    const slots = screens.map(({ slot }) => slot!);
    // Each screen shows the picture after the one below it, and the third is followed by the
    // first.
    expect(slots.slice(1)).toEqual(slots.slice(0, -1).map((slot) => (slot + 1) % 3));
    expect(screens[0].cy + 420).toBeGreaterThan(1350);
    expect(screens.at(-1)!.cy - 420).toBeLessThan(0);
  }
  expect(columnAt(5, { speed: 0 })).toEqual(columnAt(0, { speed: 0 }));
});

const DURATION = 12;

test.each([50, 110, 150, -70, 300])("columns end their loop as it began, at a speed of %d %%", (speed) => {
  const placed = (time: number) =>
    drawGrid07({ ...frame, params: { gapY: 65, speed, duration: DURATION }, time, slots: slotsOf(12) })
      .map(({ slot, cx, cy }) => [slot, Math.round(cx), Math.round(cy)].join())
      .sort();
  // Compares a moment just before the end with the start. Rounding swallows the tiny remaining
  // movement, and sorting makes the order of the cards irrelevant.
  expect(placed(DURATION - 1e-6)).toEqual(placed(0));
});
