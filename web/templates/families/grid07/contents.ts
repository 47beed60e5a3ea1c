/*
 * Bundles controls, drawing and the single preset for grid07.load; the preset moves the screens
 * closer together vertically.
 */
import { type FamilyContents, presetsOf } from "../../registry/family";
import { GRID07, grid07 } from "./family";
import { drawGrid07 } from "./place";

const GRID07_PRESETS = [presetsOf(grid07, GRID07)("grid-07-4-col-upward", 0, { gapY: 65 })];

export const contents: FamilyContents = {
  controls: GRID07.controls,
  presets: GRID07_PRESETS,
  place: drawGrid07,
};
