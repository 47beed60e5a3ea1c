import { EASE_IN_OUT } from "../../draw/easing";
import {
  type ControlSection,
  curve,
  formatPercent,
  formatPixels,
  formatSeconds,
  slider,
} from "../../registry/controls";
import { presetsOf } from "../../registry/family";
import { bento03 } from "./family";

export { placeWaves as place } from "./place";

export const controls: readonly ControlSection[] = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      slider("count", "Count", 2, 30, 1),
      slider("planeSize", "Plane size", 10, 500, 5, formatPercent),
      slider("cornerRadius", "Corners", 0, 200, 1, formatPixels),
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

export const presets = [presetsOf(bento03)("bento-03-slide-in-waves", 0, { bezier: EASE_IN_OUT })];

/** Its tiles show six pictures in turn. */
export const placeholders = (): number => 6;
