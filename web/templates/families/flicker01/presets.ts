import { EASE_IN_OUT_STRONG, EASE_LINEAR, EASE_SWING } from "../../draw/easing";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { flicker01 } from "./family";

const preset = presetsOf(flicker01);
const bezier = EASE_IN_OUT_STRONG;

export const presets: readonly TemplatePreset[] = [
  preset("flicker-01", 2, { bezier: EASE_LINEAR }),
  preset("flicker-02", 1, {
    count: 12,
    cycles: 2,
    duration: 4,
    pacing: "eased",
    planeSize: 73,
    bezier: EASE_SWING,
  }),
  preset("flicker-03", 2, { effect: "scale", planeSize: 118, scaleAmount: 15, bezier: EASE_IN_OUT_STRONG }),
  preset("flicker-04", 2, { effect: "drift", planeSize: 107, driftAmount: 7, bezier }),
  preset("flicker-05", 2, { effect: "drift", driftDir: "left", planeSize: 107, driftAmount: 7, bezier }),
  preset("flicker-06", 8 / 3, {
    effect: "drift",
    duration: 8,
    planeSize: 63,
    driftAmount: 80,
    bezier: EASE_IN_OUT_STRONG,
  }),
  preset("flicker-07", 8 / 3, {
    effect: "drift",
    driftDir: "left",
    duration: 8,
    planeSize: 63,
    driftAmount: 100,
    bezier,
  }),
  preset("flicker-08", 8 / 3, { effect: "scale", duration: 8, planeSize: 63, scaleAmount: 40, bezier }),
  preset("flicker-09", 8 / 3, {
    effect: "scale",
    scaleDir: "reverse",
    duration: 8,
    planeSize: 63,
    scaleAmount: 40,
    bezier,
  }),
  preset("flicker-10", 1, {
    effect: "scale",
    scaleDir: "reverse",
    driftDir: "left",
    duration: 3,
    planeSize: 63,
    scaleAmount: 5,
    driftAmount: 40,
    bezier: EASE_IN_OUT_STRONG,
  }),
];
