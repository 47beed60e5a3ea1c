/*
 * Holds the settings of the scrapbook family and derives from them the grid, the bounded counts
 * and the length of the motion. Motion is counted in steps, and stepFps alone turns these into
 * seconds. scrapbookTimeline is the reading that drawing, positions and loop length share, so a
 * bound changed there reaches all three.
 */
import type { TemplateParams } from "@document/world/templates";
import { clamp, clampRound } from "@ground/basics";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  cardRatio,
  choice,
  color,
  during,
  type Stored,
  settings,
  slider,
  toggle,
  withoutControl,
} from "../../registry/settings";
import { degreeTenths, percentTenths, pixelTenths, wholePercent } from "../../registry/units";
import { followInCircle } from "../../slots/places";

/**
 * Rounds before it chooses the word, so that 1.4 reads "1 step" and not "1 steps".
 */
const formatSteps = (value: number) => `${Math.round(value)} step${Math.round(value) === 1 ? "" : "s"}`;
const formatPerSecond = (value: number) => `${Math.round(value * 100) / 100}/s`;
/**
 * The seam slider moves one dividing line, so it is offered for exactly two strips. Settings that
 * store no number of bands count as two, the standard, and a grid never qualifies, whatever number
 * of bands is still stored.
 */
const isHalved = ({ kind, bands = 2 }: Stored<"kind" | "bands">) => kind !== "grid" && bands === 2;

/**
 * The ranges here are those of the sliders. Stored numbers can lie outside them and are bounded
 * again, more widely, where they are used: count ends at 12 on the slider but at 64 in
 * scrapbookTimeline. The conditions decide when a control applies; bands counts strips unless the
 * split is a grid, and cols and rows take over when it is.
 */
export const SCRAPBOOK = settings(
  {
    Scene: {
      mode: choice("Mode", { flip: "Flip deck", reveal: "Pin board" }, { is: "flip" }),
      kind: choice("Split", { bands: "Bands", columns: "Columns", grid: "Grid" }, { is: "bands" }),
      bands: slider("Count", { from: 2, to: 6, is: 2, unless: { kind: "grid" } }),
      cols: slider("Columns", { from: 2, to: 6, is: 3, when: { kind: "grid" } }),
      rows: slider("Rows", { from: 2, to: 6, is: 4, when: { kind: "grid" } }),
      count: slider("Cards", { from: 2, to: 12, is: 4 }),
      seam: slider("Seam", { from: 30, to: 70, by: 0.5, is: 50, as: percentTenths, when: isHalved }),
      marginLeft: slider("Margin left", { from: 0, to: 25, by: 0.1, is: 4000 / 1080, as: percentTenths }),
      marginRight: slider("Margin right", { from: 0, to: 25, by: 0.1, is: 4000 / 1080, as: percentTenths }),
      marginTop: slider("Margin top", { from: 0, to: 25, by: 0.1, is: 4000 / 1920, as: percentTenths }),
      marginBottom: slider("Margin bottom", { from: 0, to: 25, by: 0.1, is: 4000 / 1920, as: percentTenths }),
      gap: slider("Gap", { from: 0, to: 30, by: 0.5, is: 8, as: pixelTenths }),
      torn: slider("Torn edge", { from: 0, to: 8, by: 0.1, is: 1, as: pixelTenths }),
      corner: slider("Corners", { from: 0, to: 20, by: 0.5, is: 5, as: pixelTenths }),
      paper: color("Paper", { is: "#E9E7E3" }),
      ...during({ mode: "reveal" }, cardRatio()),
      pin: toggle("Pin", { is: false, when: { mode: "reveal" } }),
      ...during(
        { mode: "reveal", pin: true },
        {
          pinSize: slider("Pin size", { from: 2, to: 30, by: 0.5, is: 11, as: percentTenths }),
          pinGap: slider("Pin gap", { from: 0, to: 25, by: 0.5, is: 3.5, as: percentTenths }),
          pinColor: color("Pin color", { is: "#E9E1CF" }),
        },
      ),
      fadeBg: withoutControl({ is: "#000000" }),
    },
    Time: {
      order: choice(
        "Order",
        {
          reverse: "Reverse",
          "row-major": "Rows",
          "column-major": "Columns",
          serpentine: "Snake",
          "column-serpentine": "Column snake",
          spiral: "Spiral",
          diagonal: "Diagonal",
          "anti-diagonal": "Diagonal from right",
          random: "Random",
        },
        { is: "reverse" },
      ),
      period: slider("Hold each", { from: 1, to: 24, is: 2, as: formatSteps }),
      lead: slider("Phase lead", { from: 0, to: 2, is: 1, as: formatSteps }),
      holdPattern: choice(
        "Rhythm",
        { uniform: "Even", aligned: "Long-short" },
        { is: "uniform", unless: { mode: "reveal" } },
      ),
      hold: slider("Hold", { from: 0, to: 60, is: 8, as: formatSteps, when: { mode: "reveal" } }),
      exitOrder: choice(
        "Take down",
        { "last-first": "Last pinned first", "first-first": "First pinned first" },
        { is: "last-first", when: { mode: "reveal" } },
      ),
      stepFps: slider("Steps per second", { from: 3, to: 15, by: 0.25, is: 5, as: formatPerSecond }),
      seed: slider("Seed", { from: 1, to: 100, is: 1 }),
    },
    Jitter: {
      jitterMode: choice(
        "Nudge",
        { "per-step": "Per step", "per-flip": "Per flip", fixed: "Fixed" },
        { is: "per-step" },
      ),
      jitterX: slider("Nudge X", { from: 0, to: 32, by: 0.5, is: 3, as: pixelTenths }),
      jitterY: slider("Nudge Y", { from: 0, to: 58, by: 0.5, is: 3, as: pixelTenths }),
      jitterRot: slider("Tilt", { from: 0, to: 3, by: 0.1, is: 0.4, as: degreeTenths }),
      jitterSpread: choice("Tilt spread", { uniform: "Even", lopsided: "Lopsided" }, { is: "uniform" }),
    },
    Seams: {
      seamThickness: slider("Thickness", { from: 0, to: 15, by: 0.1, is: 5, as: pixelTenths }),
      seamShadow: slider("Shadow", { from: 0, to: 100, is: 50, as: wholePercent }),
      seamHighlight: slider("Highlight", { from: 0, to: 100, is: 100, as: wholePercent }),
    },
    Paper: {
      printLook: toggle("Print look", { missing: true }),
      ...during(
        { printLook: true },
        {
          grain: slider("Grain", { from: 0, to: 20, by: 0.1, is: 10, as: percentTenths }),
          grainMode: choice(
            "Grain moves",
            { "per-step": "Per step", continuous: "Every frame", static: "Still" },
            { is: "per-step" },
          ),
          blackLift: slider("Black floor", { from: 0, to: 60, is: 15 }),
          whiteCeiling: slider("White ceiling", { from: 200, to: 255, is: 245 }),
          saturation: slider("Saturation", { from: 0, to: 100, is: 70, as: wholePercent }),
          warmth: slider("Warmth", { from: -10, to: 10, by: 0.1, is: 1.5 }),
        },
      ),
    },
  },
  { Jitter: { collapsible: true }, Seams: { collapsible: true }, Paper: { collapsible: true } },
);

/**
 * Taken from the reader itself, so a setting added above is known here without a second list.
 */
type Settings = ReturnType<typeof SCRAPBOOK.read>;

/**
 * Both are at least 1 when they come from scrapbookGrid, so their product can serve as a number of
 * pieces.
 */
export interface Grid {
  cols: number;
  rows: number;
}

/** Into how many columns and rows the frame is cut. */
function scrapbookGrid({ kind, ...stored }: Pick<Settings, "kind" | "cols" | "rows" | "bands">): Grid {
  // Only here do the stored cols and rows matter. The bound of 12 each keeps a grid to 144 pieces.
  if (kind === "grid") return { cols: clampRound(stored.cols, 1, 12), rows: clampRound(stored.rows, 1, 12) };
  // One number serves both kinds of strips: 3 gives 3 by 1 as columns and 1 by 3 as bands.
  const strips = clampRound(stored.bands, 1, 12);
  return kind === "columns" ? { cols: strips, rows: 1 } : { cols: 1, rows: strips };
}

/** How many steps each card of a deck stays. */
const scrapbookHoldPattern = (name: string, period: number) =>
  name === "uniform" ? [period] : [period + 1, 1];

/** How the frame is cut, and how many steps the motion takes. */
export function scrapbookTimeline(params: TemplateParams) {
  const read = SCRAPBOOK.read(params);
  const grid = scrapbookGrid(read);
  const pieces = grid.cols * grid.rows;
  // On a board this is the number of different cards and doesn't change how long the motion takes;
  // in a deck it does.
  const count = clampRound(read.count, 1, 64);
  const period = clampRound(read.period, 1, 240);
  const isBoard = read.mode === "reveal";
  // A period of 2 gives [2] for the even rhythm and [3, 1] for the other, a long hold followed by
  // a single step. Any name but "uniform" gets the second form.
  const pattern = scrapbookHoldPattern(read.holdPattern, period);
  const leavesFirst = read.exitOrder === "first-first";
  // May be 0, in which case a full board starts to empty one period after its last piece had its
  // turn.
  const hold = clampRound(read.hold, 0, 600);
  /** The step at which the first card of a full board leaves. */
  const full = pieces * period + hold;
  // Two pieces with period 2 and hold 8 are full until step 12. Taking down adds 2 * 2 and gives
  // 16 steps, or one period less, 14, when the first pinned leaves first. A deck of 4 cards takes
  // 4 * 2 = 8 steps in the even rhythm and 4 * (3 + 1) = 16 in the long-short one.
  const steps = isBoard
    ? full + (leavesFirst ? pieces - 1 : pieces) * period
    : count * pattern.reduce((sum, length) => sum + length, 0);
  // The spread has to come first: count, period and stepFps then replace their raw values. Other
  // settings, such as corner or pinSize, go out as they were read, and whoever uses them must
  // bound them.
  return {
    ...read,
    grid,
    pieces,
    count,
    period,
    isBoard,
    pattern,
    leavesFirst,
    full,
    steps,
    stepFps: clamp(read.stepFps, 1, 60),
  };
}

/**
 * The shape that the drawing, the layout and the steps take, so a field renamed in the timeline
 * shows up there as a type error.
 */
export type Scrapbook = ReturnType<typeof scrapbookTimeline>;

function scrapbookLoopSeconds(params: TemplateParams): number {
  const { steps, stepFps } = scrapbookTimeline(params);
  // stepFps is at least 1 by now, so this can't divide by zero. The standard deck has 8 steps at 5
  // per second and lasts 1.6 seconds.
  return steps / stepFps;
}

/**
 * A board hands its settings back unchanged when pictures come or go, while a deck lets its cards
 * follow in a circle. Importing the contents inside load keeps the painter out until it is wanted,
 * and avoids a circle, since those contents import this file.
 */
export const scrapbook01: TemplateFamily = {
  id: "scrapbook01",
  label: "Scrapbook",
  motion: "Torn paper that moves in steps: a deck cut into strips, or a board of pinned cards.",
  isSeamless: false,
  defaults: SCRAPBOOK.defaults,
  slugs: numberedSlugs("scrapbook", 11),
  loopSec: scrapbookLoopSeconds,
  // A deck turns from its last card to its first.
  followPictures: (params, pictures, before) =>
    scrapbookTimeline(params).isBoard ? params : followInCircle(params, pictures, before),
  load: async () => (await import("./contents")).contents,
};
