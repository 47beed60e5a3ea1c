/*
 * Builds the ready-made settings of the proximity family. Each path is a list of points whose
 * third value runs from 0 to 1, and the presets pair such a path with scale, distance, pan and
 * easing settings. The preset builder is bound once to the family and its settings, and then
 * called with a slug, a number and the values to set.
 */
import { EASE_IN_OUT, EASE_IN_OUT_STRONG, EASE_SNAP } from "../../draw/easing";
import { waypoints } from "../../draw/waypoints";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { PROXIMITY, proximity01 } from "./family";

const proximityPreset = presetsOf(proximity01, PROXIMITY);
/**
 * Spread first in each preset, so a key that a preset names itself wins over the one given here.
 */
const SHARED = { imageFit: "fit", cornerRadius: 0, blur: 0, audioReact: 0 };

/**
 * The first two values are a place and the third is when it is reached. The times have to rise,
 * and the last place repeats the first so that a repeated run does not jump.
 */
const PATH_1 = waypoints(
  [3, 3, 0],
  [2.083, 2.497, 0.125],
  [1.262, 3.449, 0.25],
  [4.294, 3.809, 0.375],
  [4.84, 2.167, 0.5],
  [2.569, 2.167, 0.625],
  [0.211, 4.249, 0.75],
  [0.211, 2.929, 0.875],
  [3, 3, 1],
);
/**
 * Goes out to one side, is back in the middle at 0.5, then goes out to the other side.
 */
const PATH_2 = waypoints([3, 3, 0], [1, 3, 0.25], [3, 3, 0.5], [5, 3, 0.75], [3, 3, 1]);
/**
 * Circles [3, 3] as a diamond without touching it: on each point the two distances from the middle
 * add up to 2, as with [4, 2], which gives 1 + 1.
 */
const PATH_3 = waypoints(
  [5, 3, 0],
  [4, 2, 0.125],
  [3, 1, 0.25],
  [2, 2, 0.375],
  [1, 3, 0.5],
  [2, 4, 0.625],
  [3, 5, 0.75],
  [4, 4, 0.875],
  [5, 3, 1],
);
const PATH_4 = waypoints([3, 3, 0], [0, 3, 0.2], [3, 6, 0.4], [6, 3, 0.6], [3, 0, 0.8], [3, 3, 1]);
/**
 * Two small diamonds that meet at [3, 3], which is therefore passed at 0, 0.5 and 1.
 */
const PATH_5 = waypoints(
  [3, 3, 0],
  [4, 2, 0.125],
  [5, 3, 0.25],
  [4, 4, 0.375],
  [3, 3, 0.5],
  [2, 2, 0.625],
  [1, 3, 0.75],
  [2, 4, 0.875],
  [3, 3, 1],
);

export const PROXIMITY_PRESETS: readonly TemplatePreset[] = [
  proximityPreset("proximity-01", 5, {
    ...SHARED,
    tilt: 0,
    sizeMix: 0,
    minScale: 5,
    maxScale: 60,
    maxDist: 35,
    atmosphere: 0,
    duration: 14.3,
    panRange: 100,
    buildInOut: "on",
    waypoints: PATH_1,
    bezier: EASE_IN_OUT_STRONG,
  }),
  proximityPreset("proximity-02", 5, {
    ...SHARED,
    tilt: 0,
    sizeMix: 0,
    minScale: 5,
    maxScale: 60,
    maxDist: 43,
    atmosphere: 0,
    duration: 12,
    panRange: 165,
    buildInOut: "off",
    waypoints: PATH_2,
    bezier: EASE_IN_OUT_STRONG,
  }),
  proximityPreset("proximity-03", 5, {
    ...SHARED,
    tilt: 0,
    sizeMix: 50,
    minScale: 8,
    maxScale: 63,
    maxDist: 41,
    atmosphere: 50,
    duration: 16,
    panRange: 145,
    buildInOut: "off",
    waypoints: PATH_3,
    bezier: EASE_SNAP,
  }),
  proximityPreset("proximity-04", 5, {
    ...SHARED,
    tilt: 6,
    sizeMix: 100,
    minScale: 43,
    maxScale: 63,
    maxDist: 5,
    atmosphere: 0,
    duration: 15,
    panRange: 125,
    buildInOut: "off",
    waypoints: PATH_4,
    bezier: EASE_SNAP,
    count: 100,
  }),
  proximityPreset("proximity-05", 5, {
    ...SHARED,
    tilt: 0,
    sizeMix: 0,
    minScale: 0,
    maxScale: 99,
    maxDist: 32,
    atmosphere: 0,
    duration: 14,
    panRange: 180,
    buildInOut: "off",
    waypoints: PATH_5,
    bezier: EASE_IN_OUT,
  }),
];
