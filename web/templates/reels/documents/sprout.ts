/*
 * Builds a reel of five cards, each with a word whose letters spring up in reading order from the
 * baseline and later leave upwards one by one. The arrival is a ready-made pop with its origin and
 * easing replaced, and it is renamed after the spread so that the new name wins.
 */
import { TextAnimatorOrigin, TextUnitOrder } from "@document/world/core";
import { CHAR, leaveUp, pop } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

/**
 * Soil is the ink on four cards and the ground on the first.
 */
const [SOIL, LEAF, SKY, SUN, CREAM] = [0x4a2d1b, 0x86d95f, 0xbfe5fb, 0xffd23e, 0xfff6df];

/** Letters that grow out of the line that they stand on. */
const grown = (chars: string, fontSize = 440): TextSketch => ({
  ...{ chars, fontSize, at: MIDDLE },
  moves: [
    {
      ...pop({
        ...{ order: TextUnitOrder.READING, delay: 4 / 30, unit: 20, from: -1 },
        ...{ origin: TextAnimatorOrigin.BASELINE, easing: "spring(0.3,700)" },
      }),
      name: "Grow",
    },
    leaveUp(120, { by: CHAR, delay: 1 / 30, unit: 10 }),
  ],
});

/**
 * All cards last 60, so the words keep one rhythm. The last word is the longest and takes 410
 * instead of the default 440.
 */
export const sprout: ReelSketch = {
  type: { fontFamily: "Figtree", fontWeight: "800", letterSpacing: -0.03 },
  cards: [
    card(60, SOIL, CREAM, grown("Seed")),
    card(60, CREAM, SOIL, grown("Soil")),
    card(60, SKY, SOIL, grown("Rain")),
    card(60, SUN, SOIL, grown("Sun")),
    card(60, LEAF, SOIL, grown("Sprout", 410)),
  ],
};
