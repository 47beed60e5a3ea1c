/*
 * Checks the endless grid through its public functions: same seed, same plane; no copies side by
 * side; later pictures in fresh places; few filled cells; exact hits. Looking at a part of the
 * plane also fills it, so the order in which the tests visit places is part of what they test.
 */
import { expect, it } from "vitest";
import type { MediaItem } from "../client";
import {
  appendWrappedGridSegments,
  createWrappedGridLayout,
  hitTestWrappedGrid,
  visitWrappedTiles,
  type WorldRect,
  WRAPPED_GRID_METRICS,
  type WrappedGridLayout,
} from "./wrapped-grid";

const pictures = (count: number, from = 0) =>
  Array.from({ length: count }, (_, at) => {
    // Ids go on from the offset, while the shape follows the position alone: position 0 gives 0.5
    // and position 3 gives 0.5 + 10/6, about 2.17. All lie within the limits at which the grid
    // crops.
    const id = String(from + at);
    return { id, src: `/${id}`, aspectRatio: 0.5 + ((at * 7) % 11) / 6 } as MediaItem;
  });
/**
 * A window of 1440 by 900 with the point in its middle.
 */
const around = (x: number, y: number): WorldRect => ({
  left: x - 720,
  right: x + 720,
  top: y - 450,
  bottom: y + 450,
});
function tilesIn(layout: WrappedGridLayout, rect: WorldRect) {
  const found: { id: string; x: number; y: number; h: number }[] = [];
  visitWrappedTiles(layout, rect, (tile, x, y) => found.push({ id: tile.item.id, x, y, h: tile.h }));
  return found;
}
/** Somebody who moves on, turns, and comes back by the same way. */
const way = Array.from({ length: 60 }, (_, at) => [at * 211, at * 700 - (at % 20) ** 2 * 90] as const);

it("shows the same plane for a seed, and what somebody has passed stays in its place", () => {
  const open = (seed: number) => createWrappedGridLayout(pictures(300), "feed", seed);
  const [layout, again, other] = [open(0.25), open(0.25), open(0.5)];
  // Step 10 is at (2110, -2000), and from step 19 to 20 the height leaps from -19190 to 14000, so
  // both near moves and far jumps are covered.
  const seen = way.map(([x, y]) => tilesIn(layout, around(x, y)));
  expect(way.map(([x, y]) => tilesIn(again, around(x, y)))).toEqual(seen);
  expect(tilesIn(other, around(0, 0))).not.toEqual(seen[0]);
  // Appended before the way back, to show that new pictures leave filled cells alone.
  appendWrappedGridSegments(layout, pictures(300, 300));
  const back = way.toReversed().map(([x, y]) => tilesIn(layout, around(x, y)));
  expect(back.toReversed()).toEqual(seen);
});

it.each([4, 5, 7, 13, 60, 257])("never puts a picture beside its copy, with %i in all", (count) => {
  const { cellGap, cellWidth } = WRAPPED_GRID_METRICS;
  const layout = createWrappedGridLayout(pictures(Math.min(count, 130)), "feed", count);
  for (const [at, [x, y]] of way.entries()) {
    // Only 257 gets here: 130 pictures at first, the other 127 after five steps. The smaller
    // counts never grow.
    if (at === 5 && count > 130) appendWrappedGridSegments(layout, pictures(count - 130, 130));
    const tiles = tilesIn(layout, around(-2 * x, y));
    // Touching means at most one column step (152) apart sideways and at most the gap of 17 apart
    // in height, which includes the same column.
    const touching = tiles.filter((tile) =>
      tiles.some(
        (copy) =>
          copy !== tile &&
          copy.id === tile.id &&
          Math.abs(copy.x - tile.x) <= cellWidth + cellGap &&
          copy.y <= tile.y + tile.h + cellGap &&
          tile.y <= copy.y + copy.h + cellGap,
      ),
    );
    expect(touching).toEqual([]);
  }
});

it("fills a screen without any copy, as long as there are enough pictures", () => {
  const layout = createWrappedGridLayout(pictures(240), "feed", 0.5);
  // This width meets 13 columns, one more than a segment has, so one segment could not give each a
  // slice of its own.
  const ids = tilesIn(layout, { left: -960, right: 960, top: -450, bottom: 450 }).map(({ id }) => id);
  expect(new Set(ids).size).toBe(ids.length);
});

it("shows pictures that come later where nobody has been yet", () => {
  const layout = createWrappedGridLayout(pictures(120), "feed", 1);
  tilesIn(layout, around(900, 450));
  appendWrappedGridSegments(layout, pictures(240, 120));
  const next = tilesIn(layout, around(2400, 450));
  // Ids from 240 on are in the second of the two appended segments, so the first alone would not
  // pass.
  expect(next.some(({ id }) => Number(id) >= 240)).toBe(true);
});

it("fills only places that somebody comes near", () => {
  const layout = createWrappedGridLayout(pictures(120), "feed", 1);
  // Ends at (149500, 209300). A column that began near height 0 would need everything down to
  // there filled, far more than six cells.
  for (let step = 0; step < 300; step++) tilesIn(layout, around(500 * step, 700 * step));
  const cells = [...layout.columns.values()].flatMap(({ nonNegative, negative }) => [
    ...nonNegative,
    ...negative,
  ]);
  expect(cells.length / layout.columns.size).toBeLessThan(6);
});

it("finds the tile under a point, and nothing between two", () => {
  const layout = createWrappedGridLayout(pictures(40), "related", 3);
  for (const { id, x, y, h } of tilesIn(layout, around(-9000, 5000))) {
    const hit = hitTestWrappedGrid(layout, x + 1, y + h - 1);
    expect([hit?.tile.item.id, hit?.y]).toEqual([id, y + h / 2]);
    expect(hitTestWrappedGrid(layout, x + 1, y + h + 8)).toBeNull();
    // 8 to the left is 75.5 from the column's middle: still nearest to this column, whose step is
    // 152, but beyond half a tile, 67.5.
    expect(hitTestWrappedGrid(layout, x - 8, y)).toBeNull();
  }
  expect(hitTestWrappedGrid(createWrappedGridLayout([], "feed", 0), 0, 0)).toBeNull();
});
