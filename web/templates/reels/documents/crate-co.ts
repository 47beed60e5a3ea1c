/*
 * Describes a reel of five cards, four of them pushed through from one side to the other by the
 * same helper, while the two-line one rises line by line instead. Their 50 + 50 + 50 + 56 + 65
 * frames make the 271 of the catalogue.
 */
import { enter, LINE, leave, leaveUp, rise } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

const [CREAM, LEEK, PLUM, PEAR, CRATE] = [0xfbf1dd, 0x1d5a37, 0x5a1d47, 0xd9d23c, 0xd9893f];

/** Pushed in from the side, as a crate is onto its shelf. */
const crate = (chars: string, fontSize: number): TextSketch => ({
  ...{ chars, fontSize, at: MIDDLE },
  moves: [
    enter("Push in", { x: 1300, cut: 1 }, { unit: 26, from: -1, easing: "cubicBezier(0.05,0.6,0.1,1)" }),
    leave("Push out", { x: -1300 }, { unit: 14, easing: "cubicBezier(0.1,0.05,0.5,0.7)" }),
  ],
});

/**
 * The shared type names no size, so each card has to bring its own.
 */
export const crateCo: ReelSketch = {
  type: { fontFamily: "Bricolage Grotesque", fontWeight: "700", letterSpacing: -0.045 },
  cards: [
    card(50, LEEK, CREAM, crate("Leeks", 430)),
    card(50, PLUM, CREAM, crate("Plums", 410)),
    card(50, PEAR, LEEK, crate("Pears", 440)),
    card(56, CREAM, LEEK, {
      ...{ chars: "At your door\nevery Friday", fontSize: 200, at: MIDDLE },
      moves: [rise(110, { by: LINE, delay: 4 / 30, unit: 20, from: -1 }), leaveUp(80, { unit: 14 })],
    }),
    card(65, CRATE, PLUM, crate("Crate & Co", 264)),
  ],
};
