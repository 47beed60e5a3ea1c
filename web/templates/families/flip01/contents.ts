/*
 * Gathers what the Flip family needs once it is opened: controls, presets, the number of
 * positions, the scene opener and the timing of slots. The drawing functions come from the draw
 * module, while the presets are built here as the module loads.
 */
import { EASE_SNAP } from "../../draw/easing";
import { type FamilyContents, presetsOf, type TemplatePreset } from "../../registry/family";
import { flip01SlotTime, openFlip } from "./draw";
import { FLIP, flip01, readFlip } from "./family";

const flipPreset = presetsOf(flip01, FLIP);

const FLIP_PRESETS: readonly TemplatePreset[] = [
  flipPreset("flip-01", 2, { planeSize: 450, cornerRadius: 0 }),
  flipPreset("flip-02", 2, { visible: 4, gap: 0, cornerRadius: 0, bezier: EASE_SNAP }),
  flipPreset("flip-03", 2, { visible: 2, planeSize: 670, gap: 20, cornerRadius: 0 }),
  flipPreset("flip-04", 2, { planeSize: 450, cornerRadius: 0, direction: "right" }),
  flipPreset("flip-05", 2, { planeSize: 520, gap: 0, cornerRadius: 38, direction: "down" }),
  flipPreset("flip-06", 2, { visible: 2, planeSize: 470, gap: 20, cornerRadius: 0, direction: "right" }),
];

export const contents: FamilyContents = {
  // Follows the count as readFlip returns it, not the raw param.
  positions: (params) => readFlip(params).count,
  controls: FLIP.controls,
  presets: FLIP_PRESETS,
  open: openFlip,
  slotTime: flip01SlotTime,
};
