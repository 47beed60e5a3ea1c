/*
 * Lists six ready-made variants of the wheel, each with a slug, a number and the settings it fixes
 * itself. The presetsOf call binds them once to the wheel01 family and its WHEEL settings.
 */
import { EASE_LINEAR } from "../../draw/easing";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { WHEEL, wheel01 } from "./family";

const wheelPreset = presetsOf(wheel01, WHEEL);

/**
 * Only wheel-04 sets a direction; it shares the linear curve with wheel-06.
 */
export const WHEEL_PRESETS: readonly TemplatePreset[] = [
  wheelPreset("wheel-01", 1.33, { offsetY: 69 }),
  wheelPreset("wheel-02", 1.33, {
    offsetY: 69,
    dimAmount: 20,
    thumbSize: 127,
    spinThumbs: "off",
    cornerRadius: 15,
  }),
  wheelPreset("wheel-03", 1.33, { offsetY: 48, bigImage: "off", thumbSize: 158, ringRadius: 784 }),
  wheelPreset("wheel-04", 1.25, {
    count: 8,
    bigImage: "off",
    duration: 10,
    direction: "reverse",
    thumbSize: 225,
    ringRadius: 421,
    repeatImages: "off",
    bezier: EASE_LINEAR,
  }),
  wheelPreset("wheel-05", 1.6, {
    cycles: 2,
    bigImage: "off",
    duration: 8,
    thumbSize: 138,
    ringRadius: 443,
    spinThumbs: "off",
    repeatImages: "off",
  }),
  wheelPreset("wheel-06", 16 / 11, {
    count: 11,
    bigImage: "off",
    duration: 8,
    thumbSize: 71,
    ringRadius: 467,
    bezier: EASE_LINEAR,
  }),
];
