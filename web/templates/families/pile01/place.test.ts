/*
 * Pins down when cards drop, how long a loop lasts, and which cards lie on the pile at a given
 * time. Expected values follow from 60 ticks a second.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { EASE_LINEAR } from "../../draw/easing";
import { pile01 } from "./family";
import { placePile } from "./place";
import { PILE_PRESETS } from "./presets";
import { entryTicks, pileTimeline } from "./timeline";

const slots = Array(10).fill({ width: 500, height: 400 });
const slotsAt = (params: TemplateParams, time: number) =>
  placePile({ params, slots, time, width: 1080, height: 1350 }).cards.map(({ slot }) => slot);
const presetOf = (name: string) => PILE_PRESETS.find(({ slug }) => slug === name)!.params;

test("cards drop at an even pace, one pause after the pile was empty", () => {
  const params = { count: 4, duration: 0.25, startEmpty: true, hold: 0.5, bezier: EASE_LINEAR };
  const pile = pileTimeline(params);
  // Each pause is 15 ticks, and the empty start takes one of them. The total is 15 + 4 * 15 for
  // the drops, 30 for the hold and 30 for the default exit.
  expect([...entryTicks(pile), pile.total]).toEqual([15, 30, 45, 60, 135]);
});

test.each<[string, TemplateParams, number]>([
  ["the defaults", {}, 5],
  ["pile-06", presetOf("pile-06"), 5.5],
  ["pile-07", presetOf("pile-07"), 2],
  ["cards that all leave", { startEmpty: true }, 5.5],
  ["cards that stay", { exitLength: 0 }, 4.5],
])("a loop of %s", (_name, params, seconds) => {
  expect(pile01.loopSec(params)).toBe(seconds);
});

test("the newest cards leave first, or the oldest", () => {
  expect(slotsAt({}, 4.49)).toHaveLength(9);
  // At 4.99 s the exit has taken eight of nine cards; at 5 s the loop restarts with its first
  // card.
  expect([slotsAt({}, 4.99), slotsAt({}, 5)]).toEqual([[0], [0]]);
  expect(slotsAt({ exitFrom: "bottom" }, 4.99)).toEqual([8]);
});

test("an endless pile keeps its cards and lifts the lowest", () => {
  const params = presetOf("pile-07");
  // Tick 3 is still in the first pause of 12, so card 0 is on top.
  expect(slotsAt(params, 0.05)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 0]);
  expect(slotsAt(params, 0.25)).toEqual([2, 3, 4, 5, 6, 7, 8, 9, 0, 1]);
});
