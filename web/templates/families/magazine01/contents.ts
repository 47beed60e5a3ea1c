import { EASE_SNAP } from "../../draw/easing";
import {
  type ControlsOf,
  curve,
  formatPercent,
  formatPixels,
  formatSeconds,
  slider,
} from "../../registry/controls";
import { type FamilyContents, presetsOf, type TemplatePreset } from "../../registry/family";
import { openMagazine } from "./draw";
import { type MAGAZINE01_DEFAULTS, magazine01 } from "./family";
import { magazinePlaceholderCount } from "./leaves";

const magazine01Preset = presetsOf(magazine01);
const THUMB_SECONDS = 10;
const SHARED = {
  count: 6,
  pageSize: 90,
  curveAmount: 15,
  restCurve: 4,
  segments: 30,
  lightAmbient: 51,
  perspective: 70,
  distance: 2000,
};

const MAGAZINE01_PRESETS: readonly TemplatePreset[] = [
  magazine01Preset("magazine-01", THUMB_SECONDS, SHARED),
  magazine01Preset("magazine-02", THUMB_SECONDS, {
    ...SHARED,
    duration: 12,
    flipDuration: 4,
    stagger: 1,
    bezier: EASE_SNAP,
  }),
  magazine01Preset("magazine-08", THUMB_SECONDS, { ...SHARED, coverPause: 0.5, coverStart: true }),
  magazine01Preset("magazine-09", THUMB_SECONDS, {
    ...SHARED,
    coverPause: 0.5,
    coverStart: true,
    fullFlip: true,
  }),
];

const MAGAZINE01_MANIFEST: ControlsOf<typeof MAGAZINE01_DEFAULTS> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      slider("count", "Pages", 3, 20, 1),
      slider("pageSize", "Page size", 10, 200, 1, formatPercent),
      slider("curveAmount", "Curve amount", 0, 30, 1, formatPercent),
      slider("restCurve", "Rest curve", 0, 15, 1, formatPercent),
      slider("segments", "Segments", 4, 30, 1),
      slider("lightIntensity", "Light intensity", 0, 200, 5, formatPercent),
      slider("lightAmbient", "Light ambient", 0, 100, 1, formatPercent),
      slider("perspective", "Perspective", 10, 300, 5, formatPercent),
      slider("distance", "Distance", -3000, 3000, 50),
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
      slider("duration", "Duration", 2, 60, 0.1, formatSeconds),
      {
        ...slider("coverPause", "Cover pause", 0, 15, 0.1, formatSeconds),
        when: ({ coverStart, fullFlip }) => coverStart === true || fullFlip === true,
      },
      slider("flipDuration", "Flip duration", 0.3, 8, 0.1, formatSeconds),
      slider("stagger", "Stagger", 0, 3, 0.02, formatSeconds),
    ],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

export const contents: FamilyContents = {
  positions: magazinePlaceholderCount,
  controls: MAGAZINE01_MANIFEST,
  presets: MAGAZINE01_PRESETS,
  open: openMagazine,
  placeholders: magazinePlaceholderCount,
};
