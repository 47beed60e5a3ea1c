/*
 * Fades in four phrases while their letters draw together, then fades each out as a whole. `woven`
 * holds the motion.
 */
import { CHAR, enter, leave } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

const [FLAX, BARK, SAGE] = [0xe9e0d1, 0x463e34, 0x68725f];

/** Woven loosely, then drawn together. */
const woven = (chars: string, fontSize: number): TextSketch => ({
  ...{ chars, fontSize, at: MIDDLE },
  moves: [
    enter(
      "Draw together",
      { tracking: 16, opacity: 0 },
      { by: CHAR, unit: 36, span: 36, overlap: 1, easing: "cubicBezier(0.1,0.5,0.1,1)" },
    ),
    leave("Fade", { opacity: 0 }, { unit: 10 }),
  ],
});

/**
 * `unit` and `span` are both 36 in `woven`, so the gathering fills two thirds of a 54 card, and
 * the fade of 10 still leaves a moment of rest.
 */
export const linen: ReelSketch = {
  type: { fontFamily: "EB Garamond", fontWeight: "400", leading: 0.95, letterSpacing: -0.01 },
  cards: [
    card(54, FLAX, BARK, woven("Washed\nin rain", 240)),
    card(54, SAGE, FLAX, woven("Dried\nin wind", 250)),
    card(54, BARK, FLAX, woven("Softer\nevery year", 220)),
    card(57, FLAX, BARK, woven("Linen", 380)),
  ],
};
