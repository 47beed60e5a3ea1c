import {
  type ControlsOf,
  curve,
  directions,
  formatPercent,
  formatPixels,
  formatSeconds,
  options,
  shadowSliderParam,
  shownWhile,
  slider,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import type { FLICKER_DEFAULTS } from "./family";
import { drawFlicker01 } from "./place";
import { FLICKER_PRESETS } from "./presets";

const FLICKER_MANIFEST: ControlsOf<typeof FLICKER_DEFAULTS> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      options("pacing", "Pacing", [
        ["equal", "Equal"],
        ["eased", "Eased"],
      ]),
      options("effect", "Effect", [
        ["off", "Off"],
        ["scale", "Scale"],
        ["drift", "Drift"],
      ]),
      shownWhile(
        "effect",
        "scale",
        options("scaleDir", "Scale direction", [
          ["forward", "Forward"],
          ["reverse", "Reverse"],
        ]),
      ),
      shownWhile(
        "effect",
        "drift",
        directions("driftDir", "Drift direction", [
          ["up", "Up"],
          ["down", "Down"],
          ["left", "Left"],
          ["right", "Right"],
        ]),
      ),
      shownWhile("effect", "scale", slider("scaleAmount", "Scale amount", 0, 100, 1, formatPercent)),
      shownWhile("effect", "drift", slider("driftAmount", "Drift amount", 0, 200, 1, formatPercent)),
      slider("count", "Count", 2, 30, 1),
      options("imageFit", "Crop", [
        ["fit", "Fit"],
        ["fill", "Fill"],
      ]),
      slider("planeSize", "Plane size", 1, 200, 1, formatPercent),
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
      slider("cycles", "Cycles", 0.25, 8, 0.25),
      slider("duration", "Duration", 1, 60, 0.1, formatSeconds),
      slider("delay", "Delay", 0, 5, 0.05, formatSeconds),
    ],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

export const contents: FamilyContents = {
  controls: FLICKER_MANIFEST,
  presets: FLICKER_PRESETS,
  place: drawFlicker01,
};
