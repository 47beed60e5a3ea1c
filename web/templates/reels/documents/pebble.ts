/*
 * Builds a reel of four words that pop in and out letter by letter on two colours that trade
 * places from card to card.
 */
import { TextUnitOrder } from "@document/world/core";
import { pop, popOut, type Timing } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

const [PINK, BLUE] = [0xffc9de, 0x3d2bff];

/**
 * The arrival's timing is spread after the delay of 0.1 and could replace it, though none of the
 * four cards does. The last argument is the length of the departure.
 */
const word = (chars: string, comes: Timing, unit: number): TextSketch => ({
  ...{ chars, at: MIDDLE },
  moves: [pop({ delay: 0.1, ...comes }), popOut({ delay: 1 / 30, unit })],
});

/**
 * The longest word leaves with the shortest unit, 5, against 11 to 13 for the others.
 */
export const pebble: ReelSketch = {
  type: { fontFamily: "Nunito", fontWeight: "900", fontSize: 304, letterSpacing: -0.03 },
  cards: [
    card(35, PINK, BLUE, word("Toss", { unit: 14 }, 13)),
    card(41, BLUE, PINK, word("Bounce", { unit: 15, from: -1 }, 11)),
    card(38, PINK, BLUE, word("Plonk", { unit: 15, from: -1 }, 12)),
    card(52, BLUE, PINK, word("Pebble", { unit: 17, from: -1, order: TextUnitOrder.READING }, 5)),
  ],
};
