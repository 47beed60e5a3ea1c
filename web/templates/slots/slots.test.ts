/*
 * Checks how slot settings are stored and that they stay with their pictures. Writers turn raw
 * entries into a cleaned list or drop the key; the time functions read such trims to find the
 * second of a film to show; the slot functions add, remove and rearrange pictures. Hidden slots
 * keep their place in the stored lists, so the index of a shown picture can differ from that of
 * its slot.
 */
import type { SlotTrim } from "@document/world/templates";
import { expect, test } from "vitest";
import * as edits from "./edits";
import { visibleImageSlotIndices, withHiddenImageSlots, writeSlotTrims } from "./edits";
import { addImages, followLabels, newSlot, removeTemplateImages } from "./slots";
import { trimmedSourceTime, velkVideoSourceTime } from "./timing";

const crop = { aspect: "1:1", scale: 1 };

// Each row ends with what is stored of its entries, `undefined` meaning no key at all. Five turns
// equal one, an opacity of 1.4 is limited to the default 1 and so left out, and of two overlapping
// stretches the one that begins first stays.
test.each([
  [
    "crops",
    edits.SLOT_CROPS_KEY,
    edits.writeSlotCrops,
    [null, { ...crop, panX: Number.NaN, note: 1 }, null],
    [null, crop],
  ],
  ["crops without a scale", edits.SLOT_CROPS_KEY, edits.writeSlotCrops, [{ aspect: "1:1" }], undefined],
  [
    "tints",
    edits.SLOT_TINTS_KEY,
    edits.writeSlotTints,
    [{ color: " #ABC " }, { color: "#abcd" }],
    [{ color: "#aabbcc" }],
  ],
  [
    "looks",
    edits.SLOT_LOOKS_KEY,
    edits.writeSlotLooks,
    [{ turns: 5, opacity: 1.4, saturation: 1.0004 }],
    [{ turns: 1 }],
  ],
  [
    "looks within limits",
    edits.SLOT_LOOKS_KEY,
    edits.writeSlotLooks,
    [{ turns: -1, saturation: 3, gap: "#ABCDEF" }],
    [{ turns: 3, saturation: 2, gap: "#abcdef" }],
  ],
  ["hidden slots", edits.HIDDEN_IMAGE_SLOTS_KEY, withHiddenImageSlots, [false, true, false], [false, true]],
  ["no hidden slots", edits.HIDDEN_IMAGE_SLOTS_KEY, withHiddenImageSlots, [false, false], undefined],
  ["a trim that ends before it begins", edits.SLOT_TRIMS_KEY, writeSlotTrims, [{ in: 2, out: 1 }], undefined],
  [
    "trims whose stretches overlap",
    edits.SLOT_TRIMS_KEY,
    writeSlotTrims,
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
])("%s are stored without what means nothing", (_name, key, write, entries, stored) => {
  // The key holds something already, which has to be replaced or removed, not merged.
  const params = write({ count: 3, [key]: ["before"] }, entries);
  expect(params).toEqual(stored ? { count: 3, [key]: stored } : { count: 3 });
});

test("shown pictures keep the settings of their slots", () => {
  const params = withHiddenImageSlots({}, [false, true, true]);
  // Slots 1 and 2 are hidden, so three shown pictures lie in slots 0, 3 and 4.
  expect(visibleImageSlotIndices(params, 3)).toEqual([0, 3, 4]);
  const trimmed = writeSlotTrims(params, [null, { in: 1, out: 2 }, null, { in: 5, out: 7 }]);
  // Picture 1 lies in slot 3, whose part from 5 to 7 loops: 3 s is one second into its second
  // round, which gives 6.
  expect([0, 1].map((slot) => velkVideoSourceTime(trimmed, slot, 3, 3))).toEqual([3, 6]);
  // With the order swapped, the first picture shown is the one in slot 3, trim included.
  expect(velkVideoSourceTime({ ...trimmed, __velkOrder: [1, 0] }, 0, 3, 3)).toBe(6);
});

const looped: SlotTrim = { in: 1, out: 3, startAt: 2 };
const cut: SlotTrim = {
  segments: [
    { at: 1, in: 4, out: 6 },
    { at: 5, in: 0, out: 1 },
  ],
};
// The loop lasts 2 s and starts at 2, so at 5 s it is 3 % 2 = 1 s into its part: 1 + 1 = 2. In
// `cut`, 4 s lies between the first stretch's end at 3 and the next one's start at 5.
test.each([
  ["waits on its first picture", looped, 1, 1],
  ["begins late", looped, 2.5, 1.5],
  ["loops within its part", looped, 5, 2],
  ["waits for its first stretch", cut, 0.5, 4],
  ["plays a stretch", cut, 2, 5],
  ["holds the last picture between stretches", cut, 4, 5.999],
  ["skips the beginning", { from: 2 }, 1, 3],
])("a trimmed film %s", (_name, trim, time, second) => {
  expect(trimmedSourceTime(time, trim, time)).toBeCloseTo(second, 6);
});

test("pictures of named slots go with their names, and come back", () => {
  const [book, booklet] = [
    ["front", "back", "spine", "page 1"],
    ["front", "back", "page 1", "page 2"],
  ];
  const filled = withHiddenImageSlots({}, [false, false, false, true]);
  // The spine has no slot in a booklet and waits behind its four slots, an empty one for page 2
  // among them. The hidden mark goes with page 1 from slot 3 to slot 2.
  const folded = followLabels({ images: ["F", "B", "S", "1"], params: filled }, book, booklet);
  expect(folded).toEqual({
    images: ["F", "B", "1", "", "S"],
    params: withHiddenImageSlots({}, [false, false, true]),
  });
  expect(followLabels(folded, booklet, book)).toEqual({ images: ["F", "B", "S", "1"], params: filled });
  const phone = { images: ["inner", "cover"], params: {} };
  // Not one name is shared, so the same object comes back untouched.
  expect(followLabels(phone, ["Inner", "Cover"], book)).toBe(phone);
});

test("a picture that is added fills the slot that stands empty, and takes another's place only where all are full", () => {
  const added = (slots: string[], images: string[], room?: number, byHand?: number) =>
    addImages(slots.map(newSlot), images, room, undefined, byHand).map(({ image }) => image);
  expect(added(["front", "", "finish"], ["back", "more"], 3)).toEqual(["front", "back", "finish"]);
  expect(added(["front", ""], ["back", "more"])).toEqual(["front", "back", "more"]);
  expect(added(["front", "back"], ["new", "more"], 2)).toEqual(["new", "back"]);
  // A slot that is only filled by hand.
  expect(added(["front"], ["back", "page", "more"], 4, 2)).toEqual(["front", "back", "", "page"]);
});

test("a picture that goes leaves its name to the next one, and the others keep theirs", () => {
  const slots = ["inner", "cover"].map(newSlot);
  const left = (rows: number[], isNamed: boolean) =>
    removeTemplateImages(slots, rows, isNamed).map(({ image }) => image);
  // Named slots keep an empty one before a picture but lose those at the end, so removing both
  // leaves an empty list.
  expect([left([0], true), left([1], true), left([0, 1], true), left([0], false)]).toEqual([
    ["", "cover"],
    ["inner"],
    [],
    ["cover"],
  ]);
});

test("a hidden picture of a named slot leaves its place to no other", () => {
  const phone = { images: ["inner", "cover"], params: withHiddenImageSlots({ device: "x" }, [true]) };
  // The empty string holds the cover in slot 1, and the mark goes because there is nothing left to
  // hide.
  expect(edits.emptyHiddenSlots(phone)).toEqual({ images: ["", "cover"], params: { device: "x" } });
});
