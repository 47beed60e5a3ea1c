import type { TemplateParams } from "@document/world/templates";
import {
  type ControlsOf,
  curve,
  customRatioPairParam,
  formatDegrees,
  formatPercent,
  formatPixels,
  formatSeconds,
  type ManifestParam,
  options,
  ratioOptionsParam,
  shadowSliderParam,
  slider,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import type { MARQUEE_DEFAULTS } from "./family";
import { drawMarquee01 } from "./place";
import { MARQUEE_PRESETS } from "./presets";

const lanesOf = ({ lanes }: TemplateParams) => Number(lanes ?? 3);
const withSeveral = <C extends ManifestParam>(control: C): C => ({
  ...control,
  when: (params: TemplateParams) => lanesOf(params) > 1,
});

const LANES = [1, 2, 3, 4, 5, 6] as const;
const offset = (lane: (typeof LANES)[number], label: string, when: (lanes: number) => boolean) => ({
  ...slider(`offset${lane}`, label, -100, 100, 1, formatPercent),
  when: (params: TemplateParams) => when(lanesOf(params)),
});

const MARQUEE_MANIFEST: ControlsOf<typeof MARQUEE_DEFAULTS> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      withSeveral(
        options("motion", "Motion", [
          ["continuous", "Continuous"],
          ["stepped", "Stepped"],
        ]),
      ),
      options("axis", "Axis", [
        ["vertical", "Vertical"],
        ["horizontal", "Horizontal"],
      ]),
      options("direction", "Direction", [
        ["forward", "Forward"],
        ["reverse", "Reverse"],
      ]),
      withSeveral(
        options("alternate", "Alternate", [
          ["off", "Off"],
          ["on", "On"],
        ]),
      ),
      slider("lanes", "Columns", 1, 6, 1),
      slider("count", "Count", 0, 40, 1),
      slider("planeSize", "Plane size", 10, 500, 1, formatPercent),
      ratioOptionsParam,
      customRatioPairParam,
      slider("cornerRadius", "Corners", 0, 200, 1, formatPixels),
      shadowSliderParam(formatPercent),
      slider("gap", "Gap", 0, 100, 1, formatPercent),
      slider("angle", "Angle", -45, 45, 1, formatDegrees),
      offset(1, "Offset", (lanes) => lanes <= 1),
      ...LANES.map((lane) => offset(lane, `Column ${lane} offset`, (lanes) => lanes > 1 && lanes >= lane)),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      slider("cycles", "Cycles", 0.25, 8, 0.25),
      slider("duration", "Duration", 5, 60, 0.1, formatSeconds),
      {
        ...slider("hold", "Hold", 0, 90, 5, formatPercent),
        when: (params) => lanesOf(params) > 1 && params.motion === "stepped",
      },
      withSeveral(slider("stagger", "Stagger", 0, 100, 1, formatPercent)),
    ],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

export const contents: FamilyContents = {
  controls: MARQUEE_MANIFEST,
  presets: MARQUEE_PRESETS,
  place: drawMarquee01,
};
