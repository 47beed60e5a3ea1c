import {
  type ControlsOf,
  curve,
  customRatioPairParam,
  formatDegreesTenths,
  formatPercent,
  formatPixels,
  formatSeconds,
  options,
  ratioOptionsParam,
  shadowSliderParam,
  slider,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import type { FRAMES_DEFAULTS } from "./family";
import { drawFrames01 } from "./place";
import { FRAMES_PRESETS } from "./presets";

const formatWholeFrames = (frames: number) => `${Math.round(frames)}f`;

const FRAMES_MANIFEST: ControlsOf<typeof FRAMES_DEFAULTS> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      {
        ...options("direction", "Direction", [
          ["forward", "Forward"],
          ["reverse", "Reverse"],
        ]),
        display: "segmented" as const,
        read: ({ direction }) => (direction === -1 ? "reverse" : "forward"),
        write: (direction: string) => ({ direction: direction === "reverse" ? -1 : 1 }),
      },
      slider("planeSize", "Plane size", 20, 200, 1, formatPercent),
      ratioOptionsParam,
      customRatioPairParam,
      slider("gap", "Gap", 0, 300, 1, formatPixels),
      slider("cornerRadius", "Corners", 0, 100, 1, formatPixels),
      shadowSliderParam(formatPercent),
      slider("offsetX", "Offset X", -100, 100, 0.5, formatPercent),
      slider("offsetY", "Offset Y", -100, 100, 0.5, formatPercent),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      slider("duration", "Cycle time", 2, 15, 0.1, formatSeconds),
      slider("rowsSkipped", "Rows skipped", 0, 2, 1),
      slider("sweep", "Sweep", 0.4, 1, 0.3),
      slider("hold", "Hold", 0, 10, 1, formatWholeFrames),
      slider("tilt", "Tilt", -15, 15, 0.5, formatDegreesTenths),
    ],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

export const contents: FamilyContents = {
  controls: FRAMES_MANIFEST,
  presets: FRAMES_PRESETS,
  place: drawFrames01,
};
