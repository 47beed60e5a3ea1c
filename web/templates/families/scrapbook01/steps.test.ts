/*
 * Pins down with worked numbers where pieces lie, in what order they change and what each shows at
 * a step of the loop. Plain params go through scrapbookTimeline, and the timeline it gives is
 * handed to the layout or to the step state. The visiting orders are checked on bare grids,
 * without a timeline.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { scrapbook01, scrapbookTimeline } from "./family";
import { scrapbookLayout } from "./layout";
import { SCRAPBOOK_PRESETS } from "./presets";
import { scrapbookOrder, scrapbookStepState } from "./steps";

// The frame is 1080 a side, so the scale is 1 and the gap stays 20. The cut is at 30 % of 1080, or
// 324; less and plus 10 that gives 314 and 334.
test("a seam lies where it is set, half the gap on either side", () => {
  const margins = { marginLeft: 0, marginRight: 0, marginTop: 0, marginBottom: 0 };
  const params = { bands: 2, seam: 30, gap: 20, ...margins };
  const { boxes } = scrapbookLayout(scrapbookTimeline(params), params, 1080, 1080);
  expect(boxes).toEqual([
    { x: 0, y: 0, width: 1080, height: 314 },
    { x: 0, y: 334, width: 1080, height: 746 },
  ]);
});

// Pieces are numbered along the rows, as row * cols + col, so in a grid 3 wide piece 3 lies just
// below piece 0.
test.each([
  ["spiral", 3, 3, [0, 3, 6, 7, 8, 5, 2, 1, 4]],
  ["spiral", 3, 4, [0, 3, 6, 9, 10, 11, 8, 5, 2, 1, 4, 7]],
  ["column-serpentine", 2, 3, [0, 2, 4, 5, 3, 1]],
  ["diagonal", 3, 2, [0, 1, 3, 2, 4, 5]],
  ["anti-diagonal", 3, 2, [2, 1, 5, 0, 4, 3]],
])("the order %s visits a grid of %d by %d", (name, cols, rows, expected) => {
  expect(scrapbookOrder(name, { cols, rows }, 1)).toEqual(expected);
});

// The single column would be climbed again by a spiral that didn't check whether columns are left.
// "other" is no known name and falls back to row-major.
test("every order visits each piece once", () => {
  const names = ["reverse", "row-major", "column-major", "serpentine", "random", "spiral", "other"];
  for (const name of names) {
    for (const [cols, rows] of [
      [1, 1],
      [1, 5],
      [12, 2],
      [5, 4],
    ]) {
      const order = scrapbookOrder(name, { cols, rows }, 7);
      expect(
        order.toSorted((a, b) => a - b),
        name,
      ).toEqual([...Array(cols * rows).keys()]);
    }
  }
});

/**
 * Pieces that aren't there at a step are left out, so the list can be shorter than the grid.
 */
const cardsAt = (params: TemplateParams, step: number) =>
  scrapbookStepState(scrapbookTimeline(params), step).map(({ card }) => card);

// The first in order is furthest ahead: at step 1 it counts as step 4, and with two steps to a
// card has turned 2. At step 7 it has turned 5, which comes round to card 1 of 4.
test("the first piece in order turns its card first", () => {
  const params = { bands: 4, period: 2, order: "row-major" };
  expect([0, 1, 2, 7].map((step) => cardsAt(params, step))).toEqual([
    [1, 1, 0, 0],
    [2, 1, 1, 0],
    [2, 2, 1, 1],
    [1, 0, 0, 3],
  ]);
  expect(cardsAt({ ...params, holdPattern: "aligned", lead: 0 }, 3)).toEqual([1, 1, 1, 1]);
});

test("cards are pinned, stay and are taken down", () => {
  const board = { mode: "reveal", kind: "grid", cols: 2, rows: 2, order: "row-major", period: 2, hold: 8 };
  const shownAt = (params: TemplateParams) =>
    [0, 2, 7, 15, 16, 22].map((step) => cardsAt({ ...board, ...params }, step).join(""));
  // Cards come at steps 0, 2, 4 and 6. The last to come is there up to step 15, the first up to
  // 21.
  expect(shownAt({})).toEqual(["0", "01", "0123", "0123", "012", ""]);
  expect(shownAt({ exitOrder: "first-first" }).slice(4)).toEqual(["123", ""]);
});

test.each([
  ["the defaults", {}, 1.6],
  ["scrapbook-11", SCRAPBOOK_PRESETS.at(-1)!.params, 4.48],
  ["scrapbook-07", SCRAPBOOK_PRESETS[6].params, 10],
])("a loop of %s", (_name, params, seconds) => {
  expect(scrapbook01.loopSec(params)).toBeCloseTo(seconds, 9);
});
