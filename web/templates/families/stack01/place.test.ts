/*
 * Checks where the first card of the flat stack stands, how large it is and which pictures are
 * shown with it. Each case overrides a few shared settings, draws one moment and looks at the last
 * card of the list, which is the one in front.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { EASE_LINEAR } from "../../draw/easing";
import { drawStack01 } from "./place";

const slots = Array(6).fill({ width: 400, height: 500 });
const place = (params: TemplateParams, time: number) => {
  // A linear curve with one second of move and one of rest makes a step of 2 seconds, so at 0.25
  // the cards are a quarter of a place further.
  const setting = { bezier: EASE_LINEAR, duration: 1, delay: 1, stagger: 0, visible: 3, planeSize: 50 };
  return drawStack01({ params: { ...setting, ...params }, slots, time, width: 1000, height: 1000 });
};

// The shown slots run from back to front. At 1.5 the move is over: slot 0 is gone and slot 3 has
// come in at the back.
test.each<[string, TemplateParams, number, number[], object]>([
  ["stands in front, larger than those behind", {}, 0, [2, 1, 0], { cy: 544, height: 500, width: 400 }],
  ["has made room for the next one", {}, 1.5, [3, 2, 1], { cy: 544, height: 500 }],
  ["grows as it leaves", {}, 0.25, [2, 1, 0], { height: 500 + 79 * 0.85 * 0.125 }],
  ["stands above the others", { direction: "up", offsetY: 10 }, 0, [2, 1, 0], { cy: 556 }],
  ["is alone", { solo: true }, 0, [0], { cy: 544 }],
  ["is as large as all without perspective", { perspective: 0 }, 0, [2, 1, 0], { height: 500 }],
])("the first card %s", (_name, params, time, shown, expected) => {
  const cards = place(params, time);
  expect(cards.map(({ slot }) => slot)).toEqual(shown);
  for (const [key, value] of Object.entries(expected)) {
    expect(cards.at(-1)![key as "cx"], key).toBeCloseTo(value, 6);
  }
});
