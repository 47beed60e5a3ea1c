/*
 * Registers the line patterns as one look. For a draw, a fresh pen is made from the stage and
 * passed to the pattern that `lPattern` names, so a name offered in the parameters needs an entry
 * in the table, or the call throws.
 */
import { drawnLook } from "../kit/look";
import { drawContours } from "./contours";
import { drawEngraving, drawSpiral } from "./engraving";
import { drawFlow } from "./flow";
import { LINES_DEFAULTS, LINES_PARAMS, LINES_PRESETS } from "./params";
import { createPen, type Pen, type Stage } from "./pen";
import { drawRidges } from "./ridges";
import { drawTruchet } from "./truchet";

const PATTERNS: Readonly<Record<string, (stage: Stage, pen: Pen) => void>> = {
  "Flow field": drawFlow,
  Contours: drawContours,
  Ridgelines: drawRidges,
  Engraving: drawEngraving,
  Spiral: drawSpiral,
  "Truchet tiles": drawTruchet,
};

const renderLinesCpu = (stage: Stage) => PATTERNS[stage.params.lPattern](stage, createPen(stage));

export const lines = drawnLook({
  key: "lines",
  label: "Lines",
  description:
    "The picture as drawn lines — flow fields, contours, ridgelines, engraving, a spiral, Truchet tiles",
  base: LINES_DEFAULTS,
  params: LINES_PARAMS,
  presets: LINES_PRESETS,
  // Only the flow field uses the seconds, and at a drift speed of 0 they drop out, so the picture
  // stands still.
  readsTime: ({ lPattern, lNoiseSpeed }) => lPattern === "Flow field" && Number(lNoiseSpeed) > 0,
  draw: renderLinesCpu,
});
