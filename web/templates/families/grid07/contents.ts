import { type ControlsOf, curve, formatPercent, formatSeconds, slider } from "../../registry/controls";
import { type FamilyContents, presetsOf } from "../../registry/family";
import { type GRID07_DEFAULTS, grid07 } from "./family";
import { drawGrid07 } from "./place";

const GRID07_MANIFEST: ControlsOf<typeof GRID07_DEFAULTS> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      slider("cols", "Columns", 1, 4, 1),
      slider("count", "Count", 1, 12, 1),
      slider("planeSize", "Plane size", 10, 500, 5, formatPercent),
      slider("gapX", "Gap X", 10, 300, 5, formatPercent),
      slider("gapY", "Gap Y", 10, 300, 5, formatPercent),
      slider("speed", "Speed", -300, 300, 5, formatPercent),
      slider("stagger", "Stagger", 0, 500, 5, formatPercent),
      slider("offsetX", "Offset X", -100, 100, 0.5, formatPercent),
      slider("offsetY", "Offset Y", -100, 100, 0.5, formatPercent),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      slider("cycles", "Cycles", 0.25, 8, 0.25),
      slider("duration", "Duration", 3, 30, 0.1, formatSeconds),
    ],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

const GRID07_PRESETS = [presetsOf(grid07)("grid-07-4-col-upward", 0, { gapY: 65 })];

export const contents: FamilyContents = {
  controls: GRID07_MANIFEST,
  presets: GRID07_PRESETS,
  place: drawGrid07,
};
