/*
 * Bundles what the spiral family needs once opened: card places, controls, presets and a scene
 * whose arranging code is imported on demand.
 */
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import { cardPlaces } from "../../scenes/cards/loops";
import { SPIRAL } from "./family";
import { SPIRAL_PRESETS } from "./presets";

export const contents: FamilyContents = {
  positions: cardPlaces,
  controls: SPIRAL.controls,
  presets: SPIRAL_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeSpiral),
};
