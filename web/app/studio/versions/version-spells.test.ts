/*
 * Checks how saved versions fall into spells and which picture fills in for a missing one, with
 * times given as minutes after noon.
 */
import { expect, test } from "vitest";
import { findNearestPicture, findSpells } from "./version-spells";

const at = (minute: number, picture?: Blob) => ({
  created_at: new Date(Date.UTC(2027, 0, 1, 12, minute)).toISOString(),
  minute,
  picture,
});

test("versions of one editing spell stand together, and each is in one", () => {
  // From 195 to 180 is a rest of fifteen minutes, and 50 lies exactly sixty minutes after 110
  // began its spell, so both start a new one.
  const minutes = [200, 199, 195, 180, 110, 105, 100, 95, 90, 85, 80, 75, 70, 65, 60, 55, 50, 45, 40];
  const spells = findSpells(minutes.map((minute) => at(minute)));
  expect(spells.map((spell) => [spell.length, spell[0]!.minute, spell.at(-1)!.minute])).toEqual([
    [3, 200, 195],
    [1, 180, 180],
    [12, 110, 55],
    [3, 50, 40],
  ]);
});

test("a version without a picture shows the nearest one of the same hour", () => {
  const [early, late] = [at(10, new Blob(["a"])), at(30, new Blob(["b"]))];
  const all = [at(200), at(31), late, at(21), at(12), early];
  expect(all.map((one) => findNearestPicture(one, all)?.minute)).toEqual([undefined, 30, 30, 30, 10, 10]);
});
