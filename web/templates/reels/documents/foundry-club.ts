/*
 * Turns five phrases through the frame, one to a card of 51, 255 in all. `sort` gives them the
 * same motion, so the cards differ only in colours, words and size.
 */
import { enter, LINE, leave } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

const [INK, BRASS, PAPER] = [0x151515, 0xe0a84a, 0xf3efe6];

/** Type on a drum: each line turns in from below and on over the top. */
const sort = (chars: string, fontSize: number): TextSketch => ({
  ...{ chars, fontSize, at: MIDDLE },
  moves: [
    enter(
      "Drum in",
      { rotationX: 90, perspective: 60, y: 120, cut: 1 },
      { by: LINE, delay: 3 / 30, unit: 19, from: -1 },
    ),
    leave("Drum out", { rotationX: -90, perspective: 60, y: -120 }, { by: LINE, delay: 2 / 30, unit: 13 }),
  ],
});

/**
 * The signs carry the drum: lines enter from 90 degrees and 120 below, then leave to -90 and 120
 * above. Flip one sign alone and the turn breaks.
 */
export const foundryClub: ReelSketch = {
  type: { fontFamily: "Roboto Slab", fontWeight: "700", letterSpacing: -0.015 },
  cards: [
    card(51, INK, BRASS, sort("Cast", 360)),
    card(51, BRASS, INK, sort("Set", 360)),
    card(51, INK, PAPER, sort("Printed\nthe same night", 170)),
    card(51, PAPER, INK, sort("First Tuesday\nof the month", 170)),
    card(51, BRASS, INK, sort("Foundry\nClub", 290)),
  ],
};
