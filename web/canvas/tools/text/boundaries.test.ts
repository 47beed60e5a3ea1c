import { expect, test } from "vitest";
import { wordAround } from "./boundaries";

test.each([
  [0, "one"],
  [2, "one"],
  // The pointer is on the right half of the last letter.
  [3, "one"],
  [4, "  "],
  [5, "don't"],
  [10, "don't"],
  [12, "last"],
  [15, "last"],
])("a double click at %d takes the word that it meets", (position, word) => {
  const text = "one  don't\nlast";
  expect(text.slice(...wordAround(text, position))).toBe(word);
});
