/*
 * Types one sentence word by word on a single card, then lifts it away.
 */
import { TextAlign } from "@document/world/core";
import { EVEN, leaveUp, typeOn, WORD } from "../recipes";
import { card, type ReelSketch } from "../reel";

/**
 * `name` follows the spread so that it replaces the one from `typeOn`. Typing spans 63 of the
 * card's 109, which leaves time to read.
 */
export const goodIdeas: ReelSketch = {
  type: {
    ...{ fontFamily: "Figtree", fontWeight: "800", fontSize: 222 },
    ...{ letterSpacing: -0.035, textAlign: TextAlign.LEFT },
  },
  cards: [
    card(109, 0xffd84d, 0x17130a, {
      ...{ chars: "Good\nideas\ncome one\nword at\na time.", at: [72, "middle"] },
      moves: [{ ...typeOn(63, { by: WORD, easing: EVEN }), name: "Appear word" }, leaveUp(120, { unit: 14 })],
    }),
  ],
};
