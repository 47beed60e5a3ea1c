/*
 * Describes a reel of a single card, on which a name and a heading stand while four words are
 * typed and removed below them, one after another in the same place.
 */
import { TextAlign } from "@document/world/core";
import { EVEN, typeOn } from "../recipes";
import { baseline, card, type Place, type ReelSketch, type TextSketch } from "../reel";

/**
 * The shared type names no family, so each text brings one.
 */
const SERIF = { fontFamily: "Source Serif 4", fontWeight: "400", letterSpacing: -0.01 };
const caret = { caret: true, easing: EVEN };

/** Typed on, read, and typed away again. */
const bake = (place: number, chars: string, y: Place): TextSketch => ({
  ...{ ...SERIF, chars, at: [90, y], box: 990, from: 60 * place, length: 60 },
  moves: [typeOn(21, { ...caret, from: 6 }), { ...typeOn(14, { ...caret, past: -6 }), isExit: true }],
});

/**
 * Each word has 60 frames, starting at 0, 60, 120 and 180, which fills the 240. Baselines lie 159
 * apart, the size of 150 times the leading of 1.06.
 */
export const crumb: ReelSketch = {
  type: { fontSize: 150, leading: 1.06, textAlign: TextAlign.LEFT },
  ground: 0x000000,
  cards: [
    {
      ...card(
        240,
        0xf4ecdc,
        0x2b1a10,
        {
          ...{ fontFamily: "Figtree", fontWeight: "700", letterSpacing: -0.03 },
          ...{ chars: "Crumb", at: [90, baseline(190)], box: 990 },
        },
        { ...SERIF, chars: "Fresh today:", at: [90, baseline(349)], box: 990 },
        bake(0, "Sourdough", baseline(508)),
        bake(1, "Brioche", baseline(508)),
        bake(2, "Focaccia", baseline(508)),
        bake(3, "Scone", baseline(508)),
      ),
      title: "Fresh today",
    },
  ],
};
