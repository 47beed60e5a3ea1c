/*
 * Builds a reel of three cards with two lines each, which drift up out of a blur one after the
 * other and fade as a whole.
 */
import { enter, LINE, leave } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

/**
 * Peach is the ground once and the ink twice.
 */
const [DUSK, PEACH, ROSE] = [0x10241d, 0xf7e4c2, 0xc96a2f];

/**
 * This reads EASY, which is declared further down. That works because the function first runs when
 * the cards below are built.
 */
const calm = (chars: string, fontSize: number): TextSketch => ({
  ...{ chars, fontSize, at: MIDDLE },
  moves: [
    enter(
      "Settle",
      { y: 46, opacity: 0, blur: 6 },
      { by: LINE, delay: 8 / 30, unit: 30, easing: "cubicBezier(0.1,0.5,0.1,1)" },
    ),
    leave("Fade", { opacity: 0 }, { unit: 12, easing: EASY }),
  ],
});
/**
 * Has to stay above the reel: a call to calm before this line has run would throw.
 */
const EASY = "cubicBezier(0.25,0.25,0.75,0.75)";

export const slowEvening: ReelSketch = {
  type: { fontFamily: "Lora", fontWeight: "400", leading: 1.02, letterSpacing: -0.025 },
  cards: [
    card(60, PEACH, DUSK, calm("Soup on,\nphone off", 210)),
    card(60, ROSE, PEACH, calm("Nobody\nin a hurry", 200)),
    card(59, DUSK, PEACH, calm("Slow\nEvening", 260)),
  ],
};
