/*
 * Stacks three words one after another while the ground changes under them. The cards carry only
 * colours; the words are texts of the reel, so they can outlast the card they start on.
 */
import { TextAlign } from "@document/world/core";
import { leaveUp, rise } from "../recipes";
import { baseline, card, type ReelSketch, type TextSketch } from "../reel";

const [CREAM, RED, BLACK] = [0xf4efe4, 0xf0402a, 0x161412];
const SWAP = "steps(1)";

/** Each word takes its line and stays; the colours change with the next. */
const word = (chars: string, from: number, y: number): TextSketch => ({
  ...{ chars, from, at: [64, baseline(y)], ink: CREAM },
  ...(from === 0 && {
    inks: [
      [0, BLACK, SWAP],
      [46, CREAM],
    ],
  }),
  moves: [rise(190, { unit: 20, from: -1 }), leaveUp(90, { unit: 14 })],
});

/**
 * Starts 0, 46 and 92 are the card starts, and the baselines lie 329 apart. The first word needs
 * its black ink until 46, since cream would vanish on the first ground.
 */
export const makeGoodWork: ReelSketch = {
  type: {
    ...{ fontFamily: "Epilogue", fontWeight: "800", fontSize: 360 },
    ...{ letterSpacing: -0.045, textAlign: TextAlign.LEFT },
  },
  cards: [card(46, CREAM, BLACK), card(46, RED, CREAM), card(109, BLACK, CREAM)],
  texts: [word("Make", 0, 336), word("good", 46, 665), word("work.", 92, 994)],
};
