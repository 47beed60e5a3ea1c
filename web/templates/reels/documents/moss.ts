/*
 * Moves three texts in different ways: by letter, by line and as a whole. The greens swap from
 * card to card, and each text has its own way out.
 */
import { CHAR, enter, LINE, leave, leaveUp, rise } from "../recipes";
import { card, MIDDLE, type ReelSketch } from "../reel";

const [GREEN, PALE] = [0x2f5d3a, 0xdff0c8];

/**
 * In the first card "Drift" spans 54, the full card, so the text keeps growing from 0.94 under the
 * letters' rise and the exit. Change the card's length and that span must follow.
 */
export const moss: ReelSketch = {
  type: { fontFamily: "Outfit", fontWeight: "700", letterSpacing: -0.04 },
  cards: [
    card(54, GREEN, PALE, {
      ...{ chars: "Grow some\nquiet", fontSize: 175.5, leading: 0.88, at: MIDDLE },
      moves: [
        rise(122.8, { by: CHAR, delay: 1 / 30, unit: 20 }),
        enter("Drift", { scale: 0.94 }, { unit: 20, span: 54, easing: "cubicBezier(0.3,0,0.7,1)" }),
        leaveUp(70.2, { unit: 16 }),
      ],
    }),
    card(46, PALE, GREEN, {
      ...{ chars: "Green is\na habit", fontSize: 186.3, at: MIDDLE },
      moves: [
        rise(93.2, { by: LINE, delay: 4 / 30, unit: 21, from: -1 }),
        leave("Text", { x: -74, rows: 1 }, { by: LINE, delay: 0.08, unit: 12, past: 1 }),
      ],
    }),
    card(52, GREEN, PALE, {
      ...{ chars: "Moss", fontSize: 282.1, at: MIDDLE },
      moves: [
        enter("Position", { x: 100, cut: 1, rows: 1 }, { delay: 2 / 30, unit: 23, from: -1 }),
        leave("Position", { y: -80, rows: 1 }, { unit: 18 }),
      ],
    }),
  ],
};
