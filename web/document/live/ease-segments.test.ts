/*
 * Checks that clearing the project caches also drops the selected and the focused stretches.
 */
import { clearProjectCaches } from "@ground/basics";
import { expect, test } from "vitest";
import { focusSegment, getActiveSegment, isSelectedAsSegmentOnly, setSegmentSelected } from ".";

test("stretches of the last project are none in the next, whose keyframes have the same numbers", () => {
  setSegmentSelected(7, true);
  // 8 counts as focused and 9 as its sibling, without either being selected.
  focusSegment(8, [9]);
  expect([7, 8, 9].map(isSelectedAsSegmentOnly)).toEqual([true, true, true]);
  clearProjectCaches();
  expect([7, 8, 9].map(isSelectedAsSegmentOnly)).toEqual([false, false, false]);
  expect(getActiveSegment()).toBeNull();
});
