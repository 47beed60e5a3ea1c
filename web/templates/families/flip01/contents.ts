import { EASE_SNAP } from "../../draw/easing";
import {
  type ControlsOf,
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
import { type FamilyContents, presetsOf, type TemplatePreset } from "../../registry/family";
import { flip01SlotTime, openFlip } from "./draw";
import { type FLIP_DEFAULTS, flip01, readFlip } from "./family";

const flipPreset = presetsOf(flip01);

const FLIP_PRESETS: readonly TemplatePreset[] = [
  flipPreset("flip-01", 2, { planeSize: 450, cornerRadius: 0 }),
  flipPreset("flip-02", 2, { visible: 4, gap: 0, cornerRadius: 0, bezier: EASE_SNAP }),
  flipPreset("flip-03", 2, { visible: 2, planeSize: 670, gap: 20, cornerRadius: 0 }),
  flipPreset("flip-04", 2, { planeSize: 450, cornerRadius: 0, direction: "right" }),
  flipPreset("flip-05", 2, { planeSize: 520, gap: 0, cornerRadius: 38, direction: "down" }),
  flipPreset("flip-06", 2, { visible: 2, planeSize: 470, gap: 20, cornerRadius: 0, direction: "right" }),
];

const FLIP_MANIFEST: ControlsOf<typeof FLIP_DEFAULTS> = [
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

export const contents: FamilyContents = {
  positions: (params) => readFlip(params).count,
  controls: FLIP_MANIFEST,
  presets: FLIP_PRESETS,
  open: openFlip,
  slotTime: flip01SlotTime,
};
