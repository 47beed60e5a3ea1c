/*
 * Presents a typeface in four cards, beginning with a full specimen that moves out and ending with
 * the same specimen moving in. `byLine` shapes the motion by line, and two captions run above all
 * the cards. Every card then passes through `untitled`.
 */
import { TextAlign, TextUnitOrder } from "@document/world/core";
import { enter, LINE, leave, type Timing } from "../recipes";
import { type Card, card, end, type ReelSketch, type TextSketch } from "../reel";

const [RED, CREAM, BROWN] = [0xff2900, 0xfef4e7, 0x35130c];
/**
 * The line breaks are part of the layout: each alphabet is split into halves of 13 letters.
 */
const SPECIMEN = "Montra Plain\nABCDEFGHIJKLM\nNOPQRSTUVWXYZ\nabcdefghijklm\nnopqrstuvwxyz\n0123456789";

/**
 * `make` is either `enter` or `leave`, so both directions share one name and cut. `timing` is
 * spread last, which lets `mono` replace the easing.
 */
const byLine = (make: typeof enter, y: number, timing: Timing) =>
  make("Custom by line", { y, cut: 1 }, { by: LINE, easing: "cubicBezier(0.001,0,0,1)", ...timing });
const specimen: TextSketch = { chars: SPECIMEN, fontWeight: "500", fontSize: 144.5, at: [34, end(34)] };
const mono = { easing: "cubicBezier(0,0.4,0.2,1)" };

/**
 * Colour changes fall on the card starts: 30, 30 + 45 = 75, 75 + 45 = 120.
 */
const caption = (chars: string, x: number): TextSketch => ({
  ...{ fontFamily: "Velk Mono", fontWeight: "400", fontSize: 21.5, leading: 0, letterSpacing: 0 },
  ...{ chars, at: [x, 34], textCase: 1, verticalTrim: 0, ink: RED },
  inks: [
    [30, BROWN, "steps(1)"],
    [75, RED, "steps(1)"],
    [120, BROWN],
  ],
});

/**
 * Copies the card and overrides its title, leaving the one passed in as it was.
 */
const untitled = (section: Card): Card => ({ ...section, title: "" });

export const montra: ReelSketch = {
  type: { fontFamily: "Velk", textAlign: TextAlign.LEFT, letterSpacing: -0.04 },
  cards: [
    card(30, RED, BROWN, {
      ...specimen,
      moves: [byLine(leave, -55.2, { delay: 0.08, unit: 20, overlap: 0.5 })],
    }),
    card(45, CREAM, BROWN, {
      ...{ chars: "Montra\nMedium", fontWeight: "450", fontSize: 250, leading: 0.8, at: [34, 142] },
      moves: [
        byLine(enter, 170.4, { delay: 0.1, unit: 28, from: -1 }),
        byLine(leave, 170, { delay: 0.05, unit: 18, order: TextUnitOrder.READING }),
      ],
    }),
    card(45, BROWN, RED, {
      ...{ fontFamily: "Velk Mono", fontWeight: "400", fontSize: 176, leading: 1, textCase: 1 },
      ...{ chars: "Drawn to\nbe read", at: [34, end(34)], box: 1371 },
      moves: [
        byLine(enter, -170, { ...mono, delay: 0.05, unit: 21, from: -1, order: TextUnitOrder.REVERSED }),
        byLine(leave, -100, { ...mono, delay: 0.08, unit: 28, overlap: 0.5 }),
      ],
    }),
    card(30, RED, BROWN, {
      ...specimen,
      moves: [byLine(enter, 55.1, { delay: 0.08, unit: 20, overlap: 0.5 })],
    }),
  ].map(untitled),
  texts: [caption("Montra\nType specimen", 34), caption("Nine weights\nOne skeleton", 534)],
};
