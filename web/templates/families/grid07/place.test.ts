/*
 * Runs the columns at slow, fast and backward speeds, and checks that all pictures appear, that no
 * column starts with a picture twice, and that loops join without a jump.
 */
import { expect, test } from "vitest";
import { GRID07 } from "./family";
import { drawGrid07 } from "./place";

const slots = Array(12).fill({ width: 480, height: 600 });
const duration = GRID07.standard.duration;
const place = (speed: number, time: number) =>
  drawGrid07({ params: { ...GRID07.defaults, speed, gapY: 65 }, slots, time, width: 1080, height: 1350 });

// 6 % rounds to one screen a loop, 300 % to 27.
test.each([-45, 6, 10, 20, 30, 45, 50, 100, 300])(
  "at a speed of %d %% columns show many pictures",
  (speed) => {
    // One look a second for a minute covers almost five loops of 12.27 seconds.
    const seen = new Set(
      Array.from({ length: 60 }, (_, at) => place(speed, at).map(({ slot }) => slot)).flat(),
    );
    expect(seen.size).toBe(slots.length);
    for (const card of place(speed, 0)) {
      const column = place(speed, 0).filter(({ cx }) => cx === card.cx);
      expect(new Set(column.map(({ slot }) => slot)).size).toBe(column.length);
    }
    // Each picture goes on where a loop begins anew.
    const cardsAt = (time: number) =>
      place(speed, time)
        .filter(({ cy }) => cy > 0 && cy < 1350)
        .map(({ slot, cx, cy }) => [slot, Math.round(cx), Math.round(cy / 4)].join());
    // Compares the moments just before and after the join; positions are rounded to 4 pixels, as
    // the cards may move a little between them.
    for (const loop of [1, 2, 7])
      expect(cardsAt(loop * duration + 1e-4).sort()).toEqual(cardsAt(loop * duration - 1e-4).sort());
  },
);
