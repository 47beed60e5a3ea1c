import { EASE_IN_OUT_STEEP } from "../../draw/easing";
import {
  type ControlsOf,
  curve,
  formatPercent,
  formatPixels,
  formatSeconds,
  slider,
} from "../../registry/controls";
import { type FamilyContents, presetsOf, type TemplatePreset } from "../../registry/family";
import { type MOSAIC_DEFAULTS, mosaic01 } from "./family";
import { drawMosaic01 } from "./place";

const mosaicPreset = presetsOf(mosaic01);
const SHARED = { cols: 4, gap: 41, cornerRadius: 19, scatter: 100, bezier: EASE_IN_OUT_STEEP };

const MOSAIC_PRESETS: readonly TemplatePreset[] = [
  mosaicPreset("mosaic-01-reveal", 8, SHARED),
  mosaicPreset("mosaic-01-reveal-02", 8, { ...SHARED, hold: 35 }),
];

const MOSAIC_MANIFEST: ControlsOf<typeof MOSAIC_DEFAULTS> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      slider("cols", "Cols", 2, 12, 1),
      slider("gap", "Gap", 0, 60, 1, formatPixels),
      slider("cornerRadius", "Corners", 0, 200, 1, formatPixels),
      slider("scatter", "Scatter", 0, 100, 1, formatPercent),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      slider("duration", "Duration", 2, 30, 0.1, formatSeconds),
      slider("hold", "Hold", 0, 80, 5, formatPercent),
    ],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

export const contents: FamilyContents = {
  controls: MOSAIC_MANIFEST,
  presets: MOSAIC_PRESETS,
  place: drawMosaic01,
};
