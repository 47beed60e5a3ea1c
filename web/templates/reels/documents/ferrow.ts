/*
 * Folds three short phrases up line by line, each with `bent`, which pairs the entrance with a
 * shared way out. The brand card adds a small strapline near the bottom edge with moves of its
 * own.
 */
import { TextAnimatorOrigin } from "@document/world/core";
import { enter, LINE, leaveUp, rise } from "../recipes";
import { card, end, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

const [RUST, BONE, IRON] = [0xc4481a, 0xf1e8db, 0x211d1b];

/** Lines that are folded up like a bar on the anvil. */
const bent = (chars: string, fontSize: number): TextSketch => ({
  ...{ chars, fontSize, at: MIDDLE },
  moves: [
    enter(
      "Fold up",
      { rotationX: -80, perspective: 30, y: 60, cut: 1 },
      { by: LINE, delay: 4 / 30, unit: 18, from: -1, origin: TextAnimatorOrigin.BASELINE },
    ),
    leaveUp(80, { unit: 12 }),
  ],
});

/**
 * The last card runs 75 against 38 for the others, as its strapline starts at 12, after the big
 * word, and still has to be read.
 */
export const ferrow: ReelSketch = {
  type: { fontFamily: "Roboto Slab", fontWeight: "800", letterSpacing: -0.02 },
  cards: [
    card(38, IRON, RUST, bent("Bent\nhot", 330)),
    card(38, RUST, BONE, bent("Left\nto cool", 250)),
    card(75, BONE, IRON, bent("Ferrow", 260), {
      ...{ chars: "Gates, rails and good hooks", fontSize: 46, fontWeight: "500", letterSpacing: -0.01 },
      at: ["middle", end(90)],
      moves: [rise(46, { unit: 16, from: 12 }), leaveUp(80, { unit: 12 })],
    }),
  ],
};
