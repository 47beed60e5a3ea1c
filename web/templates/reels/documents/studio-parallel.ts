/*
 * Builds a reel of four cards, each with two lines that come in from opposite sides, stop together
 * and part again. The distance changes sign between arrival and departure, so each line travels on
 * in the direction it came from.
 */
import { enter, LINE, leave } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

/**
 * White and black trade places on the first two cards; blue is first the ground and then the ink.
 */
const [WHITE, BLACK, BLUE] = [0xf6f6f4, 0x101012, 0x2c46ff];

/** Two lines pass each other and meet. */
const pair = (chars: string, fontSize = 210): TextSketch => ({
  ...{ chars, fontSize, at: MIDDLE },
  moves: [
    enter("Meet", { x: 1440, alternate: 1 }, { by: LINE, unit: 34, span: 34, overlap: 1 }),
    leave(
      "Part",
      { x: -1440, alternate: 1 },
      { by: LINE, unit: 18, span: 18, overlap: 1, easing: "cubicBezier(0.1,0.05,0.5,0.7)" },
    ),
  ],
});

/**
 * Each text needs its line break, since the lines are what move against each other. Sizes are set
 * by hand to suit the longer line, from 190 to 330.
 */
export const studioParallel: ReelSketch = {
  type: { fontFamily: "Inter Tight", fontWeight: "600", leading: 0.98, letterSpacing: -0.035 },
  cards: [
    card(70, WHITE, BLACK, pair("Two desks,\none window")),
    card(70, BLACK, WHITE, pair("Books by day,\nposters by night", 190)),
    card(70, BLUE, WHITE, pair("You talk,\nwe draw", 250)),
    card(72, WHITE, BLUE, pair("Studio\nParallel", 330)),
  ],
};
