/*
 * Sets a printed paragraph on one long card, then writes two tilted pencil notes beside it. All
 * three texts share the card, so the notes wait through their own `from`.
 */
import { TextAlign } from "@document/world/core";
import { EVEN, LINE, leaveUp, rise, typeOn } from "../recipes";
import { card, end, type ReelSketch, type TextSketch } from "../reel";

const [PAPER, INK, PENCIL] = [0xfaf6ea, 0x1f2430, 0x2f55d4];

/**
 * Writing time follows the length, spaces included: "they like it!" has 13 characters, 13 × 1.4 =
 * 18.2, rounded to 18. The second note starts at 84 and takes 21, so it is done by 105 of 159.
 */
const note = (chars: string, from: number, at: TextSketch["at"], turn: number): TextSketch => ({
  ...{ chars, from, at, turn, ink: PENCIL, fontFamily: "Caveat", fontWeight: "600", fontSize: 124 },
  ...{ leading: 0.85, letterSpacing: 0 },
  moves: [typeOn(Math.round(chars.length * 1.4), { easing: EVEN }), leaveUp(60, { unit: 12 })],
});

export const marginNotes: ReelSketch = {
  type: {
    ...{ fontFamily: "Source Serif 4", fontWeight: "500", fontSize: 168 },
    ...{ leading: 1, letterSpacing: -0.035, textAlign: TextAlign.LEFT },
  },
  cards: [
    card(
      159,
      PAPER,
      INK,
      {
        ...{ chars: "Write in\nyour books.\nThey can\ntake it.", at: [84, 100] },
        moves: [rise(90, { by: LINE, delay: 6 / 30, unit: 22, from: -1 }), leaveUp(60, { unit: 12 })],
      },
      note("they like it!", 52, [476, 890], -5),
      note("see also p. 112", 84, [96, end(110)], -3),
    ),
  ],
};
