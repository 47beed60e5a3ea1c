/*
 * Declares the settings of the tour and the entry under which it is registered. The variant has no
 * control: it is stored by a preset, picks the path and decides which controls apply. The loop
 * length is worked out here from the same settings that the camera reads, and the contents are
 * imported only when load is called.
 */
import type { TemplateParams } from "@document/world/templates";
import { easeThrough } from "../../draw/easing";
import type { TemplateFamily } from "../../registry/family";
import { choice, curve, either, settings, slider, withoutControl } from "../../registry/settings";
import { percent, pixels, seconds } from "../../registry/units";

const TOUR_FLY_EASING = easeThrough(0.8, 0, 0.2, 1);
export const TOUR_SPIN_EASING = easeThrough(0.79, 0.2, 0.21, 0.8);

/**
 * The duration has two sliders for one value: 5 to 60 seconds, or 3 to 30 for the variant
 * "wip3d02", which is also the one that offers a direction.
 */
export const TOUR = settings({
  Scene: {
    direction: choice(
      "Direction",
      { forward: "Forward", reverse: "Reverse" },
      { is: "forward", when: { variant: "wip3d02" } },
    ),
    planeSize: slider("Plane size", { from: 10, to: 500, by: 5, is: 100, as: percent }),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: pixels }),
    fade: slider("Fade", { from: 0, to: 100, is: 0, as: percent }),
    variant: withoutControl({ is: "wip3d01" }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 8, by: 0.25, is: 1 }),
    duration: either(
      slider("Duration", { from: 5, to: 60, by: 0.1, is: 22.7, as: seconds, unless: { variant: "wip3d02" } }),
      slider("Duration", { from: 3, to: 30, by: 0.1, is: 22.7, as: seconds, when: { variant: "wip3d02" } }),
    ),
    delay: slider("Delay", { from: 0, to: 3, by: 0.05, is: 0, as: seconds }),
  },
  Easing: {
    bezier: curve("Feel", TOUR_FLY_EASING),
  },
});

export const readTour = (params: TemplateParams) => TOUR.read(params);

function tourLoopSeconds(params: TemplateParams): number {
  const tour = readTour(params);
  // The floor of half a second is the same as in arrangeTour and has to stay so, or the loop would
  // not end with a whole round. Cycles of zero or less count as one; 22.7 seconds and 2 cycles
  // give 45.4.
  return Math.max(0.5, tour.duration) * (tour.cycles > 0 ? tour.cycles : 1);
}

export const tour01: TemplateFamily = {
  id: "tour01",
  label: "Tour",
  motion: "A camera that travels from picture to picture, or looks around among them.",
  isSeamless: false,
  defaults: TOUR.defaults,
  space: { hasMiddle: false },
  slugs: ["3d-01-fly-through", "3d-02-orbit-spin"],
  loopSec: tourLoopSeconds,
  load: async () => (await import("./contents")).contents,
};
