/*
 * Gathers what the family loads on demand: its controls, its one preset with an ease-in-out curve,
 * the function that places its tiles, and its placeholder count.
 */
import { EASE_IN_OUT } from "../../draw/easing";
import { type FamilyContents, presetsOf } from "../../registry/family";
import { BENTO03, bento03 } from "./family";
import { drawBento03 } from "./place";

const BENTO03_PRESETS = [presetsOf(bento03, BENTO03)("bento-03-slide-in-waves", 0, { bezier: EASE_IN_OUT })];

/** Its tiles show six pictures in turn. */
const placeholders = (): number => 6;

export const contents: FamilyContents = {
  controls: BENTO03.controls,
  presets: BENTO03_PRESETS,
  place: drawBento03,
  placeholders,
};
