/*
 * Checks the tags and their order for exact folder names, names matched by words, the limit of two
 * subjects, and names that say nothing.
 */
import { expect, test } from "vitest";
import { facetsFromFolderName } from "./folders";

test.each([
  ["Brand Reels ", "visual-system presentation motion"],
  ["Poster animations", "poster motion"],
  ["Instagram stories", "social design"],
  ["Logo and icon grid", "logo icon design"],
  ["Holiday 2024", ""],
  [null, ""],
])("pictures from the folder %s are tagged %s", (folder, tags) => {
  expect(
    facetsFromFolderName(folder)
      .map(({ slug }) => slug)
      .join(" "),
  ).toBe(tags);
});
