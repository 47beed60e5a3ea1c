/*
 * Sets four short notes in serif type, with slate and dawn trading places. Lines rise one after
 * another, and the whole note then lifts away.
 */
import { TextAlign } from "@document/world/core";
import { LINE, leaveUp, rise } from "../recipes";
import { card, end, type ReelSketch, type TextSketch } from "../reel";

const [DAWN, SLATE] = [0xf9dfcf, 0x22313f];

/**
 * Only the first note uses the default 172, as it has four lines. The closing card overrides `at`
 * after the spread to sit at the bottom.
 */
const note = (chars: string, fontSize = 172): TextSketch => ({
  ...{ chars, fontSize, at: [72, 84] },
  moves: [rise(70, { by: LINE, delay: 5 / 30, unit: 22, from: -1 }), leaveUp(60, { unit: 12 })],
});

/** A letter that comes with the morning. */
export const morrow: ReelSketch = {
  type: {
    ...{ fontFamily: "Source Serif 4", fontWeight: "500" },
    ...{ leading: 0.98, letterSpacing: -0.03, textAlign: TextAlign.LEFT },
  },
  cards: [
    card(55, SLATE, DAWN, note("The news,\nafter\na night’s\nsleep.")),
    card(55, DAWN, SLATE, note("Five\nstories.\nNo feed.", 230)),
    card(55, SLATE, DAWN, note("Each\nmorning\nat seven.", 215)),
    card(58, DAWN, SLATE, { ...note("Morrow", 246), at: [66, end(84)] }),
  ],
};
