/*
 * Describes a reel of four cards whose words turn in and out by the same pair of moves, the last
 * one slower. The cards last 34 + 34 + 34 + 64 frames, the catalogue's 166.
 */
import { TextUnitOrder } from "@document/world/core";
import { enter, leave, type Timing } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

const [SAND, BROWN, ORANGE] = [0xf2d7b6, 0x3b2416, 0xe5743a];
const ROLLING = "cubicBezier(0.2,0.8,0.6,0.9)";

/** Words pass like the faces of a turning cube. */
const turn = (comes: Timing, goes: Timing, easing = ROLLING) => [
  enter("Cube in", { rotationY: 90, perspective: 80, pivotZ: 0, cut: 1 }, { ...comes, easing }),
  leave(
    "Cube out",
    { rotationY: -90, perspective: 80, pivotZ: 0 },
    { ...goes, easing, order: TextUnitOrder.READING },
  ),
];
/**
 * Starting a frame early makes the entrance a frame longer, so it ends at 17 either way: 0 + 17 or
 * -1 + 18. With the 17 of the exit that fills the card's 34.
 */
const beat = (chars: string, first = -1): TextSketch => ({
  ...{ chars, at: MIDDLE },
  moves: turn({ unit: 17 - first, from: first }, { unit: 17 }),
});

export const drum: ReelSketch = {
  type: {
    fontFamily: "Schibsted Grotesk",
    fontWeight: "900",
    fontSize: 257,
    letterSpacing: -0.03,
    textCase: 1,
  },
  cards: [
    card(34, SAND, BROWN, beat("Snare", 0)),
    card(34, BROWN, SAND, beat("Crash")),
    card(34, SAND, BROWN, beat("Toms")),
    card(64, BROWN, ORANGE, {
      ...{ chars: "Drum", fontSize: 140.4, at: MIDDLE },
      moves: turn({ unit: 20, span: 30, from: -1 }, { unit: 19, span: 30 }, "cubicBezier(0.2,0.8,0.3,1)"),
    }),
  ],
};
