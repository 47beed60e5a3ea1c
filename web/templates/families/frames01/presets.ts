import { EASE_IN_OUT_STRONG, EASE_LINEAR } from "../../draw/easing";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { frames01 } from "./family";

const preset = presetsOf(frames01);
const THUMB_SECONDS = 5;

export const presets: readonly TemplatePreset[] = [
  preset("frames-01", THUMB_SECONDS, { gap: 40, hold: 3, duration: 10 }),
  preset("frames-02", THUMB_SECONDS, { gap: 40, duration: 10, planeSize: 88, rowsSkipped: 0 }),
  preset("frames-03", THUMB_SECONDS, {
    gap: 40,
    hold: 5,
    duration: 15,
    planeSize: 80,
    rowsSkipped: 2,
    direction: -1,
  }),
  preset("frames-04", THUMB_SECONDS, { gap: 40, duration: 10, planeSize: 80, bezier: EASE_LINEAR }),
  preset("frames-05", THUMB_SECONDS, { gap: 40, tilt: -15, duration: 10, bezier: EASE_IN_OUT_STRONG }),
  preset("frames-06", THUMB_SECONDS, {
    gap: 107,
    duration: 15,
    planeSize: 20,
    direction: -1,
    bezier: EASE_LINEAR,
  }),
  preset("frames-07", THUMB_SECONDS, { duration: 15, planeSize: 61, bezier: EASE_LINEAR }),
];
