/*
 * Bundles what the magazine needs once it is loaded: controls, presets, and a painter to open in
 * place of a function that places cards. The presets share one look and differ in timing and in
 * how the magazine opens.
 */
import { EASE_SNAP } from "../../draw/easing";
import { type FamilyContents, presetsOf, type TemplatePreset } from "../../registry/family";
import { openMagazine } from "./draw";
import { MAGAZINE01, magazine01 } from "./family";
import { magazinePlaceholderCount } from "./leaves";

const magazine01Preset = presetsOf(magazine01, MAGAZINE01);
const THUMB_SECONDS = 10;
/**
 * Spread first into each preset, so a key that a preset sets itself wins over the one here.
 */
const SHARED = {
  count: 6,
  pageSize: 90,
  curveAmount: 15,
  restCurve: 4,
  segments: 30,
  lightAmbient: 51,
  perspective: 70,
  distance: 2000,
};

const MAGAZINE01_PRESETS: readonly TemplatePreset[] = [
  magazine01Preset("magazine-01", THUMB_SECONDS, SHARED),
  magazine01Preset("magazine-02", THUMB_SECONDS, {
    ...SHARED,
    duration: 12,
    flipDuration: 4,
    stagger: 1,
    bezier: EASE_SNAP,
  }),
  magazine01Preset("magazine-08", THUMB_SECONDS, { ...SHARED, coverPause: 0.5, coverStart: true }),
  magazine01Preset("magazine-09", THUMB_SECONDS, {
    ...SHARED,
    coverPause: 0.5,
    coverStart: true,
    fullFlip: true,
  }),
];

export const contents: FamilyContents = {
  positions: magazinePlaceholderCount,
  controls: MAGAZINE01.controls,
  presets: MAGAZINE01_PRESETS,
  open: openMagazine,
  placeholders: magazinePlaceholderCount,
};
