import type { FamilyContents } from "../../registry/family";
import { PROXIMITY } from "./family";
import { drawProximity01 } from "./place";
import { PROXIMITY_PRESETS } from "./presets";

/** It decides how many columns the field has. */
const lockedSliders = ["panRange"];

export const contents: FamilyContents = {
  lockedSliders,
  controls: PROXIMITY.controls,
  presets: PROXIMITY_PRESETS,
  place: drawProximity01,
};
