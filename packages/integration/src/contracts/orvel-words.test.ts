/*
 * Pins down, by small tables of input and expected output, how search text is normalised, mended
 * and widened to synonyms, how a colour is picked from a search, and which typed links are
 * accepted. The cases are plain calls that share no state, so their order doesn't matter. A null
 * in a table stands for text that needs no correction or a link that is turned down.
 */
import { expect, it } from "vitest";
import { normalizeReferenceLink, normalizeSearchQuery } from "./orvel";
import { colorVariantsForName } from "./orvel-colors";
import { correctSearchQuery, searchWordVariants, softMatchesQuery } from "./orvel-words";

it.each([
  ["portriat", "portrait", 0.96],
  ["jewlery and mountian", "jewelry and mountain", 0.9],
  // Too short to tell, right as it is, or meant in two ways.
  ["lmap", null, null],
  ["Mountains", null, null],
  ["elephants", null, null],
  ["shott", null, null],
])("corrects “%s” to %s", (text, query, confidence) => {
  // A missing correction becomes a pair of nulls, so both kinds of row fit one assertion.
  const correction = correctSearchQuery(text);
  expect([correction?.correctedQuery ?? null, correction?.confidence ?? null]).toEqual([query, confidence]);
});

it("knows words by their forms and by what else means the same", () => {
  expect(searchWordVariants("parties")).toEqual(expect.arrayContaining(["party", "parties", "celebration"]));
  expect([searchWordVariants("news"), searchWordVariants("two words")]).toEqual([["news"], []]);
  expect([softMatchesQuery("An old couch", "sofas"), softMatchesQuery("A chair", "sofas")]).toEqual([
    true,
    false,
  ]);
});

it("finds the colour that a search names", () => {
  const named = (text: string) =>
    colorVariantsForName(text, 1).map(({ label, token }) => `${label}: ${token}`);
  expect(["a Navy-blue car", "rose gold", "redwood"].map(named)).toEqual([
    ["navy: navy blue"],
    ["yellow: gold"],
    [],
  ]);
});

it("compares searches in one spelling", () => {
  // An apostrophe goes without leaving a blank, hence “cafes”, while “黒” has no letter of a to z
  // and leaves an empty string.
  const texts = ["Café’s  Grey-BG!", "monochrome", "黒", "Ñandú, Smørrebrød", "ŁÓDŹ Straße"];
  expect(texts.map(normalizeSearchQuery)).toEqual([
    "cafes gray background",
    "black white",
    "",
    "nandu smorrebrod",
    "lodz strasse",
  ]);
});

it.each([
  ["Example.org/a", "https://example.org/a"],
  ["localhost:3000/a", "https://localhost:3000/a"],
  ["mailto:ann@example.org", null],
  ["tel:123", null],
  ["ftp://example.org", null],
])("takes %s for the link %s", (typed, link) => expect(normalizeReferenceLink(typed)).toBe(link));
