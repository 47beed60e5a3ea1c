/*
 * Builds a reel of six titled cards, each with one text that enters and leaves in its own way, by
 * whole text, line, word or letter. One helper gives all texts the same box and names the card,
 * and another sets reading order on most of the departures. Distances, lengths and easings are
 * written out card by card, so one card can be retimed without touching the others.
 */
import { TextUnitOrder } from "@document/world/core";
import { CHAR, enter, GLIDE, LINE, leave, type Timing, WORD } from "../recipes";
import { type Card, card, type ReelSketch, type TextSketch } from "../reel";

/**
 * The pairs of ground and ink run brown, cream, sage and then repeat, so cards one and four look
 * alike, as do two and five, and three and six.
 */
const [BROWN, CREAM, SAGE] = [0x3a2618, 0xe9e2d3, 0x9aa58a];
/**
 * Reading order is a default here: the timing is spread after it, so an order given in the timing
 * would win.
 */
const inOrder = (timing: Timing) => ({ order: TextUnitOrder.READING, ...timing });

/**
 * The box stands after the spread text, so 1468 holds for every card even if a text names a box of
 * its own. The title is likewise set last, over anything that card returns.
 */
const section = (title: string, length: number, ground: number, ink: number, text: TextSketch): Card => ({
  ...card(length, ground, ink, { ...text, box: 1468 }),
  title,
});
/**
 * A number places the left edge of the text's box, not its ink, so -14 starts the box just outside
 * the frame. The height is worked out from the ink, which is centred.
 */
const at = [-14, "middle"] as const;

/**
 * Some arrivals and departures are longer together than their card: the first has 32 and 34 in a
 * length of 50, so the two moves overlap and scale and rise are seen at once. Lengthen or shorten
 * such a card with both in mind. In "Lines step" the text also sinks by 13 between 14 and 20, on
 * top of its moves. The closing card lists its departure before its arrival, unlike the others.
 */
export const oakIron: ReelSketch = {
  type: { fontFamily: "Velk", fontWeight: "500", letterSpacing: -0.02 },
  ground: 0x000000,
  frame: { Trim: undefined },
  cards: [
    section("Zoom and rise", 50, BROWN, CREAM, {
      ...{ chars: "OAK & IRON:\nFURNITURE MADE\nTO BE KEPT", fontSize: 113.2, at },
      moves: [
        enter("Custom", { scale: 1.25 }, { unit: 32, easing: GLIDE }),
        leave("Custom", { y: -150.7 }, inOrder({ unit: 34, easing: "cubicBezier(0,0.4,0.1,1)" })),
      ],
    }),
    section("Quote", 53, CREAM, BROWN, {
      ...{ chars: "“Measure it twice,\ncut it once.”", fontSize: 69.6, leading: 1.1, at },
      moves: [
        enter(
          "Custom by line",
          { y: 99.4 },
          { by: LINE, delay: 0.03, unit: 25, easing: "cubicBezier(0.1,0.6,0.5,1)" },
        ),
        leave("Custom", { y: -191.2 }, inOrder({ unit: 28, easing: "cubicBezier(0.1,0.4,0,1)" })),
      ],
    }),
    section("Slow lines", 68, SAGE, BROWN, {
      ...{ chars: "SAWN\nBY HAND\nBUILT\nSLOWLY", fontSize: 210.3, leading: 0.82, at },
      moves: [
        enter(
          "Custom by line",
          { y: 29.1, cut: 1 },
          { by: LINE, delay: 0.3, unit: 23, from: 1, easing: "cubicBezier(0.2,0.2,0.1,1)" },
        ),
        leave("Custom", { scale: 0.64 }, inOrder({ unit: 35 })),
      ],
    }),
    section("Zoom and settle", 27, BROWN, CREAM, {
      ...{ chars: "NO GLUE, NO RUSH", fontSize: 100.9, leading: 1, at },
      moves: [
        enter("Custom", { scale: 1.1 }, { unit: 18, easing: "cubicBezier(0.15,0.8,0.6,1)" }),
        leave(
          "Custom by word",
          { x: 35.2, cut: 1 },
          inOrder({ by: WORD, delay: 0.1, unit: 7, easing: "cubicBezier(0,0.2,0.4,1)" }),
        ),
      ],
    }),
    section("Lines step", 25, CREAM, BROWN, {
      ...{ chars: "Made to last,\nthen longer.", fontSize: 136.1, leading: 0.85, at },
      goes: {
        y: [
          [14, 0, "cubicBezier(0.8,0,0.1,1)"],
          [20, 13],
        ],
      },
      moves: [
        enter(
          "Custom by line",
          { x: -68.8 },
          { by: LINE, delay: 0.01, unit: 15, easing: "cubicBezier(0.1,0.8,0.6,1)" },
        ),
        leave(
          "Custom by line",
          { y: -8.4 },
          { by: LINE, delay: 0.03, unit: 4, easing: "cubicBezier(0.1,0.3,0.2,0.9)" },
        ),
      ],
    }),
    section("Closing", 36, SAGE, BROWN, {
      ...{ chars: "OAK & IRON", fontSize: 213.4, leading: 1, at },
      moves: [
        // The letters rise within the name that shrinks.
        leave("Custom", { scale: 0.8 }, inOrder({ unit: 32, easing: GLIDE })),
        enter(
          "Custom by character",
          { y: 38.2, cut: 1 },
          { by: CHAR, delay: 0.0375, unit: 10, easing: "cubicBezier(0.04,0.35,0.04,1)" },
        ),
      ],
    }),
  ],
};
