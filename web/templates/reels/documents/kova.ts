/*
 * Runs three statements and a closing name on cards that swap lilac and indigo. Lines rise into a
 * mask and leave upwards, while two captions stay at the top across all the cards and change
 * colour with them.
 */
import { TextAlign } from "@document/world/core";
import { enter, LINE, leave } from "../recipes";
import { card, end, type ReelSketch, type TextSketch } from "../reel";

const [LILAC, INDIGO] = [0xdfdaf8, 0x3216c8];
/**
 * A single step holds a colour until the next key, so there is no blend between the two.
 */
const SWAP = "steps(1)";

const statement = (chars: string): TextSketch => ({
  ...{ chars, at: [72, end(76)] },
  moves: [
    enter("Rise", { y: 90, mask: 1 }, { by: LINE, delay: 5 / 30, unit: 24, from: -1 }),
    leave("Leave up", { y: -90, mask: 1 }, { by: LINE, delay: 2 / 30, unit: 12 }),
  ],
});
/**
 * The keys are the card starts: 65, 65 + 66 = 131, 131 + 66 = 197. Change a card's length and
 * these must move too, or a caption takes the colour of its ground.
 */
const caption = (chars: string, at: TextSketch["at"]): TextSketch => ({
  ...{ chars, at, fontSize: 40, letterSpacing: -0.015, leading: 1.15 },
  inks: [
    [0, INDIGO, SWAP],
    [65, LILAC, SWAP],
    [131, INDIGO, SWAP],
    [197, LILAC],
  ],
});

export const kova: ReelSketch = {
  type: {
    ...{ fontFamily: "Inter Tight", fontWeight: "600", fontSize: 184 },
    ...{ leading: 0.98, letterSpacing: -0.025, textAlign: TextAlign.LEFT },
  },
  cards: [
    card(65, LILAC, INDIGO, statement("It does\nwhat you\nmeant.")),
    card(66, INDIGO, LILAC, statement("Fewer\nbuttons,\nmore air.")),
    card(66, LILAC, INDIGO, statement("No red\ndots.\nPromise.")),
    card(66, INDIGO, LILAC, { ...statement("Kova"), fontSize: 420, letterSpacing: -0.065 }),
  ],
  texts: [caption("Kova", [72, 72]), caption("A softer kind\nof software", [540, 72])],
};
