import { EASE_IN_OUT, EASE_SNAP } from "../../draw/easing";
import {
  type ControlsOf,
  curve,
  directions,
  formatPercent,
  formatPixels,
  formatPixelsTenths,
  formatSeconds,
  options,
  shadowSliderParam,
  slider,
} from "../../registry/controls";
import { type FamilyContents, presetsOf, type TemplatePreset } from "../../registry/family";
import { openStories } from "./draw";
import { readStories, type STORIES_DEFAULTS, stories01 } from "./family";

const storiesPreset = presetsOf(stories01);
/** Only the pictures: no strip behind them, no rests between them. */
const BARE = { cornerRadius: 0, containerOpacity: 0, containerBlur: 0, delay: 0 };

const STORIES_PRESETS: readonly TemplatePreset[] = [
  storiesPreset("stories-01", 5, {}),
  storiesPreset("stories-02", 5, {
    count: 7,
    thumbSize: 100,
    dimAmount: 38,
    direction: "down",
    thumbAspect: "3:4",
  }),
  storiesPreset("stories-03", 5, {
    ...BARE,
    count: 9,
    selectorPad: 5.5,
    selectorStroke: 1.5,
    dimAmount: 40,
    direction: "down",
    bezier: EASE_IN_OUT,
  }),
  storiesPreset("stories-04", 5, {
    ...BARE,
    count: 5,
    selectorPad: 0,
    selectorStroke: 0,
    dimAmount: 50,
    direction: "right",
    thumbAspect: "3:4",
    bezier: EASE_SNAP,
  }),
];

const STORIES_MANIFEST: ControlsOf<typeof STORIES_DEFAULTS> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      directions("direction", "Direction", [
        ["right", "Right"],
        ["left", "Left"],
        ["down", "Down"],
        ["up", "Up"],
      ]),
      options("thumbAspect", "Thumb aspect", [
        ["1:1", "1:1"],
        ["3:4", "3:4"],
        ["4:3", "4:3"],
      ]),
      slider("count", "Count", 3, 12, 1),
      slider("bigScale", "Big scale", 100, 200, 1, formatPercent),
      slider("bigDrift", "Big drift", 0, 200, 1, formatPixels),
      slider("cornerRadius", "Corners", 0, 30, 0.5, formatPixelsTenths),
      shadowSliderParam(formatPercent),
      slider("thumbSize", "Thumb size", 40, 200, 1, formatPixels),
      slider("containerOpacity", "Container opacity", 0, 100, 1, formatPercent),
      slider("containerBlur", "Container blur", 0, 100, 1, formatPixels),
      slider("selectorPad", "Selector pad", 0, 20, 0.5, formatPixelsTenths),
      slider("selectorStroke", "Selector stroke", 0, 3, 0.5, formatPixelsTenths),
      slider("dimAmount", "Dim amount", 0, 100, 1, formatPercent),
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
      slider("delay", "Delay", 0, 2, 0.05, formatSeconds),
    ],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

export const contents: FamilyContents = {
  positions: (params) => readStories(params).count,
  controls: STORIES_MANIFEST,
  presets: STORIES_PRESETS,
  open: openStories,
};
