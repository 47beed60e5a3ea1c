/*
 * Gathers the ring's controls, presets and card places, and keeps the arranging code behind a
 * dynamic import of its own.
 */
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import { cardPlaces } from "../../scenes/cards/loops";
import { RING3D } from "./family";
import { RING3D_PRESETS } from "./presets";

export const contents: FamilyContents = {
  positions: cardPlaces,
  controls: RING3D.controls,
  presets: RING3D_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeRing3d),
};
