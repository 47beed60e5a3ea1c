import type { TemplateParams } from "@document/world/templates";
import {
  type ControlsOf,
  curve,
  customRatioPairParam,
  directions,
  formatFrames,
  formatPercent,
  formatPixels,
  formatSeconds,
  hiddenWhile,
  type OptionsControl,
  options,
  ratioOptionsParam,
  shadowSliderParam,
  shownWhile,
  slider,
  toggle,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import type { CAROUSEL_DEFAULTS } from "./family";
import { drawCarousel01 } from "./place";
import { CAROUSEL_PRESETS } from "./presets";

const isVertical = ({ direction }: TemplateParams) => direction === "up" || direction === "down";

/** Start, middle and end are named by where they are for the direction of the belt. */
const ends = (params: TemplateParams, isAcross: boolean) => {
  const [start, end] = isVertical(params) === isAcross ? ["Left", "Right"] : ["Top", "Bottom"];
  return [
    { value: "start", label: start },
    { value: "center", label: "Center" },
    { value: "end", label: end },
  ];
};

const alignment: OptionsControl<"align"> = {
  kind: "options",
  key: "align",
  label: "Alignment",
  display: "select",
  options: (params) => ends(params, true),
  read: ({ align }) => (typeof align === "string" ? align : "center"),
};

const scale: OptionsControl<"scaleFocus"> = {
  kind: "options",
  key: "scaleFocus",
  label: "Scale",
  display: "select",
  options: (params) => [{ value: "off", label: "Off" }, ...ends(params, false)],
  read: ({ scaleCenter, scaleFocus }) => (scaleCenter === "on" ? String(scaleFocus) : "off"),
  write: (focus) => (focus === "off" ? { scaleCenter: "off" } : { scaleCenter: "on", scaleFocus: focus }),
};

const tiltStyle: OptionsControl<"tiltStyle"> = {
  ...options("tiltStyle", "Tilt style", [
    ["off", "Off"],
    ["fan", "Fan"],
    ["uniform", "Uniform"],
    ["alternate", "Alternate"],
  ]),
  // One that tilts nothing would look broken.
  write: (style, { tilt }) => ({ tiltStyle: style, ...(style !== "off" && tilt === 0 && { tilt: 30 }) }),
};

const CAROUSEL_MANIFEST: ControlsOf<typeof CAROUSEL_DEFAULTS, "align"> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      directions("direction", "Direction", [
        ["up", "Up"],
        ["down", "Down"],
        ["left", "Left"],
        ["right", "Right"],
      ]),
      alignment,
      scale,
      shownWhile("scaleCenter", "on", slider("centerScale", "Scale amount", 1, 3, 0.05)),
      tiltStyle,
      hiddenWhile("tiltStyle", "off", slider("tilt", "Tilt amount", -100, 100, 1)),
      slider("count", "Count", 2, 20, 1),
      slider("planeSize", "Plane size", 50, 3000, 1, formatPixels),
      ratioOptionsParam,
      customRatioPairParam,
      slider("cornerRadius", "Corners", 0, 500, 1, formatPixels),
      shadowSliderParam(formatPercent),
      slider("gap", "Gap", 0, 1000, 1, formatPixels),
      slider("offsetX", "Offset X", -100, 100, 0.5, formatPercent),
      slider("offsetY", "Offset Y", -100, 100, 0.5, formatPercent),
      slider("depthFade", "Fade", 0, 100, 1, formatPercent),
      toggle("solo", "Solo"),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      slider("cycles", "Cycles", 0.25, 8, 0.25),
      slider("duration", "Duration", 0.1, 10, 0.1, formatSeconds),
      slider("stagger", "Stagger", 0, 0.5, 1 / 30, formatFrames),
      slider("delay", "Delay", 0, 2, 1 / 30, formatFrames),
    ],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

export const contents: FamilyContents = {
  controls: CAROUSEL_MANIFEST,
  presets: CAROUSEL_PRESETS,
  place: drawCarousel01,
};
