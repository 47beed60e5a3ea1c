import {
  type ControlsOf,
  curve,
  customRatioPairParam,
  directions,
  formatFrames,
  formatPercent,
  formatPixels,
  formatSeconds,
  ratioOptionsParam,
  shadowSliderParam,
  slider,
  toggle,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import type { STACK01_DEFAULTS } from "./family";
import { drawStack01 } from "./place";
import { STACK01_PRESETS } from "./presets";

const STACK01_MANIFEST: ControlsOf<typeof STACK01_DEFAULTS> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      directions("direction", "Direction", [
        ["down", "Down"],
        ["up", "Up"],
      ]),
      slider("count", "Count", 2, 20, 1),
      slider("planeSize", "Plane size", 10, 200, 1, formatPercent),
      ratioOptionsParam,
      customRatioPairParam,
      slider("cornerRadius", "Corners", 0, 500, 1, formatPixels),
      shadowSliderParam(formatPercent),
      slider("visible", "Visible", 2, 8, 1),
      slider("perspective", "Perspective", 0, 1000, 1),
      slider("zoom", "Zoom", 50, 300, 1, formatPercent),
      slider("offsetX", "Offset X", -100, 100, 0.5, formatPercent),
      slider("offsetY", "Offset Y", -100, 100, 0.5, formatPercent),
      slider("depthFade", "Fade", 0, 100, 1, formatPercent),
      toggle("solo", "Solo"),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      slider("cycles", "Cycles", 0.25, 8, 0.25),
      slider("duration", "Duration", 0.1, 10, 0.05, formatSeconds),
      slider("stagger", "Stagger", 0, 0.5, 1 / 30, formatFrames),
      slider("delay", "Delay", 0, 5, 1 / 30, formatFrames),
    ],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

export const contents: FamilyContents = {
  controls: STACK01_MANIFEST,
  presets: STACK01_PRESETS,
  place: drawStack01,
};
