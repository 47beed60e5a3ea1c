/*
 * Builds a reel of four cards whose words drop in from above with a spring and fall out below. The
 * arrival works line by line, which shows only on the last card, the one with two lines.
 */
import { enter, LINE, leave } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

/** Dropped into the middle like a scoop into its cone. */
const scoop = (chars: string, fontSize: number): TextSketch => ({
  ...{ chars, fontSize, at: MIDDLE },
  moves: [
    enter(
      "Drop",
      { y: -900, cut: 1 },
      { by: LINE, delay: 4 / 30, unit: 24, from: -1, easing: "spring(0.35,700)" },
    ),
    leave("Melt", { y: 900 }, { unit: 10, easing: "cubicBezier(0.2,0.05,0.7,0.5)" }),
  ],
});

/**
 * Colours are written out per card, and the last card's ground is the ink of the second. It runs
 * 85 against 44.
 */
export const theScoop: ReelSketch = {
  type: { fontFamily: "Outfit", fontWeight: "800", letterSpacing: -0.02 },
  cards: [
    card(44, 0xc4e6a9, 0x23461b, scoop("Pistachio", 300)),
    card(44, 0xff5d7c, 0x4b0d1f, scoop("Melon", 400)),
    card(44, 0xfff0c4, 0x77510f, scoop("Vanilla", 390)),
    card(85, 0x4b0d1f, 0xffb7c4, scoop("The\nScoop", 390)),
  ],
};
