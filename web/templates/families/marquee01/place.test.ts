/*
 * Checks where the marquee puts its cards: how they move, how lanes differ and how pictures are
 * shared out. place fills in a plain setup of 10 seconds and linear easing in a square frame of
 * 1000, and inLane picks one column, sorted from top to bottom, with 0 as the middle.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { EASE_LINEAR } from "../../draw/easing";
import { drawMarquee01 } from "./place";

/**
 * Seven pictures, of which the second is tall and the third wide, so that differences in shape
 * show up.
 */
const sizes = [100, 200, 50, 100, 100, 100, 100].map((height) => ({ width: 100, height }));
const place = (params: TemplateParams, time: number, slots = sizes) =>
  drawMarquee01({
    params: { duration: 10, gap: 50, bezier: EASE_LINEAR, ...params },
    slots,
    time,
    width: 1000,
    height: 1000,
  });
/** Cards are 300 wide, and 100 apart. */
const inLane = (lane: number, params: TemplateParams, time: number, slots = sizes) =>
  place(params, time, slots)
    .filter(({ cx }) => Math.round((cx - 500) / 400) === lane)
    .sort((a, b) => a.cy - b.cy);

// Cards repeat every 400. Seven of them pass in 10 seconds, 2800 in all, so half a second moves
// them 140. An offset of 25 percent is a quarter of 400, and offset2 is used because lane 0 is the
// second of three columns.
test.each<[string, TemplateParams, number, number]>([
  ["stand in the middle at first", {}, 0, 0],
  ["move down", {}, 0.5, 140],
  ["move up", { direction: "reverse" }, 0.5, -140],
  ["begin elsewhere", { offset2: 25 }, 0, -100],
  ["move at once within a step", { motion: "stepped", hold: 90, count: 10 }, 0.1, 400],
  ["rest after that", { motion: "stepped", hold: 90, count: 10 }, 0.9, 400],
])("cards %s", (_name, params, time, shift) => {
  const [{ cy }] = inLane(0, { alternate: "off", ...params }, time);
  // The remainder is made positive, since % keeps the sign of a card above the middle.
  const away = (((cy - 500 - shift) % 400) + 400) % 400;
  // Measured to the nearer multiple of 400, so that a rounding error just below 400 also counts as
  // zero.
  expect(Math.min(away, 400 - away)).toBeCloseTo(0, 6);
});

test("lanes show different pictures, the outer ones against the middle one", () => {
  const [left, middle] = [-1, 0].map((lane) => inLane(lane, {}, 0));
  expect(left.some(({ slot }) => middle.some((card) => card.slot === slot))).toBe(false);
  // A hundredth of a second moves cards by about 2.8, far less than their spacing, so the second
  // card from the top can be compared with itself.
  const moves = [-1, 0, 1].map((lane) => inLane(lane, {}, 0.01)[1].cy - inLane(lane, {}, 0)[1].cy);
  expect(moves.map(Math.sign)).toEqual([1, -1, 1]);
});

test("in a single lane each card keeps the shape of its picture", () => {
  const cards = inLane(0, { lanes: 1, motion: "stepped" }, 0);
  const first = cards.findIndex(({ cy }) => cy === 500);
  expect(cards[first]).toMatchObject({ slot: 0, height: 300 });
  // A picture of 100 by 200 is 600 high at a width of 300. Half the first card, the gap and half
  // of this one put its centre at 1050.
  expect(cards[first + 1]).toMatchObject({ slot: 1, height: 600, cy: 500 + 150 + 100 + 300 });
  // The row wraps round, so the last picture stands before the first.
  expect(cards[first - 1]).toMatchObject({ slot: 6 });
});

test("no picture ever passes beside itself, and each is in a lane that is seen", () => {
  for (let pictures = 2; pictures <= 8; pictures++) {
    for (const count of [4, 5, 6, 7]) {
      const slots = Array.from({ length: pictures }, () => ({ width: 100, height: 100 }));
      const seen = new Set<unknown>();
      // Of five lanes 400 apart only these three are in the frame; the outer two would have their
      // centres at -300 and 1300.
      for (const lane of [-1, 0, 1]) {
        const cards = [0, 2.5, 5, 7.5].map((time) => inLane(lane, { count, lanes: 5 }, time, slots));
        for (const { slot } of cards.flat()) seen.add(slot);
        // The cards are sorted by height in the lane, so comparing each with the one before it
        // finds equal neighbours.
        const isTwin = cards.some((all) => all.some((card, at) => at > 0 && card.slot === all[at - 1]!.slot));
        expect(isTwin, `${pictures} pictures in ${count} places`).toBe(false);
      }
      expect(seen.size, `${pictures} pictures in ${count} places`).toBe(pictures);
    }
  }
});
