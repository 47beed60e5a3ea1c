/*
 * Checks where text without spaces may wrap, and which joiners are added when a word is cut into
 * separately drawn pieces.
 */
import { expect, test } from "vitest";
import { findBreak, joinedPiece } from "./breaks";

// With 6 characters fitting, the opening bracket would end the line, so the break moves back to 5.
test.each([
  ["東京の朝は「早い」。", 6, "東京の朝は"],
  ["東京の朝は「早い」。", 9, "東京の朝は「早"],
  ["東京Velkの朝", 5, "東京"],
  ["สวัสดีชาวโลก", 8, "สวัสดี"],
  ["Donaudampfschiff", 8, ""],
])("%j goes on in the next line where its readers expect it", (text, fitting, first) => {
  expect(text.slice(0, findBreak(text, fitting))).toBe(first);
});

test("letters keep the forms that join them to a piece of another colour", () => {
  // Shows the joiner as a hyphen and drops the direction mark, to keep the expectations readable.
  const pieces = (text: string, cut: number) =>
    [text.slice(0, cut), text.slice(cut)].map((piece, index) =>
      joinedPiece(text, index * cut, index ? text.length : cut, piece)
        .replace(/\u200d/g, "-")
        .replace("\u200f", ""),
    );
  expect(pieces("محمد", 1)).toEqual(["م-", "-حمد"]);
  expect(pieces("مَحمد", 2)).toEqual(["مَ-", "-حمد"]);
  // Alef joins none behind it.
  expect(pieces("السلام", 1)).toEqual(["ا", "لسلام"]);
  expect(pieces("محمد 12", 5)).toEqual(["محمد ", "12"]);
  expect(pieces("Velk", 2)).toEqual(["Ve", "lk"]);
});
