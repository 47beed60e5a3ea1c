import type { TemplateParams } from "@document/world/templates";
import { clampRound } from "@ground/basics";
import {
  type ControlsOf,
  color,
  customRatioPairParam,
  formatDegreesTenths,
  formatPercentRounded,
  formatPercentTenths,
  formatPixelsTenths,
  type ManifestParam,
  options,
  ratioOptionsParam,
  slider,
  toggle,
  toggleOn,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { openScrapbook } from "./draw";
import { type SCRAPBOOK_DEFAULTS, scrapbookTimeline } from "./family";
import { SCRAPBOOK_PRESETS } from "./presets";

/** They decide how many steps and pieces there are. */
const lockedSliders = ["stepFps", "period", "bands", "cols", "rows", "lead"];
const placeholders = ({ count }: TemplateParams) =>
  typeof count === "number" && Number.isFinite(count) ? clampRound(count, 2, 12) : 4;

const formatSteps = (value: number) => `${Math.round(value)} step${Math.round(value) === 1 ? "" : "s"}`;
const formatPerSecond = (value: number) => `${Math.round(value * 100) / 100}/s`;

const shownIf =
  (when: (params: TemplateParams) => boolean) =>
  <C extends ManifestParam>(control: C): C => ({ ...control, when });
const grid = shownIf(({ kind }) => kind === "grid");
const strips = shownIf(({ kind }) => kind !== "grid");
const halved = shownIf(({ kind, bands = 2 }) => kind !== "grid" && bands === 2);
const deck = shownIf(({ mode }) => mode !== "reveal");
const board = shownIf(({ mode }) => mode === "reveal");
const custom = shownIf(({ mode, ratio }) => mode === "reveal" && ratio === "custom");
const pinned = shownIf(({ mode, pin }) => mode === "reveal" && pin === true);
const printed = shownIf(({ printLook }) => printLook !== false);

const SCRAPBOOK_MANIFEST: ControlsOf<typeof SCRAPBOOK_DEFAULTS, "printLook"> = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      options(
        "mode",
        "Mode",
        [
          ["flip", "Flip deck"],
          ["reveal", "Pin board"],
        ],
        "flip",
      ),
      options(
        "kind",
        "Split",
        [
          ["bands", "Bands"],
          ["columns", "Columns"],
          ["grid", "Grid"],
        ],
        "bands",
      ),
      strips(slider("bands", "Count", 2, 6, 1)),
      grid(slider("cols", "Columns", 2, 6, 1)),
      grid(slider("rows", "Rows", 2, 6, 1)),
      slider("count", "Cards", 2, 12, 1),
      halved(slider("seam", "Seam", 30, 70, 0.5, formatPercentTenths)),
      slider("marginLeft", "Margin left", 0, 25, 0.1, formatPercentTenths),
      slider("marginRight", "Margin right", 0, 25, 0.1, formatPercentTenths),
      slider("marginTop", "Margin top", 0, 25, 0.1, formatPercentTenths),
      slider("marginBottom", "Margin bottom", 0, 25, 0.1, formatPercentTenths),
      slider("gap", "Gap", 0, 30, 0.5, formatPixelsTenths),
      slider("torn", "Torn edge", 0, 8, 0.1, formatPixelsTenths),
      slider("corner", "Corners", 0, 20, 0.5, formatPixelsTenths),
      color("paper", "Paper"),
      board(ratioOptionsParam),
      custom(customRatioPairParam),
      board(toggle("pin", "Pin")),
      pinned(slider("pinSize", "Pin size", 2, 30, 0.5, formatPercentTenths)),
      pinned(slider("pinGap", "Pin gap", 0, 25, 0.5, formatPercentTenths)),
      pinned(color("pinColor", "Pin color")),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      options(
        "order",
        "Order",
        [
          ["reverse", "Reverse"],
          ["row-major", "Rows"],
          ["column-major", "Columns"],
          ["serpentine", "Snake"],
          ["column-serpentine", "Column snake"],
          ["spiral", "Spiral"],
          ["diagonal", "Diagonal"],
          ["anti-diagonal", "Diagonal from right"],
          ["random", "Random"],
        ],
        "reverse",
      ),
      slider("period", "Hold each", 1, 24, 1, formatSteps),
      slider("lead", "Phase lead", 0, 2, 1, formatSteps),
      deck(
        options(
          "holdPattern",
          "Rhythm",
          [
            ["uniform", "Even"],
            ["aligned", "Long-short"],
          ],
          "uniform",
        ),
      ),
      board(slider("hold", "Hold", 0, 60, 1, formatSteps)),
      board(
        options(
          "exitOrder",
          "Take down",
          [
            ["last-first", "Last pinned first"],
            ["first-first", "First pinned first"],
          ],
          "last-first",
        ),
      ),
      slider("stepFps", "Steps per second", 3, 15, 0.25, formatPerSecond),
      slider("seed", "Seed", 1, 100, 1),
    ],
  },
  {
    title: "Jitter",
    tab: "animation",
    collapsible: true,
    controls: [
      options(
        "jitterMode",
        "Nudge",
        [
          ["per-step", "Per step"],
          ["per-flip", "Per flip"],
          ["fixed", "Fixed"],
        ],
        "per-step",
      ),
      slider("jitterX", "Nudge X", 0, 32, 0.5, formatPixelsTenths),
      slider("jitterY", "Nudge Y", 0, 58, 0.5, formatPixelsTenths),
      slider("jitterRot", "Tilt", 0, 3, 0.1, formatDegreesTenths),
      options(
        "jitterSpread",
        "Tilt spread",
        [
          ["uniform", "Even"],
          ["lopsided", "Lopsided"],
        ],
        "uniform",
      ),
    ],
  },
  {
    title: "Seams",
    tab: "animation",
    collapsible: true,
    controls: [
      slider("seamThickness", "Thickness", 0, 15, 0.1, formatPixelsTenths),
      slider("seamShadow", "Shadow", 0, 100, 1, formatPercentRounded),
      slider("seamHighlight", "Highlight", 0, 100, 1, formatPercentRounded),
    ],
  },
  {
    title: "Paper",
    tab: "animation",
    collapsible: true,
    controls: [
      toggleOn("printLook", "Print look"),
      printed(slider("grain", "Grain", 0, 20, 0.1, formatPercentTenths)),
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
      printed(slider("blackLift", "Black floor", 0, 60, 1)),
      printed(slider("whiteCeiling", "White ceiling", 200, 255, 1)),
      printed(slider("saturation", "Saturation", 0, 100, 1, formatPercentRounded)),
      printed(slider("warmth", "Warmth", -10, 10, 0.1)),
    ],
  },
];

/** A board has a place for each of its pieces, a deck for each of its cards. */
function positions(params: TemplateParams): number {
  const { isBoard, pieces, count } = scrapbookTimeline(params);
  return isBoard ? Math.min(pieces, count) : count;
}

export const contents: FamilyContents = {
  positions,
  controls: SCRAPBOOK_MANIFEST,
  presets: SCRAPBOOK_PRESETS,
  open: openScrapbook,
  lockedSliders,
  placeholders,
};
