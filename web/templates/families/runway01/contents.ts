import type { TemplateParams } from "@document/world/templates";
import {
  type ControlsOf,
  changedPath,
  curve,
  customRatioPairParam,
  formatDegreesTenths,
  formatPercentRounded,
  formatPixels,
  formatSeconds,
  type OptionsControl,
  options,
  ratioOptionsParam,
  restAtStops,
  shadowSliderParam,
  shownWhile,
  slider,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { type RUNWAY_DEFAULTS, readRunway } from "./family";
import { drawRunway01 } from "./place";
import { RUNWAY_PRESETS } from "./presets";
import { runwayPathPointCount } from "./tour";

const lockedSliders = ["parallax"];

const OFF_ON = [
  ["off", "Off"],
  ["on", "On"],
] as const;

const shape = (value: string, vertical: string, horizontal = vertical) => ({ value, vertical, horizontal });
const SHAPES = [
  shape("diamond", "Diamond", "Bounce"),
  shape("zigzag", "Zigzag"),
  shape("ring", "Ring"),
  shape("eight", "Figure eight", "Shuttle"),
  shape("steps", "Steps"),
];

const pathShape: OptionsControl<"pathShape"> = {
  kind: "options",
  key: "pathShape",
  label: "Path shape",
  options: ({ direction }: TemplateParams) =>
    SHAPES.map(({ value, vertical, horizontal }) => ({
      value,
      label: direction === "horizontal" ? horizontal : vertical,
    })),
  read: ({ pathShape }) => (typeof pathShape === "string" ? pathShape : "diamond"),
  // A tour with more stops takes longer, instead of the camera hurrying.
  write(shape, params) {
    const [before, after] = [params.pathShape, shape].map(runwayPathPointCount);
    if (before === after) return { pathShape: shape };
    const { delay } = readRunway(params);
    const longer = (seconds: number) => after * (Math.max(0.1, seconds - before * delay) / before + delay);
    return { pathShape: shape, ...changedPath(params, longer) };
  },
};

const RUNWAY_MANIFEST: ControlsOf<typeof RUNWAY_DEFAULTS> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      options(
        "direction",
        "Direction",
        [
          ["vertical", "Vertical"],
          ["horizontal", "Horizontal"],
        ],
        "vertical",
      ),
      options("zoom", "Zoom", OFF_ON),
      shownWhile("zoom", "on", slider("zoomAmount", "Zoom amount", 0, 50, 1, formatPercentRounded)),
      { ...ratioOptionsParam, label: "Cell ratio" },
      customRatioPairParam,
      slider("planeSize", "Plane size", 10, 200, 1, formatPercentRounded),
      slider("cornerRadius", "Corners", 0, 500, 1, formatPixels),
      shadowSliderParam(formatPercentRounded),
      slider("gap", "Gap", 0, 500, 1, formatPixels),
      slider("parallax", "Parallax", 0, 200, 1, formatPercentRounded),
      options("brick", "Brick", OFF_ON, "off"),
      slider("rotate", "Rotate", -45, 45, 0.5, formatDegreesTenths, 0),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      slider("cycles", "Cycles", 0.25, 8, 0.25),
      slider("duration", "Duration", 1, 60, 0.1, formatSeconds),
      restAtStops(slider("delay", "Delay", 0, 5, 0.05, formatSeconds), (params) =>
        runwayPathPointCount(params.pathShape),
      ),
    ],
  },
  {
    title: "Camera path",
    tab: "animation",
    controls: [pathShape, options("reverse", "Reverse", OFF_ON, "off")],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

export const contents: FamilyContents = {
  controls: RUNWAY_MANIFEST,
  presets: RUNWAY_PRESETS,
  place: drawRunway01,
  lockedSliders,
};
