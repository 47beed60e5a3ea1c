/*
 * Describes a reel of three cards in one handwritten face, framed as film: a board with a heading
 * and a list, an invitation, and the name. The list starts typing at frame 8, while the heading is
 * still being written. The name is typed away by the recipe that types it on, reversed and marked
 * as an exit. The cards last 85 + 50 + 64 frames, the 199 of the catalogue.
 */
import { TextAlign, TextUnitOrder } from "@document/world/core";
import { FILM } from "../film";
import { enter, LINE, leaveUp, rise, typeOn } from "../recipes";
import { card, end, MIDDLE, type ReelSketch } from "../reel";

/**
 * All three cards take this pair in the same order, so the colours don't change from card to card.
 */
const [CREAM, BROWN] = [0xfce8c8, 0x6b3e26];

/** A café's board, written by hand. */
export const daybreak: ReelSketch = {
  type: { fontFamily: "Caveat", fontWeight: "600" },
  frame: FILM,
  cards: [
    card(
      85,
      CREAM,
      BROWN,
      {
        ...{ chars: "Today:", fontSize: 223.9, textAlign: TextAlign.LEFT, at: [72, 72] },
        moves: [typeOn(16), leaveUp(89.6, { unit: 16, span: 19 })],
      },
      {
        ...{ chars: "soft eggs\nwarm rolls\nblack tea", fontSize: 160, leading: 1 },
        ...{ textAlign: TextAlign.LEFT, at: [72, end(72)] },
        moves: [typeOn(49, { from: 8 }), leaveUp(48, { by: LINE, delay: 2 / 30, unit: 17, past: 3 })],
      },
    ),
    card(50, CREAM, BROWN, {
      ...{ chars: "Come in\nand sit", fontSize: 200.2, leading: 1, at: MIDDLE },
      moves: [rise(80.1, { by: LINE, delay: 6 / 30, unit: 23, from: -1 }), leaveUp(60.1, { unit: 16 })],
    }),
    card(64, CREAM, BROWN, {
      ...{ chars: "Daybreak", fontWeight: "700", fontSize: 244.7, letterSpacing: -0.02, at: MIDDLE },
      moves: [
        typeOn(16),
        enter("Position", { y: 200, rows: 1 }, { unit: 22, from: -1 }),
        {
          ...typeOn(16, { order: TextUnitOrder.REVERSED, easing: "cubicBezier(0,0.4,0.2,1)" }),
          ...{ name: "Type away", isExit: true },
        },
      ],
    }),
  ],
};
