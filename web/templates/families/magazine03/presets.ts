/*
 * Lists the ready-made variants of the turning book, each a set of parameters over a shared base.
 * bookPreset is bound to the family and its settings once, and then builds each entry from a slug
 * and its values.
 */
import { EASE_IN_OUT_STRONG, EASE_LINEAR } from "../../draw/easing";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { BOOK, magazine03 } from "./family";

const bookPreset = presetsOf(magazine03, BOOK);
/**
 * Spread first in each preset, so a preset's own value would win. The manual width makes thickness
 * count even with a spine picture: 2 percent of 1450 is 29.
 */
const SHARED = { planeSize: 1450, spineWidth: "manual", thickness: 2 };

export const BOOK_PRESETS: readonly TemplatePreset[] = [
  bookPreset("magazine-03", 5, {
    ...SHARED,
    duration: 5,
    lightAngle: 0,
    lightIntensity: 125,
    bezier: EASE_IN_OUT_STRONG,
  }),
  bookPreset("magazine-04", 10, {
    ...SHARED,
    duration: 10,
    cycles: 1,
    cycleDeg: 360,
    direction: "reverse",
    lightAngle: 0,
    lightIntensity: 125,
    bezier: EASE_LINEAR,
  }),
  bookPreset("magazine-05", 8, {
    ...SHARED,
    duration: 8,
    cycles: 1,
    cycleDeg: 360,
    bezier: EASE_IN_OUT_STRONG,
  }),
  bookPreset("magazine-06", 10, {
    ...SHARED,
    duration: 10,
    cycles: 1,
    cycleDeg: 360,
    direction: "reverse",
    finish: "glossy",
    rotationX: -17,
    rotationY: -27,
    rotationZ: -11,
    lightAngle: 226,
    lightIntensity: 120,
    bezier: EASE_LINEAR,
  }),
  bookPreset("magazine-07", 5, {
    ...SHARED,
    duration: 5,
    rotationX: -18,
    rotationY: -48,
    rotationZ: 1,
    bezier: EASE_IN_OUT_STRONG,
  }),
];
