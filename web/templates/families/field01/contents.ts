/*
 * Bundles the controls and presets with a scene opener, which is handed the card arrangement as an
 * import still to be run.
 */
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import { cardPlaces } from "../../scenes/cards/loops";
import { FIELD } from "./family";
import { FIELD_PRESETS } from "./presets";

export const contents: FamilyContents = {
  positions: cardPlaces,
  controls: FIELD.controls,
  presets: FIELD_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeField),
};
