/*
 * Gathers what the scale family needs once it is in use: controls, presets, the placing of cards
 * and the clock for films. It can import ./family freely, since that file imports this one only
 * inside load and so no circle arises at start-up.
 */
import { EASE_IN_OUT_STEEP, easeThrough } from "../../draw/easing";
import { type FamilyContents, presetsOf, type TemplatePreset } from "../../registry/family";
import { SCALEUP, scaleup01 } from "./family";
import { drawScaleup01, scaleup01SlotTime } from "./place";

const scaleupPreset = presetsOf(scaleup01, SCALEUP);

const SCALEUP_PRESETS: readonly TemplatePreset[] = [
  scaleupPreset("scale-01", 4, {}),
  scaleupPreset("scale-02", 4, { scaleStyle: "recede" }),
  scaleupPreset("scale-03", 4, { spin: -45, bezier: easeThrough(0.16, 1, 0.3, 1) }),
  scaleupPreset("scale-04", 6, { duration: 4, stagger: 0.6, growFrom: "bottom", bezier: EASE_IN_OUT_STEEP }),
];

export const contents: FamilyContents = {
  controls: SCALEUP.controls,
  presets: SCALEUP_PRESETS,
  place: drawScaleup01,
  slotTime: scaleup01SlotTime,
};
