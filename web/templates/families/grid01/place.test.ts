/*
 * Checks where drawGrid01 puts the card of the first stop, and how the delay control changes the
 * duration of a preset. Linear easing and round sizes let the expected numbers be worked out by
 * hand.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { EASE_LINEAR } from "../../draw/easing";
import { waypoints } from "../../draw/waypoints";
import { contents } from "./contents";
import { drawGrid01 } from "./place";
import { GRID_PRESETS } from "./presets";

/**
 * One tile to the right and back, so the camera is at column 3.5 after a quarter of the time.
 */
const path = waypoints([3, 3, 0], [4, 3, 0.5], [3, 3, 1]);

// A tile and its gap make a pitch of 500, so half a tile moves the card from 500 to 250. Zoom
// halves the pitch to 250, which gives 375; breath doubles the gap, which gives 600 and 200.
test.each<[string, TemplateParams, number, object]>([
  ["stands in the middle", {}, 0, { cx: 500, cy: 500, width: 400, height: 500 }],
  ["moves away", {}, 2.5, { cx: 250 }],
  ["rests before that", { delay: 1 }, 1, { cx: 500 }],
  ["is smaller halfway", { zoom: "on", zoomAmount: 50 }, 2.5, { width: 200, cx: 375 }],
  ["has more room halfway", { breath: "on", breathAmount: 100 }, 2.5, { width: 400, cx: 200 }],
  ["is cut to a ratio", { ratio: "1:1" }, 0, { width: 400, height: 400 }],
])("the card of the first stop %s", (_name, params, time, expected) => {
  const setting = { planeSize: 400, gap: 100, duration: 10, bezier: EASE_LINEAR, waypoints: path };
  const slots = Array(9).fill({ width: 400, height: 500 });
  const cards = drawGrid01({ params: { ...setting, ...params }, slots, time, width: 1000, height: 1000 });
  const card = cards.find(({ slot, cy }) => slot === 0 && Math.round(cy) === 500)!;
  for (const [key, value] of Object.entries(expected)) {
    expect(card[key as "cx"], key).toBeCloseTo(value, 6);
  }
});

test("a longer rest at the stops makes the path longer", () => {
  const rest = contents.controls
    .flatMap((section) => section.controls)
    .find((c) => "key" in c && c.key === "delay");
  const write = rest?.kind === "slider" ? rest.write : undefined;
  // Seven waypoints have six sections: 12 + 6 × 0.5 = 15.
  expect(write?.(0.5, GRID_PRESETS[1].params)).toEqual({ delay: 0.5, duration: 15 });
});
