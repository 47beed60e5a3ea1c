/*
 * Bundles the controls, presets and placing function of Frames, which `frames01.load` imports on
 * demand.
 */
import type { FamilyContents } from "../../registry/family";
import { FRAMES } from "./family";
import { drawFrames01 } from "./place";
import { FRAMES_PRESETS } from "./presets";

export const contents: FamilyContents = {
  controls: FRAMES.controls,
  presets: FRAMES_PRESETS,
  place: drawFrames01,
};
