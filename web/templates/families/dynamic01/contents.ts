/*
 * Bundles the controls, presets and placing function that the Dynamic family loads on demand.
 */
import type { FamilyContents } from "../../registry/family";
import { DYNAMIC } from "./family";
import { drawDynamic01 } from "./place";
import { DYNAMIC_PRESETS } from "./presets";

export const contents: FamilyContents = {
  controls: DYNAMIC.controls,
  presets: DYNAMIC_PRESETS,
  place: drawDynamic01,
};
