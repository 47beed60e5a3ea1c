/*
 * Builds a reel of three cards that count down to a start, each word zooming in and shrinking
 * away, in colours written beside it.
 */
import { enter, leave } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

/**
 * A scale above 1 makes the word begin too large and settle to its size; the departure ends at
 * 0.86 of it.
 */
const lights = (chars: string, fontSize: number, scale: number): TextSketch => ({
  ...{ chars, fontSize, at: MIDDLE },
  moves: [enter("Zoom", { scale, cut: 1 }, { unit: 16 }), leave("Scale", { scale: 0.86 }, { unit: 14 })],
});

/**
 * The last word starts at 3 times its size, the others at 1.25.
 */
export const readySetGo: ReelSketch = {
  type: { fontFamily: "Epilogue", fontWeight: "900", letterSpacing: -0.045 },
  cards: [
    card(38, 0xe5262c, 0xffe9e2, lights("Ready", 330, 1.25)),
    card(34, 0xffb400, 0x2a1b00, lights("Set", 520, 1.25)),
    card(51, 0x0b8f47, 0xf2fff4, lights("Go!", 600, 3)),
  ],
};
