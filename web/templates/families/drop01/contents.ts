import {
  type ControlsOf,
  formatDegrees,
  formatFractionAsPercent,
  formatPercentRounded,
  formatPixels,
  formatSeconds,
  hiddenWhile,
  options,
  shadowSliderParam,
  shownWhile,
  slider,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { openDrop } from "./draw";
import type { GRAVITY_DEFAULTS } from "./family";
import { GRAVITY_PRESETS } from "./presets";

/** Each of their values takes a simulation. */
const lockedSliders = [
  "cardSize",
  "gravity",
  "bounce",
  "friction",
  "spin",
  "tilt",
  "gravityDir",
  "force",
  "sizeVariance",
];

const GRAVITY_MANIFEST: ControlsOf<
  typeof GRAVITY_DEFAULTS,
  "force" | "gravityDir" | "mode" | "sizeVariance"
> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      slider("count", "Count", 2, 40, 1),
      slider("cardSize", "Card size", 40, 1200, 5, formatPixels),
      slider("sizeVariance", "Size variance", 0, 1, 0.01, formatFractionAsPercent, 0),
      slider("cornerRadius", "Corners", 0, 200, 1, formatPixels),
      shadowSliderParam(formatPercentRounded),
    ],
  },
  {
    title: "Physics",
    tab: "animation",
    controls: [
      options(
        "mode",
        "Mode",
        [
          ["pile", "Pile"],
          ["space", "Space"],
        ],
        "pile",
      ),
      slider("gravity", "Gravity", 0, 4, 0.1),
      shownWhile("mode", "space", slider("gravityDir", "Direction", 0, 360, 1, formatDegrees, 90)),
      shownWhile("mode", "space", slider("force", "Force", 0, 1, 0.01, formatFractionAsPercent, 0.3)),
      slider("bounce", "Bounce", 0, 0.9, 0.05),
      slider("friction", "Friction", 0, 1, 0.05),
      slider("spin", "Spin", 0, 0.12, 0.01),
      slider("tilt", "Tilt", 0, 60, 1, formatDegrees),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      slider("duration", "Duration", 2, 30, 0.1, formatSeconds),
      hiddenWhile("mode", "space", slider("stagger", "Stagger", 0, 1, 0.01, formatSeconds)),
      hiddenWhile("mode", "space", slider("hold", "Hold", 0, 4, 0.1, formatSeconds)),
      slider("seed", "Seed", 1, 999, 1),
    ],
  },
];

export const contents: FamilyContents = {
  positions: ({ count }) => Math.max(1, Math.trunc(Number(count)) || 12),
  controls: GRAVITY_MANIFEST,
  presets: GRAVITY_PRESETS,
  open: openDrop,
  lockedSliders,
};
