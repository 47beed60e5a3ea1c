/*
 * Builds a reel of four cards whose text slides in from the right at a slant, stands upright and
 * leaves to the left slanted the other way. One helper makes both moves from two distances, an
 * angle and a timing. The cards choose whether lines, letters or words move one after another.
 */
import { CHAR, enter, LINE, leave, type Timing, WORD } from "../recipes";
import { card, MIDDLE, type ReelSketch } from "../reel";

const [BLACK, ACID] = [0x0f0f0f, 0xc6ff00];

/** In from the right, slanted until it stands; out to the left, slanted the other way. */
const sweep = (from: number, to: number, slant: number, comes: Timing) => [
  enter("Skew in", { x: from, skewX: -slant, cut: 1 }, { delay: 0.1, from: -1, ...comes }),
  leave("Skew out left", { x: -to, skewX: slant }, { unit: 14 }),
];

/**
 * The timing passed to sweep wins over its defaults: the first card starts at 0 instead of -1, and
 * the third takes a delay of 0.01 instead of 0.1. The last card sets textCase back to 0, against
 * the reel's 1.
 */
export const volta: ReelSketch = {
  type: { fontFamily: "Dela Gothic One", fontWeight: "400", letterSpacing: -0.03, textCase: 1 },
  cards: [
    card(41, BLACK, ACID, {
      ...{ chars: "Power\nup now", fontSize: 206.8, leading: 0.88, at: MIDDLE },
      moves: sweep(240, 320, 24, { by: LINE, unit: 18, from: 0 }),
    }),
    card(41, ACID, BLACK, {
      ...{ chars: "No more\nqueues", fontSize: 191.4, leading: 0.88, at: MIDDLE },
      moves: sweep(247.2, 329.6, 24, { by: LINE, unit: 19 }),
    }),
    card(40, BLACK, ACID, {
      ...{ chars: "Volta", fontSize: 150, letterSpacing: -0.06, at: MIDDLE },
      moves: sweep(433, 618.6, 28, { by: CHAR, delay: 0.01, unit: 17 }),
    }),
    card(47, ACID, BLACK, {
      ...{ chars: "All night, all day", fontSize: 100.9, textCase: 0, at: MIDDLE },
      moves: sweep(130.3, 167.6, 20, { by: WORD, unit: 19 }),
    }),
  ],
};
