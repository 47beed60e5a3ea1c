/*
 * Bundles the controls, presets and placing function that the Flicker family loads on demand.
 */
import type { FamilyContents } from "../../registry/family";
import { FLICKER } from "./family";
import { drawFlicker01 } from "./place";
import { FLICKER_PRESETS } from "./presets";

export const contents: FamilyContents = {
  controls: FLICKER.controls,
  presets: FLICKER_PRESETS,
  place: drawFlicker01,
};
