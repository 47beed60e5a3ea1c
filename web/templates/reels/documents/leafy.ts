/*
 * Sends four texts up through green and lime cards, 182 in all. Most of the motion comes from
 * `rise` and `leaveUp`, with distances written out for each text. The frame settings come from the
 * shared `FILM`.
 */
import { FILM } from "../film";
import { CHAR, enter, LINE, leaveUp, rise } from "../recipes";
import { card, end, MIDDLE, type ReelSketch } from "../reel";

const [GREEN, LIME] = [0x01493c, 0xe1fc54];

/**
 * In the two headline cards the way in is about one and a half times the way out, 111.5 to 74.3
 * and 121.3 to 80.9. The small line moves by its own size, 48, both ways, and turns off the
 * capitals set in `type`.
 */
export const leafy: ReelSketch = {
  type: {
    fontFamily: "Epilogue",
    fontWeight: "800",
    fontSize: 202,
    leading: 0.86,
    letterSpacing: -0.04,
    textCase: 1,
  },
  frame: FILM,
  cards: [
    card(46, GREEN, LIME, {
      ...{ chars: "Drink\ngreens", at: MIDDLE },
      moves: [rise(111.5, { by: LINE, delay: 2 / 15, unit: 20 }), leaveUp(74.3, { unit: 16 })],
    }),
    card(50, LIME, GREEN, {
      ...{ chars: "Kale\nmint\napple", at: MIDDLE },
      moves: [rise(121.3, { by: LINE, delay: 2 / 15, unit: 21, from: -1 }), leaveUp(80.9, { unit: 16 })],
    }),
    card(36, GREEN, LIME, {
      ...{ chars: "Open daily from 8 to 6", fontSize: 48, leading: 0.9, letterSpacing: -0.01, textCase: 0 },
      at: MIDDLE,
      moves: [rise(48, { delay: 0.1, unit: 15, from: -1 }), leaveUp(48, { unit: 16 })],
    }),
    card(50, LIME, GREEN, {
      ...{ chars: "Leafy", fontSize: 372.3, letterSpacing: -0.05, at: ["middle", end(40)] },
      moves: [
        enter("Text", { y: 120, cut: 1, rows: 1 }, { by: CHAR, delay: 0.03, unit: 21, from: -1 }),
        leaveUp(80.9, { unit: 16 }),
      ],
    }),
  ],
};
