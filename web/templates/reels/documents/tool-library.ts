/*
 * Builds a reel of four cards, each naming one tool by letters that come and go behind a mask. Two
 * notices lie over all the cards, at the top and the bottom, and change their ink in step with the
 * cuts.
 */
import { TextAlign } from "@document/world/core";
import { CHAR, maskOut, maskUp } from "../recipes";
import { card, end, type ReelSketch, type TextSketch } from "../reel";

const [BLUE, PALE, ORANGE] = [0x1f3bff, 0xeef0ff, 0xd9480f];
/**
 * Makes the ink jump at its key, not blend.
 */
const SWAP = "steps(1)";

/**
 * All four use the same mask distance of 260, whatever their size.
 */
const tool = (chars: string, fontSize: number): TextSketch => ({
  ...{ chars, fontSize, at: [64, "middle"] },
  moves: [
    maskUp(260, { by: CHAR, delay: 2 / 30, unit: 20, from: -1 }),
    maskOut(260, { by: CHAR, delay: 1 / 30, unit: 12 }),
  ],
});
/**
 * The keys are card starts: 73 is the second and 2 * 73 = 146 the third. The fourth needs none, as
 * its ink is pale too. A change of card length must be carried over here.
 */
const notice = (chars: string, at: TextSketch["at"]): TextSketch => ({
  ...{ chars, at, fontSize: 72, leading: 1, letterSpacing: -0.035 },
  inks: [
    [0, PALE, SWAP],
    [73, BLUE, SWAP],
    [146, PALE],
  ],
});

export const toolLibrary: ReelSketch = {
  type: {
    ...{ fontFamily: "Space Grotesk", fontWeight: "700" },
    ...{ letterSpacing: -0.055, textAlign: TextAlign.LEFT },
  },
  cards: [
    card(73, BLUE, PALE, tool("Drill", 400)),
    card(73, PALE, BLUE, tool("Ladder", 290)),
    card(73, ORANGE, PALE, tool("Sander", 280)),
    card(73, BLUE, PALE, tool("Pliers", 340)),
  ],
  texts: [notice("Tool Library", [72, 72]), notice("Borrow it.\nBring it back.", [72, end(72)])],
};
