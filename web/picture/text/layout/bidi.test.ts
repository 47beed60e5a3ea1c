/*
 * Lays out words of mixed direction and compares their order from left to right, then checks which
 * direction paragraphs take when they hold only numbers.
 */
import { expect, test } from "vitest";
import { arrangeDirections, rightToLeftParagraphs } from "./bidi";
import type { TextToken } from "./token";

/**
 * Splitting behind spaces keeps each space with its word. Equal widths and no space behind leave
 * the offsets to show the order alone.
 */
const wordsInPlace = (text: string, paragraphRtl: boolean) => {
  const line = text
    .split(/(?<= )/)
    .map((chars, at) => ({ chars, width: 10, offset: at * 10, rtl: false }) as TextToken);
  arrangeDirections(line, paragraphRtl, () => 0);
  return line.toSorted((a, b) => a.offset - b.offset).map(({ chars }) => chars.trim());
};

test.each([
  ["אחת שתיים three", false, ["שתיים", "אחת", "three"]],
  ["אחת 12 שתיים", false, ["שתיים", "12", "אחת"]],
  ["one two שלוש", true, ["שלוש", "one", "two"]],
  // The brackets hold Latin words, so what follows them is read on from left to right.
  ["(one שתיים) (12)", false, ["(one", "שתיים)", "(12)"]],
])("the words of %j stand as they are read", (text, paragraphRtl, expected) => {
  expect(wordsInPlace(text, paragraphRtl)).toEqual(expected);
});

test("a paragraph of numbers runs as the words before it", () => {
  // "1." has no word before it and takes the direction of the first one that follows.
  expect(rightToLeftParagraphs("1.\nשלום\n2027!\nhello\n(2)")).toEqual([true, true, true, false, false]);
});
