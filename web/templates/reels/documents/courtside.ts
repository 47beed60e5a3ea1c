/*
 * Describes a reel of four cards: three single words that cross the middle in turn, then the name
 * in two lines. The cards last 38 + 38 + 38 + 48 frames, the 162 that the catalogue states, so a
 * change of one needs the other.
 */
import { enter, LINE, leave } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

const [GREEN, YELLOW] = [0x0e3f2b, 0xe4ff2a];

/** Over the court, as a ball goes: in from one side, out at the other. */
const shot = (chars: string, from: number, to: number, unit: number, first: number): TextSketch => {
  // Both names follow the sign of `from` alone: Serve starts at 558.1 and goes left throughout.
  // `to` therefore needs the opposite sign.
  const [back, on] = from > 0 ? ["left", "left"] : ["right", "right"];
  return {
    ...{ chars, at: MIDDLE },
    moves: [
      enter(`Slide ${back}`, { x: from, cut: 1 }, { delay: 0.1, unit, from: first }),
      leave(`Leave ${on}`, { x: to }, { unit: 14, span: 24 }),
    ],
  };
};

export const courtside: ReelSketch = {
  type: {
    fontFamily: "Archivo Narrow",
    fontWeight: "700",
    fontSize: 310.6,
    letterSpacing: -0.01,
    textCase: 1,
  },
  cards: [
    card(38, YELLOW, GREEN, shot("Serve", 558.1, -627.8, 22, 0)),
    card(38, GREEN, YELLOW, shot("Volley", -497, 559.1, 23, -1)),
    card(38, YELLOW, GREEN, shot("Smash", 581.6, -654.3, 23, -1)),
    card(48, GREEN, YELLOW, {
      ...{ chars: "Courtside\nTennis club", fontSize: 228, leading: 0.8, at: MIDDLE },
      moves: [
        enter(
          "Slide right",
          { x: -273.1, alternate: 1, cut: 1 },
          { by: LINE, delay: 2 / 15, unit: 25, from: -1 },
        ),
        leave("Text", { x: -100, rows: 1 }, { by: LINE, delay: 0.05, unit: 13 }),
      ],
    }),
  ],
};
