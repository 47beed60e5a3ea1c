/*
 * Checks which copies of a repeated box are listed for a view, and which frame each of them shows.
 */
import { expect, test } from "vitest";
import { repeat } from "../kinds/repeat";
import { defaultEffectParams } from "../registry/codec";
import type { EffectParams } from "../registry/definition";
import { listRepeatTiles, shiftTileTime, tileDelayFrames } from "./tiles";

const box = (width: number, height: number) => ({ x0: 0, y0: 0, x1: width, y1: height });
const tiles = (changes: EffectParams, size: [number, number], view: [number, number]) =>
  listRepeatTiles({ ...defaultEffectParams(repeat), ...changes }, box(...size), box(...view));

test("copies cover the view and a step around it, at most 161 a side and 900 in all", () => {
  const column = tiles({ gapY: 10 }, [100, 50], [100, 500]);
  // The step is 50 + 10 = 60, so the view from 0 to 500 is searched from -60 to 560.
  expect(column.map(({ dy }) => dy)).toEqual([-60, 0, 60, 120, 180, 240, 300, 360, 420, 480, 540]);
  expect(tiles({ stepY: 0.3 }, [0.2, 0.2], [100, 100])).toHaveLength(1);
  expect(tiles({ gapY: -50 }, [100, 50], [100, 500])).toHaveLength(1);
  // Columns -2 to 158 are tried, but the first only touches the edge of the searched area and is
  // dropped.
  expect(tiles({ direction: "Across", stepX: 1 }, [1, 1], [10_000, 1])).toHaveLength(160);
  // Both sides shrink to 30, then each loses its outermost one: 29 × 29.
  expect(tiles({ direction: "Both", stepX: 1, stepY: 1 }, [1, 1], [10_000, 10_000])).toHaveLength(841);
});

test("bricks shift every other row by half a step", () => {
  const wall = tiles({ direction: "Both", offset: 50 }, [100, 50], [400, 200]);
  const shifts = new Map(wall.map(({ j, i, dx }) => [Math.abs(j % 2), dx - i * 100]));
  expect(shifts).toEqual(
    new Map([
      [0, 0],
      [1, 50],
    ]),
  );
});

test("later copies show earlier times, around the loop or held at its ends", () => {
  const at = (order: string) => tileDelayFrames({ delay: 0.1, order }, { i: -1, j: 2, dx: 0, dy: 0 }, 30);
  // One place is 0.1 × 30 = 3 frames; "Outward" counts 1 + 2 places.
  expect(["Down", "Up", "Left", "Diagonal", "Outward"].map(at)).toEqual([6, -6, 3, 3, 9]);
  // 10 - 15 = -5 wraps to 55, or is held at 0.
  expect(shiftTileTime(10, 15, 0, 60, true)).toBe(55);
  expect(shiftTileTime(10, 15, 0, 60, false)).toBe(0);
  expect(shiftTileTime(70, 5, 0, 60, false)).toBe(59);
});
