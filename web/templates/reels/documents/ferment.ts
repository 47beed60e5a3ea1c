/*
 * Shows four short texts on cards that swap yellow and purple as ground and ink. Each text gets
 * its own entrance and leaves through `shrink`, and the last two also draw their letters together
 * with `close`.
 */
import { TextAnimatorOrigin } from "@document/world/core";
import { CHAR, enter, LINE, leave } from "../recipes";
import { card, MIDDLE, type ReelSketch } from "../reel";

const [YELLOW, PURPLE] = [0xffd23f, 0x3a1772];

/**
 * The last card alone departs from the defaults, with span 10 and unit 18 in place of 20 and 16.
 */
const shrink = (scale: number, span = 20, unit = 16) => leave("Scale", { scale, rows: 2 }, { unit, span });
/** The letters stand apart and close up. */
const close = (tracking: number, span: number) =>
  enter(
    "Text",
    { tracking, rows: 576, muted: 0 },
    { by: CHAR, unit: 19, span, from: -1, overlap: 1, origin: TextAnimatorOrigin.BOTTOM },
  );

/**
 * In the third card the scale and `close(5, 23)` share span 23 and start -1, so the letters close
 * while the text settles; change both spans together.
 */
export const ferment: ReelSketch = {
  type: {
    fontFamily: "Bricolage Grotesque",
    fontWeight: "800",
    fontSize: 240,
    letterSpacing: -0.02,
    textCase: 1,
  },
  cards: [
    card(32, YELLOW, PURPLE, {
      ...{ chars: "Tangy", at: MIDDLE },
      moves: [enter("Zoom", { scale: 1.5 }, { unit: 22 }), shrink(0.6)],
    }),
    card(36, PURPLE, YELLOW, {
      ...{ chars: "Salt\ntime\njar", leading: 0.77, at: MIDDLE },
      moves: [
        enter("Text", { scale: 1.2, cut: 1, rows: 2 }, { by: LINE, delay: 0.1, unit: 21, from: -1 }),
        shrink(0.6),
      ],
    }),
    card(32, YELLOW, PURPLE, {
      ...{ chars: "Left alone,\nthey get better", fontSize: 122.9, leading: 0.95, textCase: 0, at: MIDDLE },
      moves: [
        enter("Scale", { scale: 1.2, rows: 2 }, { unit: 22, span: 23, from: -1 }),
        shrink(0.8),
        close(5, 23),
      ],
    }),
    card(34, PURPLE, YELLOW, {
      ...{ chars: "Ferment", fontSize: 156.2, at: MIDDLE },
      moves: [close(12, 19), shrink(0.9, 10, 18)],
    }),
  ],
};
