import { EASE_LINEAR } from "../../draw/easing";
import {
  type ControlsOf,
  curve,
  formatPercent,
  formatPixels,
  formatSeconds,
  options,
  slider,
  toggle,
} from "../../registry/controls";
import { type FamilyContents, presetsOf, type TemplatePreset } from "../../registry/family";
import { openSpin, spin01SlotTime } from "./draw";
import { readSpin, type SPIN_DEFAULTS, spin01 } from "./family";

const spinPreset: ReturnType<typeof presetsOf> = (slug, thumbDur, overrides) =>
  presetsOf(spin01)(slug, thumbDur, { isShareOfFrame: true, ...overrides });

const SPIN_PRESETS: readonly TemplatePreset[] = [
  spinPreset("spin-01", 2, { imageScale: 65, duration: 8 }),
  spinPreset("spin-02", 1.75, { imageScale: 65, duration: 7, direction: "reverse", axis: "x" }),
  spinPreset("spin-03", 3, { imageScale: 60, duration: 12, direction: "reverse", bezier: EASE_LINEAR }),
  spinPreset("spin-04", 2.5, { imageScale: 60, duration: 10, axis: "x", bezier: EASE_LINEAR }),
  spinPreset("spin-05", 4, { imageScale: 65, duration: 8, alternateAxis: true }),
  spinPreset("spin-06", 3.5, {
    imageScale: 65,
    duration: 7,
    direction: "reverse",
    axis: "x",
    alternateAxis: true,
  }),
];

const SPIN_MANIFEST: ControlsOf<typeof SPIN_DEFAULTS, "alternateAxis"> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      options("direction", "Direction", [
        ["forward", "Forward"],
        ["reverse", "Reverse"],
      ]),
      options("axis", "Axis", [
        ["y", "Y"],
        ["x", "X"],
      ]),
      toggle("alternateAxis", "Alternate"),
      slider("count", "Count", 2, 12, 1),
      slider("imageScale", "Image scale", 20, 200, 1, formatPercent),
      slider("perspective", "Perspective", 0, 100, 1, formatPercent),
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
      slider("duration", "Duration", 1, 30, 0.1, formatSeconds),
      slider("delay", "Delay", 0, 2, 0.05, formatSeconds),
      toggle("videoLoop", "Loop videos"),
    ],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

export const contents: FamilyContents = {
  positions: (params) => readSpin(params).count,
  controls: SPIN_MANIFEST,
  presets: SPIN_PRESETS,
  open: openSpin,
  slotTime: spin01SlotTime,
};
