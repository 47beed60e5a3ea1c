import type { TemplateParams } from "@engine/world/templates";
import {
  type ControlsOf,
  curve,
  customRatioPairParam,
  formatDegrees,
  formatPercent,
  formatPixels,
  formatSeconds,
  options,
  ratioOptionsParam,
  type SliderControl,
  shadowSliderParam,
  slider,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import type { WHEEL_DEFAULTS } from "./family";
import { drawWheel01 } from "./place";
import { WHEEL_PRESETS } from "./presets";

const withBigImage = <Key extends string>(control: SliderControl<Key>): SliderControl<Key> => ({
  ...control,
  when: ({ bigImage }: TemplateParams) => bigImage === "on" || bigImage === undefined,
});

const WHEEL_MANIFEST: ControlsOf<typeof WHEEL_DEFAULTS, "anchor" | "focusDim" | "focusScale" | "ringSquash"> =
  [
    {
      title: "Scene",
      tab: "animation",
      controls: [
        options("direction", "Direction", [
          ["forward", "Forward"],
          ["reverse", "Reverse"],
        ]),
        {
          ...options("anchor", "Anchor", [
            ["top", "Top"],
            ["bottom", "Bottom"],
            ["left", "Left"],
            ["right", "Right"],
          ]),
          display: "segmented",
          read: ({ anchor }: TemplateParams) => (typeof anchor === "string" ? anchor : "top"),
        },
        options("spinThumbs", "Spin thumbs", [
          ["on", "On"],
          ["off", "Off"],
        ]),
        options("bigImage", "Background image", [
          ["on", "On"],
          ["off", "Off"],
        ]),
        withBigImage(slider("bigScale", "Big scale", 50, 200, 1, formatPercent)),
        withBigImage(slider("bigSettle", "Big settle", 0, 30, 0.5)),
        withBigImage(slider("dimAmount", "Dim amount", 0, 100, 1, formatPercent)),
        options("repeatImages", "Repeat images", [
          ["on", "On"],
          ["off", "Off"],
        ]),
        slider("count", "Count", 3, 20, 1),
        slider("ringRadius", "Ring radius", 200, 2000, 1, formatPixels),
        { ...slider("ringSquash", "Squash", 20, 100, 1, formatPercent), fallback: 100 },
        slider("thumbSize", "Thumb size", 0, 400, 1, formatPixels),
        { ...slider("focusScale", "Focus scale", 100, 250, 1, formatPercent), fallback: 100 },
        { ...slider("focusDim", "Focus dim", 0, 100, 1, formatPercent), fallback: 0 },
        ratioOptionsParam,
        customRatioPairParam,
        slider("cornerRadius", "Corners", 0, 50, 0.5, formatPixels),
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
        slider("duration", "Duration", 2, 60, 0.1, formatSeconds),
        slider("cycleDeg", "Cycle deg", 30, 720, 1, formatDegrees),
        slider("delay", "Delay", 0, 2, 0.05, formatSeconds),
      ],
    },
    { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
  ];

export const contents: FamilyContents = {
  controls: WHEEL_MANIFEST,
  presets: WHEEL_PRESETS,
  place: drawWheel01,
};
