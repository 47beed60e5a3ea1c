import { TextAlign } from "@engine/world/core";
import { enter, LINE, leave } from "../recipes";
import { card, end, type ReelSketch, type TextSketch } from "../reel";

const [CONCRETE, SOOT, BRICK] = [0xdcd8d0, 0x1d1c1a, 0xc2452d];
const SWAP = "steps(1)";

const statement = (chars: string): TextSketch => ({
  ...{ chars, at: [72, end(76)] },
  moves: [
    enter("Rise", { y: 90, mask: 1 }, { by: LINE, delay: 5 / 30, unit: 24, from: -1 }),
    leave("Leave up", { y: -90, mask: 1 }, { by: LINE, delay: 2 / 30, unit: 12 }),
  ],
});
const caption = (chars: string, at: TextSketch["at"]): TextSketch => ({
  ...{ chars, at, fontSize: 34, letterSpacing: -0.01, leading: 1.2 },
  inks: [
    [0, SOOT, SWAP],
    [65, CONCRETE, SWAP],
    [197, SOOT],
  ],
});

export const kova: ReelSketch = {
  type: {
    ...{ fontFamily: "Inter Tight", fontWeight: "500", fontSize: 176 },
    ...{ leading: 0.98, letterSpacing: -0.045, textAlign: TextAlign.LEFT },
  },
  cards: [
    card(65, CONCRETE, SOOT, statement("Build\nwith what\nis there.")),
    card(66, SOOT, CONCRETE, statement("Brick,\nlarch,\ndaylight.")),
    card(66, BRICK, CONCRETE, statement("Then\nleave it\nalone.")),
    card(66, CONCRETE, SOOT, { ...statement("Kova"), fontSize: 400, letterSpacing: -0.06 }),
  ],
  texts: [caption("Kova", [72, 72]), caption("Houses and\nsmall schools", [540, 72])],
};
