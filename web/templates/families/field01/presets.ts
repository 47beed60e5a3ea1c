/*
 * Lists the four Field presets, from a slow even flight to short eased passes.
 */
import { EASE_IN_OUT_STRONG, EASE_LINEAR, EASE_SWING } from "../../draw/easing";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { FIELD, field01 } from "./family";

const fieldPreset = presetsOf(field01, FIELD);

/**
 * The wider spreads come with more cards, which keeps the scatter about as dense: 40 cards over
 * 3150 aim for 448 between neighbours, against 494 for 12 over 1900.
 */
export const FIELD_PRESETS: readonly TemplatePreset[] = [
  fieldPreset("field-01", 5, { bezier: EASE_LINEAR }),
  fieldPreset("field-02", 5, { count: 18, cycles: 6, cycleDeg: 120, duration: 2, bezier: EASE_SWING }),
  fieldPreset("field-03", 5, {
    fade: 20,
    count: 40,
    spread: 3150,
    duration: 15,
    direction: "reverse",
    bezier: EASE_LINEAR,
  }),
  fieldPreset("field-04", 5, {
    fade: 20,
    farZ: 14950,
    count: 50,
    cycles: 3,
    spread: 3150,
    duration: 4,
    direction: "reverse",
    bezier: EASE_IN_OUT_STRONG,
  }),
];
