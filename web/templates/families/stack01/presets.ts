/*
 * Lists the ready-made looks of the flat stack as two pairs, each pair differing in direction and
 * in the sign of offsetY.
 */
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { STACK01, stack01 } from "./family";

const stack01Preset = presetsOf(stack01, STACK01);
/**
 * Spread first in each preset, so a delay given further down would override it. Without delay the
 * next move follows at once.
 */
const SHARED = { delay: 0 };

/**
 * Since "up" draws at height - y, the opposite offset makes the second of a pair the exact
 * vertical mirror of the first: y - 25 against 1000 - (y - 25) at a height of 1000.
 */
export const STACK01_PRESETS: readonly TemplatePreset[] = [
  stack01Preset("stack-01", 46 / 30, {
    ...SHARED,
    planeSize: 38,
    visible: 3,
    perspective: 73,
    zoom: 150,
    offsetY: -2.5,
    duration: 1.4,
    stagger: 2 / 30,
    direction: "down",
  }),
  stack01Preset("stack-02", 46 / 30, {
    ...SHARED,
    planeSize: 38,
    visible: 3,
    perspective: 73,
    zoom: 150,
    offsetY: 2.5,
    duration: 1.4,
    stagger: 2 / 30,
    direction: "up",
  }),
  stack01Preset("stack-03", 1, {
    ...SHARED,
    planeSize: 24,
    visible: 6,
    perspective: 123,
    zoom: 267,
    offsetY: -7.5,
    duration: 1,
    stagger: 0,
    direction: "down",
  }),
  stack01Preset("stack-04", 1, {
    ...SHARED,
    planeSize: 24,
    visible: 6,
    perspective: 123,
    zoom: 267,
    offsetY: 7.5,
    duration: 1,
    stagger: 0,
    direction: "up",
  }),
];
