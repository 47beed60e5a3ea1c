/*
 * Joins the controls, presets and flat drawing function of the stack family into the object its
 * loader returns.
 */
import type { FamilyContents } from "../../registry/family";
import { STACK01 } from "./family";
import { drawStack01 } from "./place";
import { STACK01_PRESETS } from "./presets";

export const contents: FamilyContents = {
  controls: STACK01.controls,
  presets: STACK01_PRESETS,
  place: drawStack01,
};
