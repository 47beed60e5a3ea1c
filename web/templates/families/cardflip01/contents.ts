/*
 * Joins the deck's controls and presets with a painter that imports its arrangement lazily.
 */
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import { cardPlaces } from "../../scenes/cards/loops";
import { DECK } from "./family";
import { DECK_PRESETS } from "./presets";

export const contents: FamilyContents = {
  // Any value but "off" doubles the places, a missing one too.
  positions: (params) => cardPlaces(params) * (params.twoSided === "off" ? 1 : 2),
  controls: DECK.controls,
  presets: DECK_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeDeck),
};
