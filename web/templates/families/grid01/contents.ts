/*
 * Bundles the grid's controls, presets and drawing function into the object that grid01.load
 * resolves to.
 */
import type { FamilyContents } from "../../registry/family";
import { GRID } from "./family";
import { drawGrid01 } from "./place";
import { GRID_PRESETS } from "./presets";

export const contents: FamilyContents = {
  controls: GRID.controls,
  presets: GRID_PRESETS,
  place: drawGrid01,
};
