import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { waypoints } from "../../draw/waypoints";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";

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

export const PROXIMITY_DEFAULTS = {
  count: 500,
  cornerRadius: 0,
  tilt: 0,
  sizeMix: 0,
  minScale: 5,
  maxScale: 60,
  maxDist: 28,
  atmosphere: 0,
  blur: 0,
  duration: 14.3,
  panRange: 100,
  cycles: 1,
  buildInOut: "off",
  imageFit: "fill",
  audioReact: 0,
  waypoints: DEFAULT_TOUR_PINS,
  bezier: EASE_IN_OUT_STRONG,
  fadeBg: "#000000",
};

export const readProximity = (params: TemplateParams) => {
  const read = readParams(params, PROXIMITY_DEFAULTS, { shadow: 0 });
  return { ...read, seconds: Math.max(1, read.number("duration")) };
};

function proximityLoopSeconds(params: TemplateParams): number {
  const { number, seconds } = readProximity(params);
  return seconds * (number("cycles") > 0 ? number("cycles") : 1);
}

export const proximity01: TemplateFamily = {
  id: "proximity01",
  label: "Proximity",
  motion: "Hundreds of small cards that swell where a camera passes over them.",
  isSeamless: false,
  defaults: PROXIMITY_DEFAULTS,
  slugs: numberedSlugs("proximity", 5),
  loopSec: proximityLoopSeconds,
  beginsEmpty: (params) => readProximity(params).text("buildInOut") === "on",
  load: async () => (await import("./contents")).contents,
};
