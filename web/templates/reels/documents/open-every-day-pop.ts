/*
 * Builds a reel of a single card on which three words pop in one below the other, each starting
 * later than the last, and then pop out.
 */
import { TextUnitOrder } from "@document/world/core";
import { pop, popOut } from "../recipes";
import { baseline, card, type ReelSketch, type TextSketch } from "../reel";

/**
 * One pair is enough, as the ground never changes.
 */
const [BLUE, YELLOW] = [0x1746ff, 0xffe14a];

/**
 * Here from is when the word itself starts on the card, while the -1 inside pop belongs to the
 * timing of its letters.
 */
const word = (chars: string, from: number, y: number): TextSketch => ({
  ...{ chars, from, at: ["middle", baseline(y)] },
  moves: [
    pop({ order: TextUnitOrder.READING, delay: 2 / 30, unit: 14, from: -1 }),
    popOut({ delay: 1 / 30, unit: 8 }),
  ],
});

/**
 * The baselines 500, 790 and 1080 lie 290 apart, closer than the type size of 330. Change the size
 * and these need to move with it.
 */
export const openEveryDayPop: ReelSketch = {
  type: { fontFamily: "Figtree", fontWeight: "900", fontSize: 330, letterSpacing: -0.02 },
  cards: [card(93, BLUE, YELLOW, word("Open", 0, 500), word("every", 12, 790), word("day", 26, 1080))],
};
