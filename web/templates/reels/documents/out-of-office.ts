/*
 * Builds a reel of three cards that spell out one phrase, a word to a card, with a small line of
 * text joining the last word. The first word crosses from left to right, the second shrinks
 * through its place, and the third rises by letters and then leaves to the right in reading order.
 * The small line starts later and has no departure, so it stays behind when the letters have gone.
 */
import { TextUnitOrder } from "@document/world/core";
import { CHAR, enter, leave, rise } from "../recipes";
import { card, end, MIDDLE, type ReelSketch } from "../reel";

/**
 * The first two cards swap the same two colours; the last takes a pair of its own.
 */
const [SAND, SEA, SUN, DUSK] = [0xffe3b8, 0x07697a, 0xff7a45, 0x062f38];
/**
 * Shared by the two departures to the right, so the first word and the last word's letters go off
 * with the same feel.
 */
const OFF = "cubicBezier(0.1,0.3,0.3,1)";

/** The last word's letters go home one by one. */
export const outOfOffice: ReelSketch = {
  type: { fontFamily: "Figtree", fontWeight: "800", fontSize: 470, letterSpacing: -0.03 },
  cards: [
    card(30, SAND, SEA, {
      ...{ chars: "Out", at: MIDDLE },
      moves: [
        enter("Slide right", { x: -900, cut: 1 }, { unit: 17, from: -1 }),
        leave("Leave right", { x: 1300 }, { unit: 12, easing: OFF }),
      ],
    }),
    card(24, SEA, SAND, {
      ...{ chars: "of", at: MIDDLE },
      moves: [enter("Zoom", { scale: 1.3 }, { unit: 16 }), leave("Scale", { scale: 0.7 }, { unit: 10 })],
    }),
    card(
      66,
      SUN,
      DUSK,
      {
        ...{ chars: "office", at: MIDDLE },
        moves: [
          rise(260, { by: CHAR, delay: 2 / 30, unit: 16, from: -1 }),
          leave(
            "Go home",
            { x: 1500 },
            { by: CHAR, order: TextUnitOrder.READING, delay: 2 / 30, unit: 12, easing: OFF },
          ),
        ],
      },
      {
        ...{
          chars: "Back on Monday",
          fontSize: 52,
          fontWeight: "700",
          letterSpacing: -0.02,
          at: ["middle", end(72)],
        },
        moves: [rise(50, { unit: 16, from: 8 })],
      },
    ),
  ],
};
