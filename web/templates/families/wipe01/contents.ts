/*
 * Gathers what the wipe needs once it is in use: its controls, presets, painter and film timing.
 * The family definition imports this module only on demand.
 */
import { EASE_SNAP } from "../../draw/easing";
import { type FamilyContents, presetsOf, type TemplatePreset } from "../../registry/family";
import { openWipe, wipe01SlotTime } from "./draw";
import { readWipe, WIPE, wipe01 } from "./family";

const wipePreset = presetsOf(wipe01, WIPE);

const WIPE_PRESETS: readonly TemplatePreset[] = [
  wipePreset("wipe-01", 3.34, { direction: "up", imageFit: "fill" }),
  wipePreset("wipe-02", 3.34, { direction: "right", imageFit: "fill" }),
  wipePreset("wipe-03", 5.34, { planeSize: 68, scale: 0, delay: 1, direction: "down", bezier: EASE_SNAP }),
  wipePreset("wipe-04", 5.34, { planeSize: 68, scale: 0, delay: 1, direction: "left", bezier: EASE_SNAP }),
];

export const contents: FamilyContents = {
  // Uses the same corrected count as the painter: a stored 0 gives 3 positions, 5000 gives 1000.
  positions: (params) => readWipe(params).count,
  controls: WIPE.controls,
  presets: WIPE_PRESETS,
  open: openWipe,
  slotTime: wipe01SlotTime,
};
