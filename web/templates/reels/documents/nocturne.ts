/*
 * Brings four phrases out of a blur letter by letter and fades each back as a whole.
 */
import { CHAR, enter, leave } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

const [NIGHT, MOON, GLOW] = [0x0e1230, 0xf2e4bd, 0xf08050];

const phrase = (chars: string, fontSize = 205): TextSketch => ({
  ...{ chars, fontSize, at: MIDDLE },
  moves: [
    enter("Come near", { opacity: 0, blur: 14 }, { by: CHAR, delay: 1 / 30, unit: 22 }),
    leave("Fade", { opacity: 0, blur: 10 }, { unit: 14 }),
  ],
});

/**
 * Three cards share the same night colours, so only the words seem to change; the last turns to a
 * warm ground for the date. All run 66.
 */
export const nocturne: ReelSketch = {
  type: { fontFamily: "Playfair Display", fontWeight: "400", leading: 1.05, letterSpacing: -0.015 },
  cards: [
    card(66, NIGHT, MOON, phrase("Nocturne", 270)),
    card(66, NIGHT, MOON, phrase("Six pieces\nfor piano")),
    card(66, NIGHT, MOON, phrase("played with\nthe lights off")),
    card(66, GLOW, NIGHT, phrase("Saturday,\nhalf past nine")),
  ],
};
