/*
 * Declares the proximity family: its default camera tour, its parameters and its entry for the
 * registry. Placement and loop length both read parameters through readProximity, so they agree on
 * the seconds. The camera compares a tour with the default stops to decide which path to take. The
 * contents import this module, so they are loaded on demand and not at the top, which would close
 * a circle.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { waypoints } from "../../draw/waypoints";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  cameraPath,
  cardShadow,
  choice,
  curve,
  OFF_ON,
  settings,
  slider,
  withoutControl,
} from "../../registry/settings";
import { degrees, percent, pixels, seconds } from "../../registry/units";

/**
 * Column, row and share of the loop. These are the keys of the camera's own path in cells, with
 * the same shares; change both together, or a first edit to the tour makes the camera jump.
 */
export const DEFAULT_TOUR_PINS = waypoints(
  [3, 3, 0],
  [2.083, 2.497, 40 / 343],
  [1.262, 3.449, 74 / 343],
  [4.294, 3.809, 112 / 343],
  [4.84, 2.167, 153 / 343],
  [2.569, 2.167, 194 / 343],
  [3, 3, 237 / 343],
  [0.211, 4.249, 267 / 343],
  [0.211, 2.929, 300 / 343],
  [3, 3, 1],
);

/**
 * Percentages stay as 0 to 100 here and are divided in the placement: a max distance of 28 reaches
 * 0.28 * 1080 = 302.4 field units.
 */
export const PROXIMITY = settings({
  Scene: {
    buildInOut: choice("Intro", OFF_ON, { is: "off" }),
    imageFit: choice("Crop", { fit: "Fit", fill: "Fill" }, { is: "fill" }),
    count: slider("Count", { from: 50, to: 800, by: 10, is: 500 }),
    cornerRadius: slider("Corners", { from: 0, to: 100, is: 0, as: pixels }),
    shadow: cardShadow(percent),
    tilt: slider("Tilt", { from: 0, to: 45, is: 0, as: degrees }),
    sizeMix: slider("Size mix", { from: 0, to: 100, is: 0, as: percent }),
    cycles: withoutControl({ is: 1 }),
    audioReact: withoutControl({ is: 0 }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Proximity: {
    minScale: slider("Min scale", { from: 0, to: 100, is: 5, as: percent }),
    maxScale: slider("Max scale", { from: 0, to: 200, is: 60, as: percent }),
    maxDist: slider("Max distance", { from: 5, to: 100, is: 28, as: percent }),
    atmosphere: slider("Fade", { from: 0, to: 100, is: 0, as: percent }),
  },
  Effects: {
    blur: slider("Blur", { from: 0, to: 100, is: 0, as: percent }),
  },
  Time: {
    duration: slider("Duration", { from: 4, to: 30, by: 0.1, is: 14.3, as: seconds }),
    panRange: slider("Pan range", { from: 0, to: 200, by: 5, is: 100, as: percent }),
  },
  "Camera path": {
    waypoints: cameraPath(DEFAULT_TOUR_PINS),
  },
  Easing: {
    bezier: curve("Feel", EASE_IN_OUT_STRONG),
  },
});

export const readProximity = (params: TemplateParams) => {
  const read = PROXIMITY.read(params);
  // At least one second, since the placement divides the time by it.
  return { ...read, seconds: Math.max(1, read.duration) };
};

function proximityLoopSeconds(params: TemplateParams): number {
  const proximity = readProximity(params);
  const { seconds } = proximity;
  // Zero or negative cycles count as one, so the loop never has a length of 0.
  return seconds * (proximity.cycles > 0 ? proximity.cycles : 1);
}

export const proximity01: TemplateFamily = {
  id: "proximity01",
  label: "Proximity",
  motion: "Hundreds of small cards that swell where a camera passes over them.",
  isSeamless: false,
  defaults: PROXIMITY.defaults,
  slugs: numberedSlugs("proximity", 5),
  loopSec: proximityLoopSeconds,
  // With the intro on, cards have size 0 at the start and the first frame shows none.
  beginsEmpty: (params) => readProximity(params).buildInOut === "on",
  load: async () => (await import("./contents")).contents,
};
