import { EASE_IN_OUT_STEEP, easeThrough } from "../../draw/easing";
import {
  type ControlsOf,
  curve,
  customRatioPairParam,
  formatDegrees,
  formatPercent,
  formatPixels,
  formatSeconds,
  options,
  ratioOptionsParam,
  shadowSliderParam,
  slider,
  toggle,
} from "../../registry/controls";
import { type FamilyContents, presetsOf, type TemplatePreset } from "../../registry/family";
import { type SCALEUP_DEFAULTS, scaleup01 } from "./family";
import { drawScaleup01, scaleup01SlotTime } from "./place";

const scaleupPreset = presetsOf(scaleup01);

const SCALEUP_PRESETS: readonly TemplatePreset[] = [
  scaleupPreset("scale-01", 4, {}),
  scaleupPreset("scale-02", 4, { scaleStyle: "recede" }),
  scaleupPreset("scale-03", 4, { spin: -45, bezier: easeThrough(0.16, 1, 0.3, 1) }),
  scaleupPreset("scale-04", 6, { duration: 4, stagger: 0.6, growFrom: "bottom", bezier: EASE_IN_OUT_STEEP }),
];

const SCALEUP_MANIFEST: ControlsOf<typeof SCALEUP_DEFAULTS, "sizeStep"> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      options("scaleStyle", "Scale style", [
        ["bloom", "Zoom in"],
        ["recede", "Zoom out"],
      ]),
      {
        ...options("growFrom", "Grow from", [
          ["center", "Center"],
          ["top", "Top"],
          ["bottom", "Bottom"],
          ["left", "Left"],
          ["right", "Right"],
          ["alternate", "Alternate"],
          ["cycle", "Cycle"],
        ]),
        display: "select",
      },
      options("imageFit", "Crop", [
        ["fit", "Fit"],
        ["fill", "Fill"],
      ]),
      ratioOptionsParam,
      customRatioPairParam,
      slider("count", "Count", 2, 20, 1),
      slider("planeSize", "Plane size", 5, 400, 1, formatPercent),
      slider("sizeStep", "Size step", -30, 30, 1, formatPercent, 0),
      slider("cornerRadius", "Corners", 0, 200, 1, formatPixels),
      shadowSliderParam(formatPercent),
      slider("offsetX", "Offset X", -100, 100, 0.5, formatPercent),
      slider("offsetY", "Offset Y", -100, 100, 0.5, formatPercent),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      slider("duration", "Duration", 0.3, 6, 0.1, formatSeconds),
      slider("stagger", "Stagger", 0.05, 3, 0.05, formatSeconds),
      toggle("videoLoop", "Loop videos"),
    ],
  },
  {
    title: "Style",
    tab: "animation",
    controls: [slider("spin", "Spin", -180, 180, 5, formatDegrees)],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

export const contents: FamilyContents = {
  controls: SCALEUP_MANIFEST,
  presets: SCALEUP_PRESETS,
  place: drawScaleup01,
  slotTime: scaleup01SlotTime,
};
