/*
 * Builds a reel of four cards, three with a short title that comes and goes by letters and one
 * with three lines that do so line by line. A helper makes the titles from size, mask distance and
 * timing, and uses the same distance and order both ways.
 */
import { TextUnitOrder } from "@document/world/core";
import { CHAR, LINE, maskOut, maskUp } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

/**
 * The two colours trade places at every cut.
 */
const [RED, WHITE] = [0xb80c09, 0xfbf5f3];

/** A name that comes and goes letter by letter. */
const bill = (
  chars: string,
  fontSize: number,
  y: number,
  unit: number,
  from: number,
  order?: TextUnitOrder,
) =>
  ({
    ...{ chars, fontSize, at: MIDDLE },
    moves: [
      maskUp(y, { by: CHAR, delay: 2 / 30, unit, from, ...(order && { order }) }),
      maskOut(y, { by: CHAR, delay: 1 / 30, unit: 17, ...(order && { order }) }),
    ],
  }) as TextSketch;

/**
 * The mask distance goes with the type size, at roughly 0.7 to 0.76 of it: 205.7 for 272.2 on the
 * first card. Change one and the other should follow. Only the second card passes an order, from
 * the centre out; without one, the recipes get no order at all.
 */
export const ticket: ReelSketch = {
  type: { fontFamily: "EB Garamond", fontWeight: "500", letterSpacing: -0.02 },
  cards: [
    card(46, RED, WHITE, bill("Act One", 272.2, 205.7, 21, 0)),
    card(51, WHITE, RED, bill("Mirage", 280.2, 208.5, 22, -1, TextUnitOrder.CENTER_OUT)),
    card(46, RED, WHITE, bill("Act Two", 265.1, 194.1, 22, -1)),
    card(66, WHITE, RED, {
      ...{ chars: "Doors\nopen\ntonight", fontSize: 257.4, at: MIDDLE },
      moves: [
        maskUp(183.5, { by: LINE, delay: 6 / 30, unit: 24, from: -1 }),
        maskOut(183.5, { by: LINE, delay: 3 / 30, unit: 19, past: 1 }),
      ],
    }),
  ],
};
