import {
  type ControlsOf,
  curve,
  formatDegrees,
  formatPercent,
  formatPixels,
  formatSeconds,
  options,
  slider,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import type { DYNAMIC_DEFAULTS } from "./family";
import { drawDynamic01 } from "./place";
import { DYNAMIC_PRESETS } from "./presets";

const formatUnits = (value: number) => `${Math.round(value)}u`;

const DYNAMIC_MANIFEST: ControlsOf<typeof DYNAMIC_DEFAULTS> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      options("cardRotation", "Card rotation", [
        ["tangent", "Tangent"],
        ["upright", "Upright"],
        ["free", "Free"],
      ]),
      options("direction", "Direction", [
        ["forward", "Forward"],
        ["reverse", "Reverse"],
      ]),
      options("focalMode", "Focal mode", [
        ["move", "Move"],
        ["center", "Center"],
        ["track", "Track"],
      ]),
      options("imageFit", "Crop", [
        ["fit", "Fit"],
        ["fill", "Fill"],
      ]),
      slider("count", "Count", 4, 24, 1),
      slider("planeSize", "Plane size", 10, 400, 1, formatPercent),
      slider("scale", "Scale", 50, 300, 1, formatPercent),
      slider("cornerRadius", "Corners", 0, 200, 1, formatPixels),
      slider("offsetX", "Offset X", -100, 100, 0.5, formatPercent),
      slider("offsetY", "Offset Y", -100, 100, 0.5, formatPercent),
    ],
  },
  {
    title: "Path",
    tab: "animation",
    controls: [
      slider("pathStretchX", "Path stretch X", 50, 200, 1, formatPercent),
      slider("pathStretchY", "Path stretch Y", 50, 200, 1, formatPercent),
      slider("pathTilt", "Path tilt", -180, 180, 1, formatDegrees),
    ],
  },
  {
    title: "Proximity",
    tab: "animation",
    controls: [
      slider("minScale", "Min scale", 0, 100, 1, formatPercent),
      slider("maxScale", "Max scale", 0, 200, 1, formatPercent),
      slider("maxDist", "Max dist", 50, 1500, 5, formatUnits),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      slider("duration", "Duration", 1, 30, 0.1, formatSeconds),
      slider("stagger", "Stagger", 0, 100, 1, formatPercent),
    ],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

export const contents: FamilyContents = {
  controls: DYNAMIC_MANIFEST,
  presets: DYNAMIC_PRESETS,
  place: drawDynamic01,
};
