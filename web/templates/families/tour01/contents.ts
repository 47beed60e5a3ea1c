/*
 * Bundles what the tour needs once it is opened: controls, presets, scene and the number of
 * picture positions, which depends on the variant.
 */
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import { TOUR } from "./family";
import { tourPath } from "./paths";
import { TOUR_PRESETS } from "./presets";

export const contents: FamilyContents = {
  // An unknown variant counts as the fly-through, just as when drawing.
  positions: ({ variant }) => tourPath(String(variant)).screens.length,
  controls: TOUR.controls,
  presets: TOUR_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeTour),
};
