/*
 * Bundles the wheel's controls, presets and placing function, so that one import brings all of
 * them.
 */
import type { FamilyContents } from "../../registry/family";
import { WHEEL } from "./family";
import { drawWheel01 } from "./place";
import { WHEEL_PRESETS } from "./presets";

export const contents: FamilyContents = {
  controls: WHEEL.controls,
  presets: WHEEL_PRESETS,
  place: drawWheel01,
};
