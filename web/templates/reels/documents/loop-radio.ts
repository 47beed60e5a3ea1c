import { TextAlign } from "@document/world/core";
import { EVEN } from "../recipes";
import type { ReelSketch } from "../reel";

const STEP = 1180;
const LENGTH = 199;

/** Rows that run on for ever: after one loop each has moved by exactly one name. */
export const loopRadio: ReelSketch = {
  type: {
    ...{ fontFamily: "Space Grotesk", fontWeight: "700", fontSize: 210 },
    ...{ letterSpacing: -0.055, textAlign: TextAlign.LEFT },
  },
  ground: 0xff4f8b,
  texts: [
    {
      ...{ chars: "Loop Radio", at: [0, 40], ink: 0x1b0b2e },
      goes: {
        x: [
          [0, 0, EVEN],
          [LENGTH, -STEP],
        ],
      },
      repeat: {
        ...{ direction: "Both", stepX: STEP, stepY: 200, gapX: 0, gapY: 0, offset: 50 },
        ...{ delay: 0, order: "Down" },
      },
    },
  ],
};
