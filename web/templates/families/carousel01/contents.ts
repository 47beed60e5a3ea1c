/*
 * Hands over the belt's controls and presets together with drawCarousel01, the function that
 * places its cards.
 */
import type { FamilyContents } from "../../registry/family";
import { CAROUSEL } from "./family";
import { drawCarousel01 } from "./place";
import { CAROUSEL_PRESETS } from "./presets";

export const contents: FamilyContents = {
  controls: CAROUSEL.controls,
  presets: CAROUSEL_PRESETS,
  place: drawCarousel01,
};
