/*
 * Flips through thirteen letter pairs at one fixed spot, while two small captions stay put below
 * them.
 */
import { TextAlign } from "@document/world/core";
import { baseline, type ReelSketch } from "../reel";

const BLUE = 0x2b2bff;
/**
 * Each pair starts where the one before ends: place 0 runs from 0 to 7, and place 12 from 84 to
 * 91, the end of the last pair.
 */
const SHOWN = 7;
const caption = {
  ...{ fontFamily: "Velk", fontWeight: "500", fontSize: 22.95, leading: 1, ink: BLUE },
};

/** A flip book of letter pairs. */
export const glyphs: ReelSketch = {
  type: { fontFamily: "Lora", fontWeight: "400", textAlign: TextAlign.LEFT },
  ground: 0xf2f2f2,
  texts: [
    ..."ACEGIKMOQSUWZ".split("").map((letter, place) => ({
      ...{ chars: letter + letter.toLowerCase(), at: [43.12, 92.5] as const, ink: BLUE },
      ...{ fontSize: 533.57, leading: 1, letterSpacing: -0.041, verticalTrim: 0 },
      ...{ from: SHOWN * place, length: SHOWN },
    })),
    { ...caption, chars: "Glyphs", at: [48, baseline(1410)] },
    { ...caption, chars: "Lora Regular", at: [267, baseline(1410)] },
  ],
};
