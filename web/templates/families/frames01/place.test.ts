/*
 * Checks the wall of `drawFrames01` through its results: when it rests, which picture then stands
 * in the middle, whether cycles join and how pictures spread. `place` supplies linear easing, a
 * gap, a hold and half-size cards in a square frame, and each test overrides what it varies. Times
 * assume the default cycle of 8.2 seconds.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { EASE_LINEAR } from "../../draw/easing";
import { frames01 } from "./family";
import { drawFrames01, framesRowKeys } from "./place";

// Four moves share 246 - 3 * 6 = 228 frames, 57 each, and no rest follows the last.
test("the wall scrolls by whole rows and rests between the moves", () => {
  expect(framesRowKeys(0, 6).map(({ frame, row }) => [frame, row])).toEqual([
    [0, 0],
    [57, 1],
    [63, 1],
    [120, 2],
    [126, 2],
    [183, 3],
    [189, 3],
    [246, 4],
  ]);
});

/**
 * Cards are 762 * 0.5 = 381 wide, hence 401 from column to column with the gap.
 */
const place = (count: number, params: TemplateParams, time: number) =>
  drawFrames01({
    params: { bezier: EASE_LINEAR, gap: 20, planeSize: 50, hold: 5, ...params },
    slots: Array(count).fill({ width: 400, height: 300 }),
    time,
    width: 1080,
    height: 1080,
  });

test.each([
  { direction: 1, rowsSkipped: 0 },
  { direction: -1, rowsSkipped: 1 },
  { direction: 1, rowsSkipped: 2 },
])("with %o another picture stands in the middle at every rest", (params) => {
  const moves = params.rowsSkipped === 1 ? 3 : 4;
  const length = (246 - 5 * (moves - 1)) / moves;
  for (const count of [5, 9, 10]) {
    const shown = Array.from({ length: moves }, (_, rest) => {
      // One frame before a rest ends the wall still stands; rest 0 takes the very start, as no
      // rest precedes the first move.
      const frame = Math.max(0, rest * (length + 5) - 1);
      const middle = place(count, params, (frame / 246) * 8.2).filter(
        ({ cx, cy }) => Math.abs(cx - 540) < 0.01 && Math.abs(cy - 540) < 0.01,
      );
      expect(middle, `rest ${rest}`).toHaveLength(1);
      return middle[0].slot;
    });
    // The last rest is compared with the first, since the cycle wraps round.
    const repeats = shown.filter((slot, rest) => slot === shown[(rest + 1) % moves]);
    expect(repeats, `${count} pictures`).toEqual([]);
  }
});

test.each([
  { sweep: 0.25, direction: 1 },
  { sweep: 0.75, direction: -1 },
  { sweep: 1, direction: -1 },
])("with %o a cycle begins with the pictures that the last one ended with", (params) => {
  const shown = (time: number) =>
    place(17, { planeSize: 60, ...params }, time).map(({ slot, cx, cy }) => [
      slot,
      Math.round(cx),
      Math.round(cy),
    ]);
  // `framesLoopMultiplier` gives 4, 4 and 1 for these sweeps; each join up to the end of the loop
  // is compared just before and just after.
  for (let cycle = 1; cycle <= frames01.loopSec(params) / 8.2; cycle++) {
    expect(shown(cycle * 8.2 + 1e-6)).toEqual(shown(cycle * 8.2 - 1e-6));
  }
});

test("neighbours differ however many pictures there are", () => {
  for (const count of [2, 4, 17, 34]) {
    const cards = place(count, {}, 1);
    for (const { slot, cx, cy } of cards) {
      // A card at the right end has no neighbour, and the undefined slot then passes.
      const next = cards.find((card) => card.cy === cy && Math.round(card.cx - cx) === 401);
      expect(next?.slot, `${count}`).not.toBe(slot);
    }
  }
});

test("each picture appears, as far as the wall has places", () => {
  // The wall has four kinds of column in each row: 4 * 4 = 16 places with no row skipped, 24 with
  // one and 48 with two.
  for (const [rowsSkipped, count] of [
    [0, 12],
    [1, 5],
    [1, 12],
    [2, 24],
  ]) {
    const times = Array.from({ length: 60 }, (_, at) => (at * frames01.loopSec({ rowsSkipped })) / 60);
    const seen = new Set(
      times.flatMap((time) => place(count, { rowsSkipped }, time).map(({ slot }) => slot)),
    );
    expect(seen.size, `${rowsSkipped}`).toBe(count);
  }
});
