import type { TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import { easeThrough } from "../../draw/easing";
import { cyclesOf } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  again,
  cardRatio,
  cardShadow,
  choice,
  curve,
  settings,
  slider,
  withoutControl,
} from "../../registry/settings";
import { degreeTenths, percent, pixels, seconds } from "../../registry/units";

const formatWholeFrames = (frames: number) => `${Math.round(frames)}f`;

export const FRAMES = settings({
  Scene: {
    // Stored as a sign.
    direction: withoutControl({ is: 1 }),
    heading: again(
      "direction",
      choice(
        "Direction",
        { forward: "Forward", reverse: "Reverse" },
        {
          display: "segmented",
          read: ({ direction }) => (direction === -1 ? "reverse" : "forward"),
          write: (heading) => ({ direction: heading === "reverse" ? -1 : 1 }),
        },
      ),
    ),
    planeSize: slider("Plane size", { from: 20, to: 200, is: 100, as: percent }),
    ...cardRatio(),
    gap: slider("Gap", { from: 0, to: 300, is: 0, as: pixels }),
    cornerRadius: slider("Corners", { from: 0, to: 100, is: 0, as: pixels }),
    shadow: cardShadow(percent),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    cycles: withoutControl({ is: 1 }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    duration: slider("Cycle time", { from: 2, to: 15, by: 0.1, is: 8.2, as: seconds }),
    rowsSkipped: slider("Rows skipped", { from: 0, to: 2, is: 1 }),
    sweep: slider("Sweep", { from: 0.4, to: 1, by: 0.3, is: 0.4 }),
    hold: slider("Hold", { from: 0, to: 10, is: 0, as: formatWholeFrames }),
    tilt: slider("Tilt", { from: -15, to: 15, by: 0.5, is: 0, as: degreeTenths }),
  },
  Easing: {
    bezier: curve("Feel", easeThrough(0.7, 0, 0.3, 1)),
  },
});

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
  const read = FRAMES.read(params);
  return {
    ...read,
    /** Seconds of one cycle. */
    duration: clamp(read.duration, 0.1, 15),
    /** Columns that a row goes sideways in one cycle. */
    columns: Math.round(FRAMES_SWEEP_DIVISIONS * snapFramesSweep(read.sweep)),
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
  defaults: FRAMES.defaults,
  slugs: numberedSlugs("frames", 7),
  loopSec: framesLoopSeconds,
  load: async () => (await import("./contents")).contents,
};
