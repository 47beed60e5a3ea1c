/*
 * Gathers what the mosaic needs once its family is loaded: the controls, the function that places
 * the tiles, and two presets that share their settings except that the second also sets the hold.
 */
import { EASE_IN_OUT_STEEP } from "../../draw/easing";
import { type FamilyContents, presetsOf, type TemplatePreset } from "../../registry/family";
import { MOSAIC, mosaic01 } from "./family";
import { drawMosaic01 } from "./place";

const mosaicPreset = presetsOf(mosaic01, MOSAIC);
const SHARED = { cols: 4, gap: 41, cornerRadius: 19, scatter: 100, bezier: EASE_IN_OUT_STEEP };

const MOSAIC_PRESETS: readonly TemplatePreset[] = [
  mosaicPreset("mosaic-01-reveal", 8, SHARED),
  mosaicPreset("mosaic-01-reveal-02", 8, { ...SHARED, hold: 35 }),
];

export const contents: FamilyContents = {
  controls: MOSAIC.controls,
  presets: MOSAIC_PRESETS,
  place: drawMosaic01,
};
