import type { SlotTrim } from "@engine/world/templates";
import { expect, test } from "vitest";
import { hiddenSlots, slotCrops, slotLooks, slotTints, slotTrims, visibleImageSlotIndices } from "./edits";
import { trimmedSourceTime, videoSourceTime } from "./timing";

const crop = { aspect: "1:1", scale: 1 };

test.each([
  ["crops", slotCrops, [null, { ...crop, panX: Number.NaN, note: 1 }, null], [null, crop]],
  ["crops without a scale", slotCrops, [{ aspect: "1:1" }], undefined],
  ["tints", slotTints, [{ color: " #ABC " }, { color: "#abcd" }], [{ color: "#aabbcc" }]],
  ["looks", slotLooks, [{ turns: 5, opacity: 1.4, saturation: 1.0004 }], [{ turns: 1 }]],
  [
    "looks within limits",
    slotLooks,
    [{ turns: -1, saturation: 3, gap: "#ABCDEF" }],
    [{ turns: 3, saturation: 2, gap: "#abcdef" }],
  ],
  ["hidden slots", hiddenSlots, [false, true, false], [false, true]],
  ["no hidden slots", hiddenSlots, [false, false], undefined],
  ["a trim that ends before it begins", slotTrims, [{ in: 2, out: 1 }], undefined],
  [
    "trims whose stretches overlap",
    slotTrims,
    [
      {
        segments: [
          { at: 3, in: 10, out: 12 },
          { at: 0, in: 0, out: 5 },
        ],
      },
    ],
    [{ segments: [{ at: 0, in: 0, out: 5 }] }],
  ],
])("%s are stored without what means nothing", (_name, list, entries, stored) => {
  const params = list.write({ count: 3, [list.key]: ["before"] }, entries);
  expect(params).toEqual(stored ? { count: 3, [list.key]: stored } : { count: 3 });
});

test("shown pictures keep the settings of their slots", () => {
  const params = hiddenSlots.write({}, [false, true, true]);
  expect(visibleImageSlotIndices(params, 3)).toEqual([0, 3, 4]);
  const trimmed = slotTrims.write(params, [null, { in: 1, out: 2 }, null, { in: 5, out: 7 }]);
  expect([0, 1].map((slot) => videoSourceTime(trimmed, slot, 3, 3))).toEqual([3, 6]);
  expect(videoSourceTime({ ...trimmed, __velkOrder: [1, 0] }, 0, 3, 3)).toBe(6);
});

const looped: SlotTrim = { in: 1, out: 3, startAt: 2 };
const cut: SlotTrim = {
  segments: [
    { at: 1, in: 4, out: 6 },
    { at: 5, in: 0, out: 1 },
  ],
};
test.each([
  ["waits on its first picture", looped, 1, 1],
  ["begins late", looped, 2.5, 1.5],
  ["loops within its part", looped, 5, 2],
  ["waits for its first stretch", cut, 0.5, 4],
  ["plays a stretch", cut, 2, 5],
  ["holds the last picture between stretches", cut, 4, 5.999],
  ["skips the beginning", { from: 2 }, 1, 3],
])("a trimmed film %s", (_name, trim, time, second) => {
  expect(trimmedSourceTime(trim, time, time)).toBeCloseTo(second, 6);
});
