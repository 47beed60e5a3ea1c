/*
 * Bundles what `globe01.load` imports: controls, presets and card positions, while the arranging
 * code waits for a further import inside `open`.
 */
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import { cardPlaces } from "../../scenes/cards/loops";
import { GLOBE } from "./family";
import { GLOBE_PRESETS } from "./presets";

export const contents: FamilyContents = {
  positions: cardPlaces,
  controls: GLOBE.controls,
  presets: GLOBE_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeGlobe),
};
