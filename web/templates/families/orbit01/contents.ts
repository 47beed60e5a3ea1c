/*
 * Joins the controls and presets of the orbit to the shared scene for cards in space, which
 * receives a loader for the arranging code.
 */
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import { cardPlaces } from "../../scenes/cards/loops";
import { ORBIT } from "./family";
import { ORBIT_PRESETS } from "./presets";

export const contents: FamilyContents = {
  positions: cardPlaces,
  controls: ORBIT.controls,
  presets: ORBIT_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeOrbit),
};
