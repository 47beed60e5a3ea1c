/*
 * Checks the runway from three sides: where the camera is at a given second, how far neighbouring
 * lanes are shifted, and how the controls stretch a tour. Expected values follow from the standard
 * settings unless a case overrides them.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { contents } from "./contents";
import { drawRunway01 } from "./place";
import { runwayTourAt } from "./tour";

// A standard tour gives each of 4 stops 15 / 4 = 3.75 s: 2 s of travel, then 1.75 s of rest. So
// the second cell holds from 2 to 3.75, and the first is reached again at 11.25 + 2 = 13.25.
test.each<[TemplateParams, number, [number, number]]>([
  [{}, 0, [4, 0]],
  [{}, 2, [2, 1]],
  [{}, 3.75, [2, 1]],
  [{}, 13.25, [4, 0]],
  [{ reverse: "on" }, 2, [6, 1]],
  [{ direction: "horizontal", pathShape: "ring" }, 0, [2, 0]],
  [{ pathShape: "nothing known" }, 2, [2, 1]],
])("with %o the camera is at second %d in its cell", (params, time, [c, r]) => {
  const { camera } = runwayTourAt(params, time);
  expect([camera.c, camera.r]).toEqual([expect.closeTo(c, 6), expect.closeTo(r, 6)]);
});

test.each<[string, TemplateParams, number[]]>([
  ["slide at different speeds", {}, [0.5, 0, 0.5]],
  ["slide together without parallax", { parallax: 0 }, [0.5, 0.5, 0.5]],
  ["lie like bricks", { brick: "on" }, [0.5, 0.5, 0.5]],
])("lanes %s", (_name, params, expected) => {
  // Square pictures and no gap make the pitch the same along and across, so one card width
  // measures both.
  const slots = Array(9).fill({ width: 400, height: 400 });
  // The camera is halfway from cell (4, 0) to (2, 1): over lane 3, half a card down.
  const cards = drawRunway01({ params: { gap: 0, ...params }, slots, time: 1, width: 1000, height: 1000 });
  const pitch = cards[0].width;
  const shifts = [-1, 0, 1].map((lane) => {
    const card = cards.find(({ cx }) => Math.round(cx) === Math.round(500 + lane * pitch))!;
    // The remainder drops whole cards, so it doesn't matter which card of the lane was found.
    return Math.abs((card.cy - 500) / pitch) % 1;
  });
  expect(shifts).toEqual(expected.map((shift) => expect.closeTo(shift, 6)));
});

test("more stops or longer rests make the tour longer, not the camera faster", () => {
  const set = (key: string, value: string | number, params: TemplateParams) => {
    const control = contents.controls
      .flatMap((section) => section.controls)
      .find((c) => "key" in c && c.key === key);
    return (control as { write(value: string | number, params: TemplateParams): TemplateParams }).write(
      value,
      params,
    );
  };
  const params = { pathShape: "diamond", duration: 15, delay: 0 };
  expect(set("delay", 0.5, params)).toEqual({ delay: 0.5, duration: 17 });
  // 59 + 4 × 0.5 would be 61, beyond the slider's end at 60.
  expect(set("delay", 0.5, { ...params, duration: 59 }).duration).toBe(60);
  expect(set("pathShape", "ring", { ...params, delay: 1.75 }).duration).toBe(22.5);
  // Rests of 4 s fill more than the 15 s, so travel falls to its floor: 6 × (0.1 / 4 + 4) = 24.15.
  expect(set("pathShape", "ring", { ...params, delay: 4 }).duration).toBeCloseTo(24.15, 6);
  expect(set("pathShape", "zigzag", params)).toEqual({ pathShape: "zigzag" });
});
