/*
 * Checks that two people's edits of one text join letter by letter, and that a change survives
 * being written and read. Both sides start from the same named text, as only names in common tell
 * which letters are the same.
 */
import { expect, test } from "vitest";
import {
  findTextChange,
  joinText,
  type NamedText,
  nameText,
  readTextChange,
  rewriteText,
  writeTextChange,
} from "./letters";

/**
 * Six characters each, as the reader takes no other length for a page.
 */
const [FIRST, SECOND] = ["aaaaaa", "bbbbbb"];
/** What becomes of a text by several edits of one page. */
const write = (before: NamedText, page: string, ...texts: string[]) =>
  texts.reduce((text, next, at) => rewriteText(text, next, `${page}-${at + 1}`), before);

test.each([
  { before: "shop", here: "the shop", there: "shop!", text: "the shop!" },
  { before: "", here: "one", there: "two", text: "onetwo" },
  { before: "one two", here: "two", there: "one, two", text: ",two" },
  // Both replaced the same word.
  {
    before: "on Monday in town",
    here: "on Sunday in town",
    there: "on Friday in town",
    text: "on Friday in town",
  },
  { before: "on Monday", here: "on Monxday", there: "on 24 June", text: "on 24 June" },
])("joins $here and $there", ({ before, here, there, text }) => {
  const start = nameText(before);
  const change = findTextChange(start, write(start, SECOND, there));
  expect(joinText(write(start, FIRST, here), change, "there").text).toBe(text);
});

test("reads what it wrote, and nothing that doesn't belong to the text", () => {
  const start = nameText("Fjord 😀");
  const after = write(start, FIRST, "Fjords 😀", "Fjords at 😀", "ords at 😀");
  const change = findTextChange(start, after);
  const written = writeTextChange(change);
  expect(readTextChange(written, after.text, start.text.length)).toEqual(change);
  // Refused are a text one letter too long, more letters gone than allowed, a run before any page
  // is named, a malformed run and a root without a number. Huge runs fail by their length, before
  // any letter is built.
  for (const [other, text, gone] of [
    [written, `${after.text}!`, 9],
    [written, after.text, 1],
    [written.replace("+", "+9999999"), after.text, 9],
    ["aaaaaa-1 -aaaaaa-1+999999999", "", 9],
    ["aaaaaa-1 7", "x", 9],
    ["aaaaaa-1 bbbbbb-2 x", "xy", 9],
    ["abc", "", 9],
  ] as const)
    expect(readTextChange(other, text, gone)).toBeNull();
});
