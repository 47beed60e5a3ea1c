/*
 * Reveals four titles letter by letter from behind a mask and hides them the same way. `title`
 * fixes the motion, and each card picks its colours and size.
 */
import { TextUnitOrder } from "@document/world/core";
import { CHAR, maskOut, maskUp } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

const [PLUM, CREAM, MOON] = [0x2c1834, 0xf5e9d3, 0xebbc50];

/** Waxes from the middle of the word, and wanes towards it. */
const title = (chars: string, fontSize = 300): TextSketch => ({
  ...{ chars, fontSize, at: MIDDLE },
  moves: [
    maskUp(260, { by: CHAR, order: TextUnitOrder.CENTER_OUT, delay: 1 / 30, unit: 20, from: -1 }),
    maskOut(260, { by: CHAR, order: TextUnitOrder.CENTER_OUT, delay: 1 / 30, unit: 10 }),
  ],
});

/**
 * The last card runs 57 instead of 46, as it holds two lines. Its size drops to 216 so that the
 * longer name fits.
 */
export const halfmoonPress: ReelSketch = {
  type: { fontFamily: "DM Serif Display", fontWeight: "400", leading: 0.95, letterSpacing: -0.015 },
  cards: [
    card(46, PLUM, CREAM, title("Poems", 330)),
    card(46, CREAM, PLUM, title("Letters", 310)),
    card(46, PLUM, CREAM, title("Fables", 330)),
    card(57, MOON, PLUM, title("Halfmoon\nPress", 216)),
  ],
};
