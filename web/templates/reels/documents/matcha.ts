/*
 * Fills the frame with rows of one word, rolls them over to another and back again. Three texts
 * take turns, each repeated downwards by `column` and moved by `rollIn` and `rollOut`. It ends on
 * the word, place and colours it began with.
 */
import { TextAlign } from "@document/world/core";
import { CHAR, enter, leave } from "../recipes";
import type { ReelSketch, TextSketch } from "../reel";

const [PALE, DEEP] = [0xc9ddb0, 0x2f4a1e];
const SWAP = "steps(1)";
/**
 * Shared by both rolls, so letters leave in the same rhythm as the next ones arrive.
 */
const ROLL = { by: CHAR, delay: 7 / 120 };

const rollIn = (y: number, from: number) =>
  enter("Roll in", { y, mask: 1 }, { ...ROLL, unit: 13, from, easing: "cubicBezier(0.1,0.4,0.1,1)" });
/**
 * Takes a positive distance and turns it round, so one `y` serves both rolls and a word leaves
 * upwards.
 */
const rollOut = (y: number, past: number) =>
  leave("Roll out", { y: -y, mask: 1 }, { ...ROLL, unit: 8, past, easing: "cubicBezier(0.35,0,0.2,0.95)" });

/**
 * The ink keys at 12 and 54 mirror those of `grounds`. Move one set without the other and the
 * words sink into the ground.
 */
const column = (word: TextSketch, stepY: number): TextSketch => ({
  ...word,
  ink: DEEP,
  inks: [
    [0, DEEP, SWAP],
    [12, PALE, SWAP],
    [54, DEEP],
  ],
  repeat: {
    ...{ direction: "Down", stepX: 0, stepY, gapX: 0, gapY: 0, offset: 0 },
    ...{ delay: 0.1, order: "Down" },
  },
});
const matchaWord: TextSketch = { chars: "Matcha", fontSize: 415, at: ["middle", 39.5] };

/** Words that roll over each other down the whole frame, each row a little behind the one above. */
export const matcha: ReelSketch = {
  type: {
    fontFamily: "Bricolage Grotesque",
    fontWeight: "500",
    leading: 1,
    letterSpacing: -0.055,
    textAlign: TextAlign.LEFT,
  },
  ground: PALE,
  grounds: [
    [0, PALE, SWAP],
    [12, DEEP, SWAP],
    [54, PALE],
  ],
  texts: [
    column({ ...matchaWord, moves: [rollOut(418.2, -66)] }, 347),
    column(
      {
        chars: "Sencha",
        fontSize: 415,
        at: ["middle", 43],
        moves: [rollIn(410.7, 6), rollOut(410.7, -24)],
      },
      345.9,
    ),
    column({ ...matchaWord, moves: [rollIn(418.2, 48)] }, 347),
  ],
};
