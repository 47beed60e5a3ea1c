/*
 * Notes 1500 changes of one entity two seconds apart, too far apart to count as one drag, and
 * expects the oldest stored step to hold the state before the first.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createPast } from "./past";

afterEach(() => void vi.useRealTimers());

test("a layer that was moved a thousand times still tells how it was before", () => {
  vi.useFakeTimers();
  const past = createPast();
  for (let count = 1; count <= 1500; count++) {
    past.note(
      { abcdef: count },
      { id: "square", before: { parentId: null, properties: { Position: { x: count } } } },
    );
    vi.advanceTimersByTime(2000);
  }
  const stored = past.newest();
  expect(stored[0]?.before?.properties).toEqual({ Position: { x: 1 } });
});
