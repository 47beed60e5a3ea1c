import {
  type ControlsOf,
  cameraPath,
  curve,
  customRatioPairParam,
  formatPercent,
  formatPixels,
  formatSeconds,
  options,
  ratioOptionsParam,
  restAtStops,
  shadowSliderParam,
  shownWhile,
  slider,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import type { GRID_DEFAULTS } from "./family";
import { drawGrid01 } from "./place";
import { GRID_PRESETS } from "./presets";

const OFF_ON = [
  ["off", "Off"],
  ["on", "On"],
] as const;

const GRID_MANIFEST: ControlsOf<typeof GRID_DEFAULTS> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      options("zoom", "Zoom", OFF_ON),
      shownWhile("zoom", "on", slider("zoomAmount", "Zoom amount", 0, 50, 1, formatPercent)),
      options("breath", "Breath", OFF_ON),
      shownWhile("breath", "on", slider("breathAmount", "Breath amount", 0, 500, 1, formatPercent)),
      slider("planeSize", "Plane size", 100, 3000, 1, formatPixels),
      ratioOptionsParam,
      customRatioPairParam,
      slider("cornerRadius", "Corners", 0, 500, 1, formatPixels),
      shadowSliderParam(formatPercent),
      slider("gap", "Gap", 0, 2000, 1, formatPixels),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      slider("cycles", "Cycles", 0.25, 8, 0.25),
      slider("duration", "Duration", 1, 60, 0.1, formatSeconds),
      restAtStops(slider("delay", "Delay", 0, 2, 0.1, formatSeconds), ({ waypoints }) =>
        Math.max(1, (Array.isArray(waypoints) ? waypoints.length : 0) - 1),
      ),
    ],
  },
  { title: "Camera path", tab: "animation", controls: [cameraPath] },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

export const contents: FamilyContents = {
  controls: GRID_MANIFEST,
  presets: GRID_PRESETS,
  place: drawGrid01,
};
