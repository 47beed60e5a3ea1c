/*
 * Slams four titles in, line by line, slightly turned and oversized, until they sit straight. No
 * text has a move out, so each card ends in a hard cut.
 */
import { enter, LINE } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

const [BLACK, RED, BONE] = [0x0f0d0d, 0xe32227, 0xf2ebdf];

/** Each take begins with a clap. */
const take = (chars: string, fontSize: number): TextSketch => ({
  ...{ chars, fontSize, at: MIDDLE },
  moves: [
    enter(
      "Clap",
      { rotation: -7, scale: 1.18 },
      { by: LINE, delay: 2 / 30, unit: 12, easing: "cubicBezier(0,0.6,0.1,1)" },
    ),
  ],
});

/**
 * Three cards of 32 keep an even beat; the title gets 44 to stay longer.
 */
export const lateTakes: ReelSketch = {
  type: { fontFamily: "Anton", fontWeight: "400", leading: 1.04, textCase: 1 },
  cards: [
    card(32, BLACK, BONE, take("Take\none", 520)),
    card(32, RED, BONE, take("Take\ntwo", 520)),
    card(32, BONE, BLACK, take("Take\nnine", 520)),
    card(44, BLACK, RED, take("Late\ntakes", 420)),
  ],
};
