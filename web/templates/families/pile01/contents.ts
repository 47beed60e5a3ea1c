import type { TemplateParams } from "@document/world/templates";
import type { PrintLook } from "../../draw/print";
import {
  type ControlsOf,
  curve,
  customRatioPairParam,
  formatFractionAsPercent,
  formatPercentRounded,
  formatPercentTenths,
  formatPixels,
  formatSeconds,
  type ManifestParam,
  options,
  ratioOptionsParam,
  shadowSliderParam,
  slider,
  toggle,
  toggleOn,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { openPile } from "./draw";
import { PILE_DEFAULTS } from "./family";
import { PILE_PRESETS } from "./presets";
import { pileTimeline } from "./timeline";

const shownIf =
  (when: (params: TemplateParams) => boolean) =>
  <C extends ManifestParam>(control: C): C => ({ ...control, when });
const ending = shownIf(({ endless }) => endless !== true);
const leaving = shownIf(({ endless, exit }) => endless !== true && exit !== false);
const printed = shownIf(({ printLook }) => printLook === true);

const PILE_MANIFEST: ControlsOf<
  typeof PILE_DEFAULTS,
  "border" | "endless" | "grainMode" | "printLook" | "tape" | keyof PrintLook
> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      options("layout", "Layout", [
        ["centered", "Centered"],
        ["scattered", "Scattered"],
        ["rotated", "Rotated"],
        ["circle", "Circle"],
        ["loose", "Loose stack"],
        ["collage", "Collage"],
      ]),
      slider("count", "Count", 2, 24, 1),
      slider("planeSize", "Plane size", 10, 200, 1, formatPercentRounded),
      { ...ratioOptionsParam, label: "Crop" },
      customRatioPairParam,
      slider("sizeVariance", "Size variance", 0, 1, 0.01, formatFractionAsPercent, 0),
      slider("cornerRadius", "Corners", 0, 500, 1, formatPixels),
      shadowSliderParam(formatPercentRounded),
      slider("border", "Border", 0, 20, 0.5, formatPercentRounded, 0),
      slider("tape", "Tape", 0, 100, 5, formatPercentRounded, 0),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      toggle("endless", "Endless"),
      ending(toggle("startEmpty", "Start empty")),
      slider("duration", "Pop every", 0.05, 5, 0.05, formatSeconds),
      ending(slider("cycles", "Cycles", 1, 4, 1)),
      ending(slider("hold", "Hold", 0, 5, 0.1, formatSeconds, 0)),
      ending(toggleOn("exit", "Exit")),
      leaving(
        options(
          "exitFrom",
          "Exit from",
          [
            ["top", "Top"],
            ["bottom", "Bottom"],
          ],
          "top",
        ),
      ),
      leaving(slider("exitLength", "Exit length", 0, 5, 0.1, formatSeconds)),
    ],
  },
  {
    title: "Paper",
    tab: "animation",
    controls: [
      toggle("printLook", "Print look"),
      printed(slider("grain", "Grain", 0, 20, 0.1, formatPercentTenths, 10)),
      printed(
        options(
          "grainMode",
          "Grain moves",
          [
            ["per-step", "Per step"],
            ["continuous", "Every frame"],
            ["static", "Still"],
          ],
          "per-step",
        ),
      ),
      printed(slider("blackLift", "Black floor", 0, 60, 1, undefined, 15)),
      printed(slider("whiteCeiling", "White ceiling", 200, 255, 1, undefined, 245)),
      printed(slider("saturation", "Saturation", 0, 100, 1, formatPercentRounded, 70)),
      printed(slider("warmth", "Warmth", -10, 10, 0.1, undefined, 1.5)),
    ],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

/** It decides how long the loop is. */
const lockedSliders = ["exitLength"];

export const contents: FamilyContents = {
  positions: (params) => pileTimeline(params, PILE_DEFAULTS).cards,
  lockedSliders,
  controls: PILE_MANIFEST,
  presets: PILE_PRESETS,
  open: openPile,
};
