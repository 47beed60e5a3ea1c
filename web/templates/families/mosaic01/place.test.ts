/*
 * Checks the mosaic at chosen moments of a loop of 8 seconds, with three pictures of equal size.
 */
import { expect, test } from "vitest";
import { drawMosaic01 } from "./place";

const place = (params: object, time: number, width = 800, height = 800) => {
  const slots = Array(3).fill({ width: 400, height: 500 });
  return drawMosaic01({ params: { duration: 8, ...params }, slots, time, width, height });
};

test("tiles fill the frame while they rest, and are nowhere when the loop begins", () => {
  const tiles = place({ cols: 4, gap: 0 }, 4);
  expect(tiles).toHaveLength(16);
  expect(tiles[0]).toMatchObject({ slot: 0, cx: 100, cy: 100, width: 200, height: 200, opacity: 1 });
  // The gap is 6 here, so a tile is (1080 - 13 * 6) / 12 = 83.5 wide, and 15 rows of 12 fit.
  expect(place({ cols: 12 }, 4, 1080, 1350)).toHaveLength(180);
  expect(place({}, 8)).toEqual([]);
  // 101 gaps of 60 need more than the 800 pixels there are, which leaves no width for tiles.
  expect(place({ gap: 60, cols: 100 }, 4)).toEqual([]);
});

test("without scatter tiles only grow where they lie", () => {
  // With a hold of 30 the way in takes 2.8 seconds, so 1.4 is halfway.
  const [moving, still] = [60, 0].map((scatter) => place({ cols: 4, gap: 0, scatter }, 1.4)[0]);
  expect(still).toMatchObject({ cx: 100, cy: 100, rotation: 0 });
  expect(still.width).toBeLessThan(200);
  expect(moving.rotation).not.toBe(0);
});
