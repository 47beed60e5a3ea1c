/*
 * Checks the magazine's picture count, the angles of its leaves over time and the slots that
 * readers see. Times not set by a case come from the defaults: 10 seconds in all, 2 for a flip.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { pagesAt } from "./draw";
import { leavesAt, magazinePlaceholderCount } from "./leaves";

const CLOSED = { coverStart: true, coverPause: 1, count: 4 };
const THROUGH = { ...CLOSED, fullFlip: true };

// A spread of 5 leaves has 2 * 5 - 2 = 8 pictures. A count of 40 is held to 20 leaves, hence 38,
// and a count that is no number falls back to the default 5.
test.each<[TemplateParams, number]>([
  [{}, 8],
  [{ count: 6, coverStart: true }, 11],
  [{ count: 6, coverStart: true, fullFlip: true }, 12],
  [{ count: 40 }, 38],
  [{ count: "many" }, 8],
])("a magazine with %o has %d pictures", (params, expected) => {
  expect(magazinePlaceholderCount(params)).toBe(expected);
});

// The times fall into rests. For the spread, two leaves finish opening at 0.72 + 2 = 2.72 and
// start back at 4.544, so 3.6 lies between. Turned through, all lie over from 7.08 to 7.58, pause
// included.
test.each<[string, TemplateParams, number, number[]]>([
  ["open lies half on either side at first", { count: 4 }, 0, [180, 0, 0, 0]],
  ["open has turned all but its last leaf halfway", { count: 4 }, 3.6, [180, 180, 180, 0]],
  ["closed rests before it opens", CLOSED, 0.99, [0, 0, 0, 0]],
  ["closed opens up to its back cover", CLOSED, 5, [180, 180, 180, 0]],
  ["turned through lies on its front in the end", THROUGH, 7.3, [180, 180, 180, 180]],
  ["closed is closed again when the loop ends", THROUGH, 9.999, [0, 0, 0, 0]],
])("a magazine that begins %s", (_name, params, time, expected) => {
  const angles = leavesAt(params, time).map(({ angle }) => angle);
  expect(angles).toEqual(expected.map((angle) => expect.closeTo(angle, 0)));
});

test("readers see the pictures in their order, and a closed magazine in the middle", () => {
  const slots = Array(11).fill({ width: 300, height: 400 });
  const frame = { slots, width: 1000, height: 1000 };
  const slotsSeen = (params: TemplateParams, time: number) =>
    pagesAt({ params, time, ...frame }).map(({ slot }) => slot);
  expect(slotsSeen({ count: 4 }, 0).sort()).toEqual([0, 1]);
  expect(slotsSeen({ count: 4 }, 3.6).sort()).toEqual([4, 5]);
  // Three of four leaves are turned, so the back of leaf 2 (slot 5) faces the front of leaf 3
  // (slot 6).
  expect(slotsSeen(CLOSED, 5).sort()).toEqual([5, 6]);
  const [cover] = pagesAt({ params: CLOSED, time: 0, ...frame });
  const ends = [cover.lines[0], cover.lines[cover.lines.length - 1]].map(({ at }) => cover.center.x + at);
  expect((ends[0] + ends[1]) / 2).toBeCloseTo(500, 0);
});
