/*
 * Compares the questions of `organiseLossText` with whole sentences, for one save or many, exact
 * and uncertain counts, and none to four boards.
 */
import { expect, it } from "vitest";
import { organiseLossText } from "./words";

/**
 * A count of 4 goes beyond the names that are spelled out, and 0 stands for a plan that deletes no
 * board.
 */
const names = (count: number) => ["Moodboard", "Sea", "Old", "Trips"].slice(0, count);

it.each([
  [1, false, 1, "Delete “Moodboard”? 1 save is only on it, so it’ll be gone from All saves."],
  [1, true, 4, "Delete 4 boards? At least 1 save are only on them, so they’ll be gone from All saves."],
  [
    ...[1250, false, 3],
    "Delete “Moodboard”, “Sea” and “Old”? 1,250 saves are only on them, so they’ll be gone from All saves.",
  ],
  [2, false, 0, "2 saves are on no other board, so they’ll be gone from All saves."],
  [
    ...[0, true, 2],
    "Delete “Moodboard” and “Sea”? Your library is too long to check in full, so some saves may be only on them and would be gone from All saves.",
  ],
] as [number, boolean, number, string][])(
  "asks whether %i saves may get lost (%s, %i boards)",
  (lost, uncertain, boards, text) => {
    expect(organiseLossText({ lost, uncertain, deleting: names(boards) })).toBe(text);
  },
);
