/*
 * Builds a reel of five cards, each 50 long, that show a name, single words, a claim and a year in
 * turn. A local helper lays each text in a wide box, gives it the arrival it is handed and adds
 * one departure that all cards share. The cards therefore differ in words, colours, size and
 * entry, but end alike.
 */
import { TextAlign, TextUnitOrder } from "@document/world/core";
import { CHAR, EVEN, enter, GLIDE, LINE, leave, type Recipe, typeOn } from "../recipes";
import { type Card, card, type ReelSketch, type TextSketch } from "../reel";

const [GREEN, WHITE, BLACK, BRIGHT] = [0x0b6b57, 0xe8eee6, 0x141414, 0x19b894];

/**
 * A negative y moves the text up, here by 110 as it leaves. A change here alters the end of all
 * five cards.
 */
const LIFT = leave("Custom", { y: -110 }, { unit: 8, order: TextUnitOrder.READING });
/**
 * The default box stands before the spread text, so a text can bring its own, as the typed name
 * does with 1370. The moves stand after it and replace any that the text carries.
 */
const section = (title: string, ground: number, ink: number, text: TextSketch, comes: Recipe): Card => ({
  ...card(50, ground, ink, { box: 1440, ...text, moves: [comes, LIFT] }),
  title,
});
/**
 * A positive y starts the text below its place: up(70) begins 70 lower and glides up to rest.
 */
const up = (y: number) => enter("Custom", { y }, { unit: 14, easing: GLIDE });
/**
 * Without "as const" this would widen to a list of strings and numbers and no longer pass as a
 * pair of places.
 */
const at = [0, "middle"] as const;

/**
 * In the word swap the keys 0, 16 and 32 leave the last word 18 of the card's 50, and chars
 * repeats that word.
 */
export const nordSailmakers: ReelSketch = {
  type: { fontFamily: "Velk", fontWeight: "700", letterSpacing: -0.02 },
  ground: 0x000000,
  cards: [
    section(
      "Typed name",
      GREEN,
      WHITE,
      {
        ...{
          chars: "NORD SAILMAKERS",
          fontSize: 134.3,
          textAlign: TextAlign.LEFT,
          at: [70, "middle"],
          box: 1370,
        },
        goes: {
          y: [
            [0, 108.6, GLIDE],
            [13, 0],
          ],
        },
      },
      { ...typeOn(30, { easing: EVEN }), name: "Appear character" },
    ),
    section("One word", BLACK, WHITE, { chars: "SAILS", fontSize: 415.2, at }, up(70)),
    section(
      "Word swap",
      WHITE,
      GREEN,
      {
        ...{ chars: "FLOWN", fontSize: 333, at },
        words: [
          [0, "CUT"],
          [16, "SEWN"],
          [32, "FLOWN"],
        ],
      },
      up(70),
    ),
    section(
      "Three lines",
      BLACK,
      BRIGHT,
      {
        ...{ chars: "EVERY SAIL WE MAKE\nIS CUT BY HAND IN A\nLOFT ABOVE THE OLD PORT", fontSize: 87.7, at },
        leading: 0.96,
      },
      enter("Custom by line", { y: 60, cut: 1 }, { by: LINE, delay: 0.1, unit: 12, from: -1, easing: GLIDE }),
    ),
    section(
      "Year",
      WHITE,
      GREEN,
      { chars: "1987", fontSize: 581.2, leading: 0.8, at },
      enter(
        "Custom by character",
        { y: 80, cut: 1 },
        { by: CHAR, delay: 0.1, unit: 10, from: -1, easing: GLIDE },
      ),
    ),
  ],
};
