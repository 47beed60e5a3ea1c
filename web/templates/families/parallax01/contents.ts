import type { TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import {
  type ControlsOf,
  cameraPath,
  curve,
  customRatioPairParam,
  formatPercent,
  formatPixels,
  formatSeconds,
  ratioOptionsParam,
  shadowSliderParam,
  slider,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import type { PARALLAX_DEFAULTS } from "./family";
import { drawParallax01 } from "./place";
import { PARALLAX_PRESETS } from "./presets";

/** They decide where the cards are. */
const lockedSliders = ["density", "minSize", "maxSize", "travel", "depth"];
const parallaxPlaceholderCount = ({ density }: TemplateParams) =>
  clamp(2 * (typeof density === "number" && Number.isFinite(density) ? Math.round(density) : 8), 6, 40);

const PARALLAX_MANIFEST: ControlsOf<typeof PARALLAX_DEFAULTS> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      slider("density", "Density", 1, 30, 1),
      slider("minSize", "Min size", 10, 1500, 5, formatPixels),
      slider("maxSize", "Max size", 10, 1500, 5, formatPixels),
      ratioOptionsParam,
      customRatioPairParam,
      slider("cornerRadius", "Corners", 0, 200, 1, formatPixels),
      shadowSliderParam(formatPercent),
      slider("travel", "Travel", 50, 400, 10, formatPercent),
      slider("depth", "Depth", 0, 100, 1, formatPercent),
      slider("fade", "Fade", 0, 100, 1, formatPercent),
      slider("seed", "Seed", 1, 999, 1),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      slider("duration", "Duration", 1, 60, 0.1, formatSeconds),
      slider("delay", "Delay", 0, 2, 0.1, formatSeconds),
    ],
  },
  { title: "Camera path", tab: "animation", controls: [cameraPath] },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

export const contents: FamilyContents = {
  controls: PARALLAX_MANIFEST,
  presets: PARALLAX_PRESETS,
  place: drawParallax01,
  lockedSliders,
  placeholders: parallaxPlaceholderCount,
};
