/*
 * Gathers the runway's controls, presets and drawing function, and names `parallax` as its one
 * locked slider.
 */
import type { FamilyContents } from "../../registry/family";
import { RUNWAY } from "./family";
import { drawRunway01 } from "./place";
import { RUNWAY_PRESETS } from "./presets";

const lockedSliders = ["parallax"];

export const contents: FamilyContents = {
  controls: RUNWAY.controls,
  presets: RUNWAY_PRESETS,
  place: drawRunway01,
  lockedSliders,
};
