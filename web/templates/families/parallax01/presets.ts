/*
 * Lists three flights over the parallax field, each with its own density, card sizes, depth and
 * camera path. The paths are written as plain stops, to which steady adds evenly spaced times.
 */
import { EASE_IN_OUT, EASE_SNAP } from "../../draw/easing";
import { waypoints } from "../../draw/waypoints";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { PARALLAX, parallax01 } from "./family";

const parallaxPreset = presetsOf(parallax01, PARALLAX);
/**
 * Spread first in each preset, so that a preset can still replace one of these values.
 */
const SHARED = { cornerRadius: 0, seed: 10, delay: 0 };

/** Stops that are equally far apart in time. */
const steady = (...stops: readonly [c: number, r: number][]) =>
  waypoints(...stops.map(([c, r], at) => [c, r, at / (stops.length - 1)] as const));

/**
 * Each path ends at the stop where it began, which lets the loop close without a jump. Seven stops
 * lie a sixth of the loop apart. A path needs two stops at least, as steady divides by their
 * number less one.
 */
export const PARALLAX_PRESETS: readonly TemplatePreset[] = [
  parallaxPreset("parallax-01", 5, {
    ...SHARED,
    density: 9,
    minSize: 238,
    maxSize: 442,
    travel: 300,
    depth: 60,
    fade: 0,
    duration: 14,
    waypoints: steady([3, 3], [5, 2], [6, 5], [3, 5], [1, 4], [2, 0], [3, 3]),
    bezier: EASE_IN_OUT,
  }),
  parallaxPreset("parallax-02", 5, {
    ...SHARED,
    density: 11,
    minSize: 170,
    maxSize: 510,
    travel: 150,
    depth: 100,
    fade: 78,
    duration: 16,
    waypoints: steady([1, 3], [4, 0], [6, 4], [3, 6], [3, 3], [0, 6], [1, 3]),
    bezier: EASE_IN_OUT,
  }),
  parallaxPreset("parallax-03", 5, {
    ...SHARED,
    density: 10,
    minSize: 168,
    maxSize: 312,
    travel: 100,
    depth: 60,
    fade: 80,
    duration: 16,
    waypoints: steady([1, 0], [4, 0], [5, 4], [3, 6], [3, 3], [0, 6], [1, 0]),
    bezier: EASE_SNAP,
  }),
];
