/*
 * Gives each of four words a motion that acts out its meaning, so the moves are written out per
 * card and not shared.
 */
import { CHAR, enter, leave } from "../recipes";
import { card, MIDDLE, type ReelSketch } from "../reel";

/**
 * The dark ground is kept for "Drop", which is also the shortest card at 34. It falls in from 900
 * above within 13 and goes on down by 1000 within 10. "Hold" has no move out and simply stands
 * until its card ends.
 */
const [SKY, NAVY] = [0xd6e6f2, 0x14283f];

/** The words move as the bird does. */
export const kestrel: ReelSketch = {
  type: { fontFamily: "Urbanist", fontWeight: "300", fontSize: 380, letterSpacing: -0.05 },
  cards: [
    card(54, SKY, NAVY, {
      ...{ chars: "Hover", at: MIDDLE },
      moves: [
        enter("Float", { y: 70, opacity: 0 }, { unit: 40, easing: "cubicBezier(0.1,0.6,0.1,1)" }),
        leave("Float on", { y: -24 }, { unit: 14 }),
      ],
    }),
    card(44, SKY, NAVY, {
      ...{ chars: "Hold", at: MIDDLE },
      moves: [enter("Steady", { tracking: 30 }, { by: CHAR, span: 30, unit: 30, overlap: 1 })],
    }),
    card(34, NAVY, SKY, {
      ...{ chars: "Drop", at: MIDDLE },
      moves: [
        enter("Stoop", { y: -900, cut: 1 }, { unit: 13, easing: "cubicBezier(0.4,0.1,0.3,1)" }),
        leave("Strike", { y: 1000 }, { unit: 10, easing: "cubicBezier(0.2,0.05,0.7,0.5)" }),
      ],
    }),
    card(60, SKY, NAVY, {
      ...{ chars: "Kestrel", at: MIDDLE },
      moves: [
        enter("Rise", { y: 180, cut: 1 }, { by: CHAR, delay: 2 / 30, unit: 20, from: -1 }),
        leave("Fade", { opacity: 0 }, { unit: 12 }),
      ],
    }),
  ],
};
