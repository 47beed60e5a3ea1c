/*
 * Brings together controls, presets and the count of places, with a painter that imports the
 * arrangement of the standing cards when it asks for it.
 */
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import { cardPlaces } from "../../scenes/cards/loops";
import { CAROUSEL3D } from "./family";
import { CAROUSEL3D_PRESETS } from "./presets";

export const contents: FamilyContents = {
  positions: cardPlaces,
  controls: CAROUSEL3D.controls,
  presets: CAROUSEL3D_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeCarousel3d),
};
