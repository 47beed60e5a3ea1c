import {
  type ControlsOf,
  cameraPath,
  curve,
  formatDegrees,
  formatPercent,
  formatPixels,
  formatSeconds,
  options,
  shadowSliderParam,
  slider,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import type { PROXIMITY_DEFAULTS } from "./family";
import { drawProximity01 } from "./place";
import { PROXIMITY_PRESETS } from "./presets";

const PROXIMITY_MANIFEST: ControlsOf<typeof PROXIMITY_DEFAULTS> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      options("buildInOut", "Intro", [
        ["off", "Off"],
        ["on", "On"],
      ]),
      options("imageFit", "Crop", [
        ["fit", "Fit"],
        ["fill", "Fill"],
      ]),
      slider("count", "Count", 50, 800, 10),
      slider("cornerRadius", "Corners", 0, 100, 1, formatPixels),
      shadowSliderParam(formatPercent),
      slider("tilt", "Tilt", 0, 45, 1, formatDegrees),
      slider("sizeMix", "Size mix", 0, 100, 1, formatPercent),
    ],
  },
  {
    title: "Proximity",
    tab: "animation",
    controls: [
      slider("minScale", "Min scale", 0, 100, 1, formatPercent),
      slider("maxScale", "Max scale", 0, 200, 1, formatPercent),
      slider("maxDist", "Max distance", 5, 100, 1, formatPercent),
      slider("atmosphere", "Fade", 0, 100, 1, formatPercent),
    ],
  },
  { title: "Effects", tab: "animation", controls: [slider("blur", "Blur", 0, 100, 1, formatPercent)] },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      slider("duration", "Duration", 4, 30, 0.1, formatSeconds),
      slider("panRange", "Pan range", 0, 200, 5, formatPercent),
    ],
  },
  { title: "Camera path", tab: "animation", controls: [cameraPath] },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

/** It decides how many columns the field has. */
const lockedSliders = ["panRange"];

export const contents: FamilyContents = {
  lockedSliders,
  controls: PROXIMITY_MANIFEST,
  presets: PROXIMITY_PRESETS,
  place: drawProximity01,
};
