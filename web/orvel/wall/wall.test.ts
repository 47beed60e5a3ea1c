/*
 * Checks the wall's arithmetic with worked numbers: columns, tile places, the cut around the
 * window and the picture page. The layout functions are tried directly first, then through a
 * geometry made afresh in each test that needs one, so no remembered places pass between tests.
 */
import { expect, it } from "vitest";
import type { MediaItem } from "../client";
import { createMediaGeometry } from "../pictures/geometry";
import {
  layoutMasonryColumns,
  masonryColumnCount,
  masonryMetrics,
  metricsOfWindow,
} from "../pictures/masonry";
import { viewerMediaBox } from "../pictures/viewer-layout";

/**
 * Ratios run from 0.6 to 1.8 and repeat after seven, which gives uneven columns that are the same
 * on each run.
 */
const shapes = (count: number) =>
  Array.from({ length: count }, (_, at) => ({
    id: String(at),
    aspectRatio: 0.6 + (at % 7) / 5,
    width: 0,
    height: 0,
  }));

it("lays the wall out by the width of its window", () => {
  // Each pair stands on both sides of a step: the third column comes at 700 and the sixth at 1380.
  expect([699, 700, 1379, 1380].map(masonryColumnCount)).toEqual([2, 3, 5, 6]);
  // The padding of 32 is for both sides together: 1440 less 32 and five gaps of 20 leaves 1308, or
  // 218 for each of six columns.
  expect(masonryMetrics(1440)).toEqual({ columnCount: 6, gap: 20, padding: 32, columnWidth: 218 });
  expect(masonryMetrics(1000, { inset: 0 })).toEqual({
    columnCount: 4,
    gap: 20,
    padding: 0,
    columnWidth: 235,
  });
  expect(masonryMetrics(400, { mobile: false }).gap).toBe(20);
  // Beside a sidebar.
  expect(masonryMetrics(788, metricsOfWindow(1052))).toMatchObject({ gap: 20, padding: 32 });
});

it("puts each tile into the shortest column, the first of equal ones", () => {
  // A ratio of 2 makes a tile 50 high. After three tiles the columns would go on at 110 and 120,
  // so the fourth goes to the left one.
  const { positions, height } = layoutMasonryColumns({
    columnCount: 2,
    columnWidth: 100,
    gap: 10,
    items: [1, 2, 2, 1],
    getAspectRatio: (ratio) => ratio,
    getKey: (_, index) => String(index),
  });
  expect(positions.map(({ key, x, y }) => [key, x, y])).toEqual([
    ["0", 0, 0],
    ["1", 110, 0],
    ["2", 110, 60],
    ["3", 0, 110],
  ]);
  // The last tile ends at 110 + 100; no gap is added under it.
  expect(height).toBe(210);
});

it("holds only the tiles around the window, and the same ones while they stay", () => {
  const geometry = createMediaGeometry();
  const items = shapes(1000);
  const at = (top: number) => geometry.feed(items, 1440, top, 900);
  const { positions, height, maxTileHeight } = at(20_000);
  for (const { y, height } of positions) {
    // The reach is 2.35 times 900, which is 2115. Tiles that only touch the range count too.
    expect(y + height).toBeGreaterThanOrEqual(20_000 - 2115);
    expect(y).toBeLessThanOrEqual(20_900 + 2115);
  }
  // A window ten times as high as the wall takes in each tile, to compare the cut with.
  const whole = geometry.feed(items, 1440, 0, 10 * height).positions;
  const near = whole.filter(({ y, height }) => y + height >= 17_885 && y <= 23_015);
  expect([positions.length, maxTileHeight > 0]).toEqual([near.length, true]);
  const kept = new Set(positions);
  // Compares objects, not values. The same array must be passed again for the remembered layout to
  // be used.
  expect(at(20_100).positions.filter((position) => kept.has(position)).length).toBeGreaterThan(
    positions.length * 0.9,
  );
});

it("leaves room for the words beside a picture, and none on a phone", () => {
  const square = { aspectRatio: 1, width: 0, height: 0 } as MediaItem;
  expect(viewerMediaBox(square, 1440, 900)).toMatchObject({ width: 698, height: 698 });
  expect(viewerMediaBox(square, 390, 844, "page").width).toBe(390);
  const geometry = createMediaGeometry();
  const related = shapes(6).map((shape) => ({ ...square, ...shape }));
  // Nothing is measured here, so the page works with its estimates. Tiles in the top row must
  // start to the right of the details.
  const wide = geometry.viewer(square, related, 1440, 900);
  expect(wide.positions.filter(({ y }) => y === 0).map(({ x }) => x >= wide.detailWidth)).not.toContain(
    false,
  );
  // On a phone the details take the full width, so even the highest tile lies below them.
  const phone = geometry.viewer(square, related, 390, 844);
  expect([phone.detailWidth, Math.min(...phone.positions.map(({ y }) => y)) > phone.detailHeight]).toEqual([
    390,
    true,
  ]);
});
