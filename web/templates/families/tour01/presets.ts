/*
 * Lists the two ready-made tours; the second stores the variant that tourPath looks up, while the
 * first keeps the standard one, the fly-through.
 */
import { EASE_IN_OUT } from "../../draw/easing";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { TOUR, TOUR_SPIN_EASING, tour01 } from "./family";

const tourPreset = presetsOf(tour01, TOUR);

export const TOUR_PRESETS: readonly TemplatePreset[] = [
  tourPreset("3d-01-fly-through", 5, { planeSize: 55, bezier: EASE_IN_OUT }),
  tourPreset("3d-02-orbit-spin", 5, {
    variant: "wip3d02",
    planeSize: 55,
    duration: 9.83,
    bezier: TOUR_SPIN_EASING,
  }),
];
