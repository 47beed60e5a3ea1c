/*
 * Builds a reel of six cards, each with one very large sign or word that grows slowly for as long
 * as it is shown. Two small captions belong to the reel instead of a card, so they stay through
 * all cuts. Their ink, and the words of the lower one, change by keys counted from the reel's
 * start.
 */
import { TextAlign } from "@document/world/core";
import { EVEN, enter } from "../recipes";
import { card, end, MIDDLE, type ReelSketch, type TextSketch } from "../reel";

/**
 * Caption ink follows the ground: dark on paper, light on red and on the dark card.
 */
const [PAPER, INK, RED] = [0xf1eee7, 0x121212, 0xe1251b];
/**
 * Holds a value until the next key, so the ink jumps at the cut instead of blending.
 */
const SWAP = "steps(1)";
/**
 * Both the length of a card and the step between caption keys. The third card starts at 2 * 44 =
 * 88, exactly where the third ink key lies.
 */
const SHOWN = 44;

/** One letter, so large that its drawing shows. */
const letter = (chars: string, fontSize: number): TextSketch => ({
  ...{ chars, fontSize, at: MIDDLE },
  moves: [enter("Drift", { scale: 0.93 }, { unit: SHOWN, easing: EVEN })],
});
/**
 * The six keys match the six cards; a card added or moved needs its key here too.
 */
const caption = (chars: string, at: TextSketch["at"]): TextSketch => ({
  ...{ chars, at, fontFamily: "Inter Tight", fontWeight: "500", fontSize: 36, letterSpacing: -0.01 },
  textAlign: TextAlign.LEFT,
  inks: [
    [0, INK, SWAP],
    [SHOWN, PAPER, SWAP],
    [2 * SHOWN, INK, SWAP],
    [3 * SHOWN, PAPER, SWAP],
    [4 * SHOWN, INK, SWAP],
    [5 * SHOWN, PAPER],
  ],
});
/**
 * One name for each card, in card order: the fourth is shown from 3 * 44 = 132.
 */
const NAMES = ["Capital R", "Ampersand", "Small g", "Question mark", "Figures", "Specimen"];

/**
 * The lower caption's words replace its starting text from the first key on.
 */
export const specimen: ReelSketch = {
  type: { fontFamily: "Playfair Display", fontWeight: "400", letterSpacing: -0.02 },
  cards: [
    card(SHOWN, PAPER, INK, letter("R", 1150)),
    card(SHOWN, RED, PAPER, letter("&", 1050)),
    card(SHOWN, PAPER, INK, letter("g", 1350)),
    card(SHOWN, INK, PAPER, letter("?", 1200)),
    card(SHOWN, PAPER, RED, letter("27", 900)),
    card(SHOWN, RED, PAPER, letter("Specimen", 218)),
  ],
  texts: [
    caption("Playfair Display", [72, 72]),
    { ...caption("Specimen", [72, end(72)]), words: NAMES.map((name, place) => [place * SHOWN, name]) },
  ],
};
