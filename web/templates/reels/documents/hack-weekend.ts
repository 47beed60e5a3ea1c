/*
 * Types four phrases with a caret and deletes each again, one to a card, while two notes stay in
 * the corners throughout. The notes belong to the reel and not to a card, so their colour is keyed
 * by hand.
 */
import { TextAlign } from "@document/world/core";
import { backspace, EVEN, typeOn } from "../recipes";
import { baseline, card, end, type ReelSketch, type TextSketch } from "../reel";

const [SCREEN, GREEN] = [0x10120c, 0xd2ff3c];

/**
 * Spaces don't count towards the time: "48 hours" has 7 letters, so it types over 14 and is
 * deleted over 7, twice as fast.
 */
const typed = (chars: string): TextSketch => ({
  ...{ chars, at: [72, baseline(590)] },
  moves: [
    typeOn(2 * chars.replace(/\s/g, "").length, { caret: true, from: 5, easing: EVEN }),
    backspace(chars.replace(/\s/g, "").length, { caret: true, past: -3 }),
  ],
});
/**
 * The colour jumps at 180, after three cards of 60, just as the ground turns green and green ink
 * would vanish.
 */
const note = (chars: string, at: TextSketch["at"]): TextSketch => ({
  ...{ chars, at, fontSize: 42, letterSpacing: 0 },
  inks: [
    [0, GREEN, "steps(1)"],
    [180, SCREEN],
  ],
});

export const hackWeekend: ReelSketch = {
  type: {
    ...{ fontFamily: "Velk Mono", fontWeight: "500", fontSize: 190 },
    ...{ letterSpacing: -0.05, textAlign: TextAlign.LEFT },
  },
  cards: [
    card(60, SCREEN, GREEN, typed("48 hours")),
    card(60, SCREEN, GREEN, typed("One idea")),
    card(60, SCREEN, GREEN, typed("No slides")),
    card(63, GREEN, SCREEN, typed("Hack weekend")),
  ],
  texts: [note("Friday, 18:00", [72, 72]), note("Bring a laptop and a pillow", [72, end(72)])],
};
