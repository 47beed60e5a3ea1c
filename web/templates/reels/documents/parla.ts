/*
 * Builds a reel of four greetings, one word to a card, that all move alike. Each letter starts
 * lower and tilted, springs upright into place and later leaves behind a mask.
 */
import { CHAR, enter, maskOut } from "../recipes";
import { card, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

/**
 * The ink of each of the first two cards becomes the ground of the next.
 */
const [CORAL, VIOLET, YELLOW, CREAM] = [0xe8482a, 0x2a1b4a, 0xffc94d, 0xfff3e2];

/**
 * Takes only the word, since size and face come from the reel's type. The moves do not depend on
 * the card's length, so the last card's 60 against 33 gives its word more time at rest.
 */
const greeting = (chars: string): TextSketch => ({
  ...{ chars, at: MIDDLE },
  moves: [
    enter(
      "Hop",
      { y: 220, rotation: 16, cut: 1 },
      { by: CHAR, delay: 2 / 30, unit: 15, from: -1, easing: "spring(0.35,500)" },
    ),
    maskOut(300, { by: CHAR, delay: 1 / 30, unit: 7 }),
  ],
});

/** Hello in one language after another. */
export const parla: ReelSketch = {
  type: { fontFamily: "Bricolage Grotesque", fontWeight: "800", fontSize: 420, letterSpacing: -0.04 },
  cards: [
    card(33, CORAL, VIOLET, greeting("Ciao")),
    card(33, VIOLET, YELLOW, greeting("Hola")),
    card(33, YELLOW, VIOLET, greeting("Salut")),
    card(60, CORAL, CREAM, greeting("Parla")),
  ],
};
