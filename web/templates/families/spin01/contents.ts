/*
 * Gathers what the spin family needs once it is really used: its presets, controls, painter and
 * the clock of its films. The family loads this on demand, while this code imports the family
 * directly.
 */
import { EASE_LINEAR } from "../../draw/easing";
import { type FamilyContents, presetsOf, type TemplatePreset } from "../../registry/family";
import { openSpin, spin01SlotTime } from "./draw";
import { readSpin, SPIN, spin01 } from "./family";

/**
 * The overrides are spread last, so a preset could still set isShareOfFrame itself.
 */
const spinPreset: ReturnType<typeof presetsOf> = (slug, thumbDur, overrides) =>
  presetsOf(spin01, SPIN)(slug, thumbDur, { isShareOfFrame: true, ...overrides });

const SPIN_PRESETS: readonly TemplatePreset[] = [
  spinPreset("spin-01", 2, { imageScale: 65, duration: 8 }),
  spinPreset("spin-02", 1.75, { imageScale: 65, duration: 7, direction: "reverse", axis: "x" }),
  spinPreset("spin-03", 3, { imageScale: 60, duration: 12, direction: "reverse", bezier: EASE_LINEAR }),
  spinPreset("spin-04", 2.5, { imageScale: 60, duration: 10, axis: "x", bezier: EASE_LINEAR }),
  spinPreset("spin-05", 4, { imageScale: 65, duration: 8, alternateAxis: true }),
  spinPreset("spin-06", 3.5, {
    imageScale: 65,
    duration: 7,
    direction: "reverse",
    axis: "x",
    alternateAxis: true,
  }),
];

export const contents: FamilyContents = {
  // The count is taken as readSpin rounds and limits it, so it agrees with the sides that are
  // drawn.
  positions: (params) => readSpin(params).count,
  controls: SPIN.controls,
  presets: SPIN_PRESETS,
  open: openSpin,
  slotTime: spin01SlotTime,
};
