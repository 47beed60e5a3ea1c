/*
 * Lists the ready-made settings of the runway family. presetsOf is bound once to the family and
 * its settings; the calls after that add an id, a time in seconds and the settings that differ, so
 * the first one changes nothing.
 */
import { easeThrough } from "../../draw/easing";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { RUNWAY, runway01 } from "./family";

const runwayPreset = presetsOf(runway01, RUNWAY);
const THUMB_SECONDS = 10;

export const RUNWAY_PRESETS: readonly TemplatePreset[] = [
  runwayPreset("runway-01", THUMB_SECONDS, {}),
  runwayPreset("runway-02", THUMB_SECONDS, {
    planeSize: 100,
    gap: 12,
    ratio: "4:5",
    zoom: "on",
    zoomAmount: 30,
    bezier: easeThrough(0.725, 0.1, 0.25, 1),
  }),
  runwayPreset("runway-03", THUMB_SECONDS, {
    planeSize: 40,
    cornerRadius: 24,
    gap: 16,
    ratio: "9:16",
    parallax: 150,
    direction: "horizontal",
    brick: "on",
    rotate: -8,
    zoom: "on",
    zoomAmount: 20,
    duration: 12,
    delay: 1,
    pathShape: "ring",
  }),
];
