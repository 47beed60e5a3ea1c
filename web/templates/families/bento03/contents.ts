import { EASE_IN_OUT } from "../../draw/easing";
import {
  type ControlsOf,
  curve,
  formatPercent,
  formatPixels,
  formatSeconds,
  slider,
} from "../../registry/controls";
import { type FamilyContents, presetsOf } from "../../registry/family";
import { type BENTO03_DEFAULTS, bento03 } from "./family";
import { drawBento03 } from "./place";

const BENTO03_MANIFEST: ControlsOf<typeof BENTO03_DEFAULTS> = [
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

const BENTO03_PRESETS = [presetsOf(bento03)("bento-03-slide-in-waves", 0, { bezier: EASE_IN_OUT })];

/** Its tiles show six pictures in turn. */
const placeholders = (): number => 6;

export const contents: FamilyContents = {
  controls: BENTO03_MANIFEST,
  presets: BENTO03_PRESETS,
  place: drawBento03,
  placeholders,
};
