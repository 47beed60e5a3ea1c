/*
 * Lists the ten Flicker presets: plain cuts first, then pictures that grow or drift, at sizes
 * beyond the frame and well within it.
 */
import { EASE_IN_OUT_STRONG, EASE_LINEAR, EASE_SWING } from "../../draw/easing";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { FLICKER, flicker01 } from "./family";

const flickerPreset = presetsOf(flicker01, FLICKER);
/**
 * Shared shorthand for the same strong curve that other entries name in full.
 */
const bezier = EASE_IN_OUT_STRONG;

/**
 * In flicker-02, 12 steps in 4 seconds average a third of a second, and eased pacing makes some
 * shorter than others; its two cycles loop after 8 seconds. Planes of 107 or 118 percent leave a
 * margin for the effect: a drift of 7 percent moves 3.5 percent to either side of the middle. The
 * drifts of 80 and 100 percent instead carry a smaller picture across much of the frame.
 */
export const FLICKER_PRESETS: readonly TemplatePreset[] = [
  flickerPreset("flicker-01", 2, { bezier: EASE_LINEAR }),
  flickerPreset("flicker-02", 1, {
    count: 12,
    cycles: 2,
    duration: 4,
    pacing: "eased",
    planeSize: 73,
    bezier: EASE_SWING,
  }),
  flickerPreset("flicker-03", 2, {
    effect: "scale",
    planeSize: 118,
    scaleAmount: 15,
    bezier: EASE_IN_OUT_STRONG,
  }),
  flickerPreset("flicker-04", 2, { effect: "drift", planeSize: 107, driftAmount: 7, bezier }),
  flickerPreset("flicker-05", 2, {
    effect: "drift",
    driftDir: "left",
    planeSize: 107,
    driftAmount: 7,
    bezier,
  }),
  flickerPreset("flicker-06", 8 / 3, {
    effect: "drift",
    duration: 8,
    planeSize: 63,
    driftAmount: 80,
    bezier: EASE_IN_OUT_STRONG,
  }),
  flickerPreset("flicker-07", 8 / 3, {
    effect: "drift",
    driftDir: "left",
    duration: 8,
    planeSize: 63,
    driftAmount: 100,
    bezier,
  }),
  flickerPreset("flicker-08", 8 / 3, {
    effect: "scale",
    duration: 8,
    planeSize: 63,
    scaleAmount: 40,
    bezier,
  }),
  flickerPreset("flicker-09", 8 / 3, {
    effect: "scale",
    scaleDir: "reverse",
    duration: 8,
    planeSize: 63,
    scaleAmount: 40,
    bezier,
  }),
  flickerPreset("flicker-10", 1, {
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
