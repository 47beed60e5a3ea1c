/*
 * Builds a reel without cards: three repeated rows of text follow each other on one ground, each
 * rolling up as the one before it leaves. Ground and ink swap at the same moments, so the reel
 * turns from black on orange to orange on black and back.
 */
import { TextAlign } from "@document/world/core";
import { CHAR, enter, leave } from "../recipes";
import type { ReelSketch, TextSketch } from "../reel";

const [ORANGE, BLACK] = [0xff5b1f, 0x15120f];
/**
 * Holds each colour until the next key, so ground and ink change at once and never blend.
 */
const SWAP = "steps(1)";
const ROLL = { by: CHAR, delay: 2 / 30 };
/**
 * Rows come from 330 below and leave to 330 above, so the motion runs one way.
 */
const HIGH = 330;

/**
 * The two arrivals start at 16 and 86, each 10 before a colour swap at 26 and 96.
 */
const comes = (from: number) =>
  enter("Roll in", { y: HIGH, mask: 1 }, { ...ROLL, unit: 14, from, easing: "cubicBezier(0.1,0.4,0.1,1)" });
/**
 * The two departures are 70 apart, as the arrivals are; shift them together.
 */
const goes = (past: number) =>
  leave(
    "Roll out",
    { y: -HIGH, mask: 1 },
    { ...ROLL, unit: 9, past, easing: "cubicBezier(0.35,0,0.2,0.95)" },
  );

/**
 * The ink keys must equal the ground keys of the reel, or the text would for a time have the
 * colour of its ground.
 */
const row = (chars: string, fontSize: number, stepY: number, moves: TextSketch["moves"]): TextSketch => ({
  ...{ chars, fontSize, moves, at: ["middle", 34], ink: BLACK },
  inks: [
    [0, BLACK, SWAP],
    [26, ORANGE, SWAP],
    [96, BLACK],
  ],
  repeat: {
    ...{ direction: "Down", stepX: 0, stepY, gapX: 0, gapY: 0, offset: 0 },
    ...{ delay: 0.1, order: "Down" },
  },
});

/** Holds all the way up: each row follows the one above. */
export const theWall: ReelSketch = {
  type: { fontFamily: "Anton", fontWeight: "400", leading: 1, textAlign: TextAlign.LEFT, textCase: 1 },
  ground: ORANGE,
  grounds: [
    [0, ORANGE, SWAP],
    [26, BLACK, SWAP],
    [96, ORANGE],
  ],
  texts: [
    row("The wall", 288, 370, [goes(-113)]),
    row("Climb it", 318, 361, [comes(16), goes(-43)]),
    row("The wall", 288, 370, [comes(86)]),
  ],
};
