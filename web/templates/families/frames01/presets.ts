/*
 * Lists seven ready-made settings of Frames, as many as the family asks slugs for. `framesPreset`
 * is bound to the family and its settings, and each entry names only the values that it sets.
 */
import { EASE_IN_OUT_STRONG, EASE_LINEAR } from "../../draw/easing";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { FRAMES, frames01 } from "./family";

const framesPreset = presetsOf(frames01, FRAMES);
const THUMB_SECONDS = 5;

/**
 * The sixth has the smallest cards: 0.2 * 762 / 1080, about 14% of the frame's width.
 */
export const FRAMES_PRESETS: readonly TemplatePreset[] = [
  framesPreset("frames-01", THUMB_SECONDS, { gap: 40, hold: 3, duration: 10 }),
  framesPreset("frames-02", THUMB_SECONDS, { gap: 40, duration: 10, planeSize: 88, rowsSkipped: 0 }),
  framesPreset("frames-03", THUMB_SECONDS, {
    gap: 40,
    hold: 5,
    duration: 15,
    planeSize: 80,
    rowsSkipped: 2,
    direction: -1,
  }),
  framesPreset("frames-04", THUMB_SECONDS, { gap: 40, duration: 10, planeSize: 80, bezier: EASE_LINEAR }),
  framesPreset("frames-05", THUMB_SECONDS, { gap: 40, tilt: -15, duration: 10, bezier: EASE_IN_OUT_STRONG }),
  framesPreset("frames-06", THUMB_SECONDS, {
    gap: 107,
    duration: 15,
    planeSize: 20,
    direction: -1,
    bezier: EASE_LINEAR,
  }),
  framesPreset("frames-07", THUMB_SECONDS, { duration: 15, planeSize: 61, bezier: EASE_LINEAR }),
];
