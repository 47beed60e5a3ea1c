/*
 * Joins the marquee's controls and presets with the function that places its cards.
 */
import type { FamilyContents } from "../../registry/family";
import { MARQUEE } from "./family";
import { drawMarquee01 } from "./place";
import { MARQUEE_PRESETS } from "./presets";

export const contents: FamilyContents = {
  controls: MARQUEE.controls,
  presets: MARQUEE_PRESETS,
  place: drawMarquee01,
};
