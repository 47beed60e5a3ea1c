/*
 * Builds a reel that shows three departures and then a two-line closing name. Each departure is a
 * pair of texts, a large time at the top and a place name set on a baseline below, made by one
 * helper and spread into its card. The time comes up letter by letter while the place slides in
 * from the right, and both leave to the left with the same distance, length and easing, so they go
 * as one.
 */
import { TextAlign } from "@document/world/core";
import { CHAR, enter, LINE, leave, maskUp } from "../recipes";
import { baseline, card, end, type ReelSketch, type TextSketch } from "../reel";

/**
 * The ink of the first card is the ground of the second, and the ink of the second is the ground
 * of the third.
 */
const [RED, SNOW, PINE] = [0xd3222a, 0xf4f5f2, 0x10302a];

/** A departure as a station's board shows it. */
const train = (time: string, place: string): TextSketch[] => [
  {
    ...{ chars: time, fontSize: 560, at: [64, 72] },
    moves: [
      maskUp(430, { by: CHAR, delay: 1 / 30, unit: 15, from: -1 }),
      leave("Leave left", { x: -1500 }, { unit: 10, easing: "cubicBezier(0.2,0.05,0.7,0.5)" }),
    ],
  },
  {
    ...{ chars: place, fontSize: 190, at: [72, baseline(1004)] },
    moves: [
      enter("Slide left", { x: 500, cut: 1 }, { unit: 18, from: 2 }),
      leave("Leave left", { x: -1500 }, { unit: 10, easing: "cubicBezier(0.2,0.05,0.7,0.5)" }),
    ],
  },
];

/**
 * The three departures share the length 37 because their moves are the same; the closing card runs
 * 56. Its text is placed from the lower edge by end(72), so its ink stops 72 above that edge
 * however tall the two lines are.
 */
export const northline: ReelSketch = {
  type: { fontFamily: "Oswald", fontWeight: "600", letterSpacing: -0.02, textAlign: TextAlign.LEFT },
  cards: [
    card(37, RED, SNOW, ...train("06:40", "Harbour")),
    card(37, SNOW, PINE, ...train("09:15", "High Pass")),
    card(37, PINE, SNOW, ...train("13:02", "Last lake")),
    card(56, RED, SNOW, {
      ...{ chars: "North\nline", fontSize: 500, leading: 0.98, textCase: 1, at: [64, end(72)] },
      moves: [
        enter("Slide left", { x: 700, cut: 1 }, { by: LINE, delay: 4 / 30, unit: 20, from: -1 }),
        leave("Leave left", { x: -1500 }, { by: LINE, delay: 2 / 30, unit: 10 }),
      ],
    }),
  ],
};
