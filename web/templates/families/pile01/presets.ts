/*
 * Builds the ready-made looks of the pile from its family and settings, each as a set of
 * differences in parameters.
 */
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { pile01 } from "./family";
import { PILE } from "./settings";

const pilePreset = presetsOf(pile01, PILE);
/** One card after the other at an even pace. */
const bezier = { sx: 0, sy: 0, h1x: 0, h1y: 0, h2x: 1, h2y: 1, ex: 1, ey: 1 };

/**
 * A sixth of a second is 10 whole ticks, so pile-06 lasts 17 * 10 + 10 + 150 = 330 ticks. In
 * pile-07 ten cards at 12 ticks each make 120.
 */
export const PILE_PRESETS: readonly TemplatePreset[] = [
  pilePreset("pile-01", 0, {}),
  pilePreset("pile-02", 0, { layout: "scattered", bezier }),
  pilePreset("pile-03", 0, {
    planeSize: 100,
    layout: "centered",
    cycles: 2,
    duration: 0.4,
    exit: false,
    bezier,
  }),
  pilePreset("pile-06", 5.5, {
    count: 17,
    planeSize: 52,
    layout: "loose",
    sizeVariance: 0.35,
    duration: 1 / 6,
    hold: 1 / 6,
    exitLength: 2.5,
    border: 3,
    shadow: 25,
    printLook: true,
    bezier,
  }),
  pilePreset("pile-07", 2, {
    count: 10,
    planeSize: 62,
    layout: "collage",
    endless: true,
    duration: 0.2,
    exit: false,
    border: 3,
    tape: 40,
    shadow: 4,
    printLook: true,
    bezier,
  }),
];
