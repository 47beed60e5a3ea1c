/*
 * Opens and closes on the same huge name and sets the programme between them, 354 in all. `name`
 * moves letters behind a mask, and `line` moves whole lines from the lower left corner. The middle
 * card swaps its word in place, under a label that doesn't move.
 */
import { TextAlign } from "@document/world/core";
import { CHAR, LINE, leaveUp, maskOut, maskUp, rise } from "../recipes";
import { card, end, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

const [RED, BLACK, CREAM] = [0xf4471b, 0x14110f, 0xfbe8d8];

const name = (): TextSketch => ({
  ...{ chars: "Kerb", fontSize: 740, at: MIDDLE },
  moves: [
    maskUp(640, { by: CHAR, delay: 3 / 30, unit: 22, from: -1 }),
    maskOut(640, { by: CHAR, delay: 2 / 30, unit: 14 }),
  ],
});
/**
 * Travel scales with the type: at size 318 the lines rise 190.8 and leave by 95.4, so large and
 * small cards seem to move alike. In the word-swapping card the last entry of `words`, at 46,
 * matches `chars`, which leaves "Heist" standing for the final 20 of 66.
 */
const line = (chars: string, fontSize: number): TextSketch => ({
  ...{ chars, fontSize, textAlign: TextAlign.LEFT, at: [72, end(72)] },
  moves: [
    rise(fontSize * 0.6, { by: LINE, delay: 4 / 30, unit: 20, from: -1 }),
    leaveUp(fontSize * 0.3, { unit: 14 }),
  ],
});

/** A film festival on the street. */
export const kerb: ReelSketch = {
  type: { fontFamily: "Anton", fontWeight: "400", leading: 1.06, textCase: 1 },
  cards: [
    card(60, RED, BLACK, name()),
    card(54, BLACK, CREAM, line("Films on\nthe street", 318)),
    card(
      66,
      CREAM,
      BLACK,
      { chars: "Tonight", fontSize: 110, textAlign: TextAlign.LEFT, at: [72, 72], ink: RED },
      {
        ...line("Heist", 352),
        words: [
          [0, "Noir"],
          [16, "Romance"],
          [31, "Western"],
          [46, "Heist"],
        ],
      },
    ),
    card(54, BLACK, RED, line("Bring\na chair", 430)),
    card(54, RED, CREAM, line("Thursdays\nat dusk", 300)),
    card(66, RED, BLACK, name()),
  ],
};
