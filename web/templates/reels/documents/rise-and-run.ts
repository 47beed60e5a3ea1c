/*
 * Builds a reel of four cards in which three words come singly and then return together on the
 * last. The first arrival takes 44 of its card's 60, while the words after it move in 14 to 18,
 * which makes the change of pace. The last card has two lines and so sets its own smaller size and
 * leading over the reel's 620.
 */
import { CHAR, enter, leave, leaveUp, maskUp, rise } from "../recipes";
import { card, MIDDLE, type ReelSketch } from "../reel";

/**
 * The second and fourth cards share ground and ink, and the first turns that pair round.
 */
const [NIGHT, DAWN, LIGHT] = [0x141c3a, 0xff7f45, 0xfff0dc];

/** A slow sun, then quick feet. */
export const riseAndRun: ReelSketch = {
  type: { fontFamily: "Anton", fontWeight: "400", fontSize: 620, letterSpacing: -0.01, textCase: 1 },
  cards: [
    card(60, NIGHT, DAWN, {
      ...{ chars: "Rise", at: MIDDLE },
      moves: [maskUp(560, { unit: 44, easing: "cubicBezier(0.2,0.5,0.3,1)" }), leaveUp(90, { unit: 12 })],
    }),
    card(30, DAWN, NIGHT, {
      ...{ chars: "and", at: MIDDLE },
      moves: [enter("Zoom", { scale: 1.25 }, { unit: 16 }), leave("Scale", { scale: 0.8 }, { unit: 10 })],
    }),
    card(42, LIGHT, NIGHT, {
      ...{ chars: "Run", at: MIDDLE },
      moves: [
        enter("Skew in", { x: -900, skewX: 24, cut: 1 }, { by: CHAR, delay: 2 / 30, unit: 14, from: -1 }),
        leave("Skew out", { x: 1200, skewX: -24 }, { unit: 12 }),
      ],
    }),
    card(69, DAWN, NIGHT, {
      ...{ chars: "Rise\nand run", fontSize: 380, leading: 1.04, at: MIDDLE },
      moves: [rise(220, { by: CHAR, delay: 1 / 30, unit: 18, from: -1 }), leaveUp(90, { unit: 14 })],
    }),
  ],
};
