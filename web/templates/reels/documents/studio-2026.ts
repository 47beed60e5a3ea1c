/*
 * Builds a reel of three cards: a name that comes and goes by letters behind a mask, a year that
 * counts up, and a two-line notice. The count is made of words swapped at set times, worked out
 * before the reel is built.
 */
import { CHAR, LINE, leaveUp, maskOut, maskUp, rise } from "../recipes";
import { card, MIDDLE, type ReelSketch } from "../reel";

const [ORANGE, BLACK, PAPER] = [0xff4b12, 0x111111, 0xf2f0eb];

/**
 * The place in the list sets the time, one year every 5: 2020 at 0, 2023 at 15, 2026 at 30. The
 * last then stays for the remaining 56 of its card's 86.
 */
const years = [2020, 2021, 2022, 2023, 2024, 2025, 2026].map((year, place) => {
  const digits = String(year);
  // Splits the year over two lines, so 2026 becomes 20 above 26, the same text that the card holds
  // in chars.
  return [place * 5, `${digits.slice(0, 2)}\n${digits.slice(2)}`] as const;
});

export const studio2026: ReelSketch = {
  type: { fontFamily: "Inter Tight", fontWeight: "800", letterSpacing: -0.035 },
  cards: [
    card(44, BLACK, PAPER, {
      ...{ chars: "Studio", fontSize: 325, at: MIDDLE },
      moves: [
        maskUp(280, { by: CHAR, delay: 2 / 30, unit: 18, from: -1 }),
        maskOut(280, { by: CHAR, delay: 1 / 30, unit: 9 }),
      ],
    }),
    card(86, ORANGE, BLACK, {
      ...{ chars: "20\n26", fontSize: 780, leading: 0.78, at: MIDDLE },
      words: years,
      moves: [leaveUp(90, { unit: 12 })],
    }),
    card(48, PAPER, BLACK, {
      ...{ chars: "New work,\nnew address", fontSize: 162, letterSpacing: -0.02, at: MIDDLE },
      moves: [rise(110, { by: LINE, delay: 4 / 30, unit: 18, from: -1 }), leaveUp(80, { unit: 12 })],
    }),
  ],
};
