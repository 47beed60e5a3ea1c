/*
 * Types four names with a typewriter's rhythm and deletes them again, on cards that switch between
 * black and white. `item` serves the first three; the last is centred and written out.
 */
import { TextAlign } from "@document/world/core";
import { backspace, typeOn } from "../recipes";
import { baseline, card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

const [BLACK, WHITE] = [0x111111, 0xffffff];

/** The ground stands bare for one frame before the typing begins. */
const item = (chars: string, on: number, off: number): TextSketch => ({
  ...{ chars, fontSize: 195, textAlign: TextAlign.LEFT, at: [52, baseline(781)], from: 1 },
  moves: [typeOn(on, { caret: true }), backspace(off)],
});

/**
 * Deleting takes one step per letter: 7 for "Cortado", 6 for "Doppio", 10 for "Mono" and "chrome"
 * together. A new word needs a new count.
 */
export const monochrome: ReelSketch = {
  type: { fontFamily: "Inconsolata", fontWeight: "500", letterSpacing: -0.02 },
  cards: [
    card(50, BLACK, WHITE, item("Cortado", 19, 7)),
    card(50, WHITE, BLACK, item("Granita", 19, 7)),
    card(50, BLACK, WHITE, item("Doppio", 16, 6)),
    card(60, WHITE, BLACK, {
      ...{ chars: "Mono\nchrome", fontWeight: "700", fontSize: 113.9, leading: 0.7, textCase: 1 },
      at: MIDDLE,
      moves: [{ ...typeOn(20, { from: -1 }), name: "Appear character" }, backspace(10)],
    }),
  ],
};
