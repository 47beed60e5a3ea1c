/*
 * Checks that slots can be reordered and filled without mixing up what is stored for them: stored
 * lists are read into slots, these are moved or filled as a whole, and then written back.
 */
import { expect, test } from "vitest";
import { addImages, moveSlotEntries, newSlot, slotsOf, withSlots } from "./slots";

// Boundaries are counted in the list before anything is taken out: moving row 1 to boundary 4
// leaves "acde" and puts "b" in at 4 - 1 = 3.
test.each([
  [[1], 4, "acdbe"],
  [[3, 1], 0, "bdace"],
  [[1, 2], 2, null],
  [[1, 2], 3, null],
  [[0, 2], 5, "bdeac"],
  [[1], 6, null],
  [[1], -1, null],
  [[5], 0, null],
  [[], 0, null],
])("rows %j moved to boundary %d", (rows, boundary, expected) => {
  expect(moveSlotEntries([..."abcde"], rows, boundary)?.join("") ?? null).toBe(expected);
});

test("what is set for a picture goes along with it", () => {
  const crop = { aspect: "1:1", scale: 2 };
  const stored = { count: 3, __velkSlotCrops: [null, crop], __velkHiddenImageSlots: [false, false, true] };
  const slots = slotsOf({ images: ["a", "b", "c"], params: stored });
  const moved = withSlots({ params: stored }, moveSlotEntries(slots, [1, 2], 0)!);
  expect(moved).toEqual({
    images: ["b", "c", "a"],
    params: { count: 3, __velkSlotCrops: [crop], __velkHiddenImageSlots: [false, true] },
  });
  // The first slot has nothing set, so both lists lose their keys instead of staying behind empty.
  expect(withSlots({ params: stored }, slots.slice(0, 1)).params).toEqual({ count: 3 });
});

test.each([
  ["all where there is no limit", undefined, [], "ab12"],
  ["what there is room for", 3, [], "ab1"],
  ["one in place of the first where it is full", 2, [], "1b"],
  ["one in place of the picked one", 2, [1], "a1"],
])("pictures are added: %s", (_name, room, picked, expected) => {
  const slots = [..."ab"].map(newSlot);
  const images = addImages(slots, ["1", "2"], room, new Set(picked)).map(({ image }) => image);
  expect(images.join("")).toBe(expected);
});
