import type { TemplateParams } from "@document/world/templates";
import { EASE_SNAP } from "../../draw/easing";
import {
  type ControlsOf,
  color,
  curve,
  directions,
  formatPercent,
  formatPixels,
  formatSeconds,
  options,
  shadowSliderParam,
  slider,
  toggle,
} from "../../registry/controls";
import { type FamilyContents, presetsOf, type TemplatePreset } from "../../registry/family";
import { openWipe, wipe01SlotTime } from "./draw";
import { readWipe, type WIPE_DEFAULTS, wipe01 } from "./family";

const wipePreset = presetsOf(wipe01);

const WIPE_PRESETS: readonly TemplatePreset[] = [
  wipePreset("wipe-01", 3.34, { direction: "up", imageFit: "fill" }),
  wipePreset("wipe-02", 3.34, { direction: "right", imageFit: "fill" }),
  wipePreset("wipe-03", 5.34, { planeSize: 68, scale: 0, delay: 1, direction: "down", bezier: EASE_SNAP }),
  wipePreset("wipe-04", 5.34, { planeSize: 68, scale: 0, delay: 1, direction: "left", bezier: EASE_SNAP }),
];

const hasEdge = ({ edgeLine }: TemplateParams) => edgeLine === true;

const WIPE_MANIFEST: ControlsOf<typeof WIPE_DEFAULTS, "edgeColor" | "edgeLine" | "edgeWidth" | "transition"> =
  [
    {
      title: "Scene",
      tab: "animation",
      controls: [
        {
          ...options(
            "transition",
            "Transition",
            [
              ["reveal", "Reveal"],
              ["push", "Push"],
            ],
            "reveal",
          ),
          display: "segmented",
        },
        directions("direction", "Direction", [
          ["up", "Up"],
          ["down", "Down"],
          ["left", "Left"],
          ["right", "Right"],
        ]),
        options("imageFit", "Crop", [
          ["fit", "Fit"],
          ["fill", "Fill"],
        ]),
        slider("count", "Count", 2, 20, 1),
        slider("planeSize", "Plane size", 10, 200, 1, formatPercent),
        slider("cornerRadius", "Corners", 0, 500, 1, formatPixels),
        shadowSliderParam(formatPercent),
        slider("scale", "Scale", 0, 25, 1, formatPercent),
        {
          ...slider("feather", "Feather", 0, 20, 0.5, formatPercent),
          when: ({ transition }) => transition !== "push",
        },
        toggle("edgeLine", "Edge line"),
        { ...slider("edgeWidth", "Line width", 1, 20, 1, formatPixels, 1), when: hasEdge },
        {
          ...color("edgeColor", "Line color"),
          fallback: "#ffffff",
          opacityKey: "edgeOpacity",
          when: hasEdge,
        },
      ],
    },
    {
      title: "Timing",
      tab: "animation",
      controls: [
        slider("cycles", "Cycles", 0.25, 8, 0.25),
        slider("duration", "Duration", 0.1, 10, 0.1, formatSeconds),
        slider("delay", "Delay", 0, 5, 0.1, formatSeconds),
        toggle("videoLoop", "Loop videos"),
      ],
    },
    { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
  ];

export const contents: FamilyContents = {
  positions: (params) => readWipe(params).count,
  controls: WIPE_MANIFEST,
  presets: WIPE_PRESETS,
  open: openWipe,
  slotTime: wipe01SlotTime,
};
