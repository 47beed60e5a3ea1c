/*
 * Plays four cards of centred capitals in which cream and coffee trade places as ground and ink.
 * `section` wraps `card` and hands it the one `moves` array, so a change to a move shows on all
 * four cards.
 */
import { TextAnimatorOrigin } from "@document/world/core";
import { enter, LINE } from "../recipes";
import { card, MIDDLE, type ReelSketch } from "../reel";

const [CREAM, COFFEE] = [0xf3e3c3, 0x2b1a12];

/** Each line swings up from lying back, while it rises a little too far. */
const moves = [
  enter(
    "Rise",
    { y: 23.9 },
    { by: LINE, delay: 0.084, unit: 20, easing: "cubicBezier(0.37,-1.5,0.15,1.09)" },
  ),
  enter(
    "Flip up",
    { rotationX: -85, perspective: 12, z: -260, cut: 1 },
    {
      ...{ by: LINE, delay: 0.084, unit: 15, origin: TextAnimatorOrigin.BASELINE },
      easing: "cubicBezier(0.39,0,0.02,1)",
    },
  ),
];
/**
 * `title` stands after the spread, so it replaces any title that `card` returns.
 */
const section = (length: number, ground: number, ink: number, chars: string) => ({
  ...card(length, ground, ink, { chars, at: MIDDLE, moves }),
  title: "",
});

/**
 * The trim has to follow the card lengths: 2 × 38.78 + 2 × 36.26 = 150.08. Change a card and the
 * end must change too.
 */
export const ember: ReelSketch = {
  type: {
    fontFamily: "Inter Tight",
    fontWeight: "700",
    fontSize: 219,
    leading: 0.8402,
    letterSpacing: -0.01,
  },
  cards: [
    section(38.78, CREAM, COFFEE, "SMALL\nBATCH\nROAST"),
    section(38.78, COFFEE, CREAM, "GROUND\nTHIS\nMORNING"),
    section(36.26, CREAM, COFFEE, "DRINK\nSLOWLY"),
    section(36.26, COFFEE, CREAM, "EMBER\nCOFFEE"),
  ],
  frame: { Trim: { start: 0, end: 150.08 } },
};
