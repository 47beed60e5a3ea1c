/*
 * Offers the family's one preset, with larger planes than the default (212 against 100 percent)
 * and a loop of six seconds.
 */
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { DYNAMIC, dynamic01 } from "./family";

const dynamicPreset = presetsOf(dynamic01, DYNAMIC);

export const DYNAMIC_PRESETS: readonly TemplatePreset[] = [
  dynamicPreset("dynamic-01", 6, {
    planeSize: 212,
    scale: 147,
    minScale: 27,
    maxScale: 123,
    duration: 6,
    bezier: EASE_IN_OUT_STRONG,
  }),
];
