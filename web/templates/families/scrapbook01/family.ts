import type { TemplateParams } from "@document/world/templates";
import { clamp, clampRound } from "@ground/basics";
import { type ParamReader, readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { followInCircle } from "../../slots/places";

export const SCRAPBOOK_DEFAULTS = {
  mode: "flip",
  kind: "bands",
  count: 4,
  bands: 2,
  cols: 3,
  rows: 4,
  seam: 50,
  marginLeft: 4000 / 1080,
  marginRight: 4000 / 1080,
  marginTop: 4000 / 1920,
  marginBottom: 4000 / 1920,
  gap: 8,
  torn: 1,
  corner: 5,
  paper: "#E9E7E3",
  pin: false,
  pinSize: 11,
  pinGap: 3.5,
  pinColor: "#E9E1CF",
  exitOrder: "last-first",
  order: "reverse",
  period: 2,
  lead: 1,
  holdPattern: "uniform",
  hold: 8,
  stepFps: 5,
  seed: 1,
  jitterMode: "per-step",
  jitterX: 3,
  jitterY: 3,
  jitterRot: 0.4,
  jitterSpread: "uniform",
  seamThickness: 5,
  seamShadow: 50,
  seamHighlight: 100,
  grain: 10,
  grainMode: "per-step",
  blackLift: 15,
  whiteCeiling: 245,
  saturation: 70,
  warmth: 1.5,
  fadeBg: "#000000",
};

export interface Grid {
  cols: number;
  rows: number;
}

type NumberName = Parameters<ParamReader<typeof SCRAPBOOK_DEFAULTS>["number"]>[0];
type Whole = (key: NumberName, low: number, high: number) => number;

/** Into how many columns and rows the frame is cut. */
function scrapbookGrid(kind: string, whole: Whole): Grid {
  if (kind === "grid") return { cols: whole("cols", 1, 12), rows: whole("rows", 1, 12) };
  const strips = whole("bands", 1, 12);
  return kind === "columns" ? { cols: strips, rows: 1 } : { cols: 1, rows: strips };
}

/** How many steps each card of a deck stays. */
const scrapbookHoldPattern = (name: string, period: number) =>
  name === "uniform" ? [period] : [period + 1, 1];

/** How the frame is cut, and how many steps the motion takes. */
export function scrapbookTimeline(params: TemplateParams) {
  const read = readParams(params, SCRAPBOOK_DEFAULTS);
  const whole: Whole = (key, low, high) => clampRound(read.number(key), low, high);
  const kind = read.text("kind");
  const grid = scrapbookGrid(kind, whole);
  const pieces = grid.cols * grid.rows;
  const count = whole("count", 1, 64);
  const period = whole("period", 1, 240);
  const isBoard = read.text("mode") === "reveal";
  const pattern = scrapbookHoldPattern(read.text("holdPattern"), period);
  const leavesFirst = read.text("exitOrder") === "first-first";
  const hold = whole("hold", 0, 600);
  /** The step at which the first card of a full board leaves. */
  const full = pieces * period + hold;
  const steps = isBoard
    ? full + (leavesFirst ? pieces - 1 : pieces) * period
    : count * pattern.reduce((sum, length) => sum + length, 0);
  return {
    ...read,
    whole,
    kind,
    grid,
    pieces,
    count,
    period,
    isBoard,
    pattern,
    leavesFirst,
    full,
    steps,
    stepFps: clamp(read.number("stepFps"), 1, 60),
  };
}

export type Scrapbook = ReturnType<typeof scrapbookTimeline>;

function scrapbookLoopSeconds(params: TemplateParams): number {
  const { steps, stepFps } = scrapbookTimeline(params);
  return steps / stepFps;
}

export const scrapbook01: TemplateFamily = {
  id: "scrapbook01",
  label: "Scrapbook",
  motion: "Torn paper that moves in steps: a deck cut into strips, or a board of pinned cards.",
  isSeamless: false,
  defaults: SCRAPBOOK_DEFAULTS,
  slugs: numberedSlugs("scrapbook", 11),
  loopSec: scrapbookLoopSeconds,
  // A deck turns from its last card to its first.
  followPictures: (params, pictures, before) =>
    scrapbookTimeline(params).isBoard ? params : followInCircle(params, pictures, before),
  load: async () => (await import("./contents")).contents,
};
