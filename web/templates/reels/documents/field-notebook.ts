/*
 * Writes two dated diary entries and a closing title as if by hand. `entry` returns two texts, the
 * date and the note, which are spread into `card` so that both share one ground and one length.
 */
import { TextAlign } from "@document/world/core";
import { EVEN, leaveUp, typeOn } from "../recipes";
import { card, end, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

const [PAPER, PINE, PENCIL] = [0xf4eedd, 0x24463a, 0xc94a2e];

/**
 * The note starts at 8 while the date's typing spans 10, so the two overlap a little. Only the
 * note has a move out; the date stays to the end of its card.
 */
const entry = (date: string, chars: string): TextSketch[] => [
  { chars: date, fontSize: 100, at: [84, 84], ink: PENCIL, moves: [typeOn(10, { easing: EVEN })] },
  {
    ...{ chars, fontSize: 260, leading: 0.92, at: [84, end(96)] },
    moves: [typeOn(34, { from: 8, easing: EVEN }), leaveUp(50, { unit: 8 })],
  },
];

export const fieldNotebook: ReelSketch = {
  type: { fontFamily: "Caveat", fontWeight: "600", letterSpacing: -0.01, textAlign: TextAlign.LEFT },
  cards: [
    card(64, PAPER, PINE, ...entry("14 May, on the marsh", "two herons,\none fish")),
    card(64, PAPER, PINE, ...entry("15 May, same place", "no herons.\nno fish either")),
    card(62, PINE, PAPER, {
      ...{ chars: "Field Notebook", fontSize: 250, at: MIDDLE, textAlign: TextAlign.CENTER },
      moves: [typeOn(26, { easing: EVEN }), leaveUp(50, { unit: 10 })],
    }),
  ],
};
