import { TextAlign } from "@engine/world/core";
import { CHAR, LINE, leaveUp, maskOut, maskUp, rise } from "../recipes";
import { card, end, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

const [ASPHALT, YELLOW, WHITE] = [0x1d1d1f, 0xffd02e, 0xf5f2ea];

const name = (): TextSketch => ({
  ...{ chars: "Kerb", fontSize: 560, letterSpacing: -0.05, at: MIDDLE },
  moves: [
    maskUp(420, { by: CHAR, delay: 3 / 30, unit: 22, from: -1 }),
    maskOut(420, { by: CHAR, delay: 2 / 30, unit: 14 }),
  ],
});
const line = (chars: string, fontSize: number): TextSketch => ({
  ...{ chars, fontSize, textAlign: TextAlign.LEFT, at: [72, end(72)] },
  moves: [
    rise(fontSize * 0.6, { by: LINE, delay: 4 / 30, unit: 20, from: -1 }),
    leaveUp(fontSize * 0.4, { unit: 14 }),
  ],
});

/** A street market, told from the pavement up. */
export const kerb: ReelSketch = {
  type: { fontFamily: "Schibsted Grotesk", fontWeight: "800", letterSpacing: -0.035 },
  cards: [
    card(60, ASPHALT, YELLOW, name()),
    card(54, YELLOW, ASPHALT, line("Supper is\non the street", 210)),
    card(
      66,
      ASPHALT,
      WHITE,
      {
        chars: "Tonight",
        fontSize: 72,
        letterSpacing: -0.02,
        textAlign: TextAlign.LEFT,
        at: [72, 72],
        ink: YELLOW,
      },
      {
        ...line("Pierogi", 290),
        words: [
          [0, "Arepas"],
          [16, "Tacos"],
          [31, "Laksa"],
          [46, "Pierogi"],
        ],
      },
    ),
    card(54, WHITE, ASPHALT, line("Thirty kitchens,\none long table", 160)),
    card(54, YELLOW, ASPHALT, line("Thursdays\nfrom five", 210)),
    card(66, ASPHALT, YELLOW, name()),
  ],
};
