import { EASE_SNAP } from "../../draw/easing";
import {
  type ControlSection,
  curve,
  customRatioPairParam,
  directions,
  formatPercent,
  formatPixels,
  formatSeconds,
  ratioOptionsParam,
  shadowSliderParam,
  slider,
  toggle,
} from "../../registry/controls";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { flip01 } from "./family";

export { flipSlotTime as slotTime, openFlip as open } from "./draw";

const preset = presetsOf(flip01);

export const presets: readonly TemplatePreset[] = [
  preset("flip-01", 2, { planeSize: 450, cornerRadius: 0 }),
  preset("flip-02", 2, { visible: 4, gap: 0, cornerRadius: 0, bezier: EASE_SNAP }),
  preset("flip-03", 2, { visible: 2, planeSize: 670, gap: 20, cornerRadius: 0 }),
  preset("flip-04", 2, { planeSize: 450, cornerRadius: 0, direction: "right" }),
  preset("flip-05", 2, { planeSize: 520, gap: 0, cornerRadius: 38, direction: "down" }),
  preset("flip-06", 2, { visible: 2, planeSize: 470, gap: 20, cornerRadius: 0, direction: "right" }),
];

export const controls: readonly ControlSection[] = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      directions("direction", "Direction", [
        ["up", "Up"],
        ["down", "Down"],
        ["left", "Left"],
        ["right", "Right"],
      ]),
      slider("count", "Count", 2, 20, 1),
      slider("visible", "Visible", 2, 6, 1),
      slider("planeSize", "Plane size", 50, 1200, 10, formatPixels),
      ratioOptionsParam,
      customRatioPairParam,
      slider("gap", "Gap", 0, 80, 1, formatPixels),
      slider("cornerRadius", "Corners", 0, 120, 1, formatPixels),
      shadowSliderParam(formatPercent),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [slider("speed", "Speed", 0.3, 6, 0.1, formatSeconds), toggle("videoLoop", "Loop videos")],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];
