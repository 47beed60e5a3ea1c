import type { TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import { easeThrough } from "../../draw/easing";
import { cyclesOf, readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";

export const FRAMES_DEFAULTS = {
  planeSize: 100,
  gap: 0,
  cornerRadius: 0,
  offsetX: 0,
  offsetY: 0,
  duration: 8.2,
  rowsSkipped: 1,
  sweep: 0.4,
  hold: 0,
  tilt: 0,
  cycles: 1,
  direction: 1,
  bezier: easeThrough(0.7, 0, 0.3, 1),
  fadeBg: "#000000",
};

/** So many pictures, in the order of the wall, before it repeats. */
export const FRAMES_IMAGE_MODULUS = 68;
/** Neighbouring columns are so many pictures apart. */
export const COLUMN_STEP = 17;

const FRAMES_SWEEP_STOPS = [1 / 4, 1 / 3, 1 / 2, 2 / 3, 3 / 4, 1];
const FRAMES_SWEEP_DIVISIONS = 12;

/** The share of the wall that a cycle may go sideways and yet end as it began. */
function snapFramesSweep(wanted: number): number {
  const away = (sweep: number) => Math.abs(sweep - wanted);
  return FRAMES_SWEEP_STOPS.reduce((best, next) => (away(next) < away(best) ? next : best));
}

export const readFrames = (params: TemplateParams) => {
  const read = readParams(params, FRAMES_DEFAULTS, { shadow: 0 });
  return {
    ...read,
    /** Seconds of one cycle. */
    duration: clamp(read.number("duration"), 0.1, 15),
    /** Columns that a row goes sideways in one cycle. */
    columns: Math.round(FRAMES_SWEEP_DIVISIONS * snapFramesSweep(read.number("sweep"))),
  };
};

const greatestDivisor = (a: number, b: number): number => (b ? greatestDivisor(b, a % b) : a);

/** After one cycle the rows lie as they did, but show the pictures of so many columns further on. */
const framesLoopMultiplier = (columns: number): number =>
  FRAMES_IMAGE_MODULUS /
  greatestDivisor(FRAMES_IMAGE_MODULUS, (COLUMN_STEP * columns) % FRAMES_IMAGE_MODULUS);

function framesLoopSeconds(params: TemplateParams): number {
  const read = readFrames(params);
  return read.duration * cyclesOf(read) * framesLoopMultiplier(read.columns);
}

export const frames01: TemplateFamily = {
  id: "frames01",
  label: "Frames",
  motion:
    "Rows of frames, like contact sheets, that scroll in moves and slide sideways in opposite directions.",
  isSeamless: false,
  defaults: FRAMES_DEFAULTS,
  slugs: numberedSlugs("frames", 7),
  loopSec: framesLoopSeconds,
  load: async () => (await import("./contents")).contents,
};
