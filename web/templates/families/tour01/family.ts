import type { TemplateParams } from "@engine/world/templates";
import { easeThrough } from "../../draw/easing";
import { readParams } from "../../draw/params";
import type { TemplateFamily } from "../../registry/family";

const TOUR_FLY_EASING = easeThrough(0.8, 0, 0.2, 1);
export const TOUR_SPIN_EASING = easeThrough(0.79, 0.2, 0.21, 0.8);

export const TOUR_DEFAULTS = {
  variant: "wip3d01",
  planeSize: 100,
  cornerRadius: 0,
  fade: 0,
  direction: "forward",
  cycles: 1,
  duration: 22.7,
  delay: 0,
  bezier: TOUR_FLY_EASING,
  fadeBg: "#000000",
};

export const readTour = (params: TemplateParams) => readParams(params, TOUR_DEFAULTS);

function tourLoopSeconds(params: TemplateParams): number {
  const { number } = readTour(params);
  return Math.max(0.5, number("duration")) * (number("cycles") > 0 ? number("cycles") : 1);
}

export const tour01: TemplateFamily = {
  id: "tour01",
  label: "Tour",
  motion: "A camera that travels from picture to picture, or looks around among them.",
  isSeamless: false,
  defaults: TOUR_DEFAULTS,
  space: { hasMiddle: false },
  slugs: ["3d-01-fly-through", "3d-02-orbit-spin"],
  loopSec: tourLoopSeconds,
  load: async () => (await import("./contents")).contents,
};
