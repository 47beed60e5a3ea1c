/*
 * Checks that two changes to one text are joined letter by letter, and that a place in a text
 * moves along with somebody else's change. Only a replacement of the same words by both may report
 * that the earlier one was overruled.
 */
import { expect, test } from "vitest";
import { followPlace, joinTexts } from "./join-texts";

// The emoji share their first half, so a comparison by code units would tear them. In the last row
// both wrote Good and a space: 5 common units of 7 are enough to keep them once.
test.each([
  { before: "shop", earlier: "the shop", later: "shop!", text: "the shop!" },
  { before: "", earlier: "one", later: "two", text: "onetwo" },
  // Two places each, of which none is between the other's.
  {
    before: "hello world foo",
    earlier: "hellos world food",
    later: "hello wworld foo",
    text: "hellos wworld food",
  },
  {
    before: "a long sentence",
    earlier: "a sentence",
    later: "a long, long sentence",
    text: "a , longsentence",
  },
  { before: "Autumn sale", earlier: "Winter offers", later: "Autumn sale!", text: "Winter offers!" },
  { before: "one two", earlier: "two", later: "two", text: "two" },
  { before: "😀", earlier: "😀😁", later: "😂😀", text: "😂😀😁" },
  { before: "😀", earlier: "😁", later: "😀 ha", text: "😁 ha" },
  { before: "", earlier: "Good 😀", later: "Good 😁", text: "Good 😀😁" },
])("joins $earlier and $later", ({ before, earlier, later, text }) => {
  expect(joinTexts(before, earlier, later)).toEqual({ text, isOverruled: false });
});

test("lets the later one hold where both replaced the same words, and only there", () => {
  const before = "Opening on Monday in the old town";
  const earlier = "Opening on Sunday in the new town";
  const later = "Opening on Friday in the old town";
  const { text, isOverruled } = joinTexts(before, earlier, later);
  expect([text, isOverruled]).toEqual(["Opening on Friday in the new town", true]);
});

// In the fourth row 9 letters become 1, so place 9 moves to 1. In the last, place 5 lies inside
// the removed part and falls back to its start, 3.
test.each([
  { before: "ab", after: "Xab", place: 2, stays: true, moved: 3 },
  { before: "ab", after: "abX", place: 2, stays: true, moved: 2 },
  { before: "ab", after: "abX", place: 2, stays: false, moved: 3 },
  { before: "Hop opens", after: "S", place: 9, stays: false, moved: 1 },
  { before: "one two", after: "one", place: 5, stays: false, moved: 3 },
])("follows a place from $before to $after", ({ before, after, place, stays, moved }) => {
  expect(followPlace(before, after, place, stays)).toBe(moved);
});
