/*
 * Declares the settings of the runway and its family entry, and keeps the length of a tour in step
 * with its stops. `duration` covers one whole tour, rests included, so a change of path or rest
 * has to change it too, or the camera would have to move at another speed. The `write` functions
 * do that when a control is set, while `readRunway` only tidies values for drawing and timing.
 */
import type { TemplateParams } from "@document/world/templates";
import { easeThrough } from "../../draw/easing";
import { cyclesOf } from "../../draw/params";
import { changedPath, restAtStops } from "../../registry/controls";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  cardRatio,
  cardShadow,
  choice,
  curve,
  OFF_ON,
  settings,
  slider,
  withoutControl,
} from "../../registry/settings";
import { degreeTenths, pixels, seconds, wholePercent } from "../../registry/units";
import { runwayPathPointCount } from "./paths";

/** A path's name, and what it is called beside that where it goes sideways. */
const SHAPES = [
  ["diamond", "Diamond", "Bounce"],
  ["zigzag", "Zigzag", "Zigzag"],
  ["ring", "Ring", "Ring"],
  ["eight", "Figure eight", "Shuttle"],
  ["steps", "Steps", "Steps"],
];

/**
 * `changeShape` is named here before it is defined, which works because it is a hoisted function;
 * as a `const` arrow it would fail while the module loads. Setting `delay` also goes through a
 * `write`: with 4 stops, going from no rest to 0.5 s makes a tour of 15 s last 17 s.
 */
export const RUNWAY = settings({
  Scene: {
    direction: choice("Direction", { vertical: "Vertical", horizontal: "Horizontal" }, { is: "vertical" }),
    zoom: choice("Zoom", OFF_ON, { is: "off" }),
    zoomAmount: slider("Zoom amount", { from: 0, to: 50, is: 20, as: wholePercent, when: { zoom: "on" } }),
    ...cardRatio({ is: "auto", label: "Cell ratio" }),
    planeSize: slider("Plane size", { from: 10, to: 200, is: 55, as: wholePercent }),
    cornerRadius: slider("Corners", { from: 0, to: 500, is: 0, as: pixels }),
    shadow: cardShadow(wholePercent),
    gap: slider("Gap", { from: 0, to: 500, is: 6, as: pixels }),
    parallax: slider("Parallax", { from: 0, to: 200, is: 100, as: wholePercent }),
    brick: choice("Brick", OFF_ON, { is: "off" }),
    rotate: slider("Rotate", { from: -45, to: 45, by: 0.5, is: 0, as: degreeTenths }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 8, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 1, to: 60, by: 0.1, is: 15, as: seconds }),
    delay: slider("Delay", {
      ...{ from: 0, to: 5, by: 0.05, is: 1.75, as: seconds },
      write: restAtStops("delay", ({ pathShape }) => runwayPathPointCount(pathShape)),
    }),
  },
  "Camera path": {
    pathShape: choice(
      "Path shape",
      ({ direction }) =>
        SHAPES.map(([value, down, across]) => ({ value, label: direction === "horizontal" ? across : down })),
      { is: "diamond", write: changeShape },
    ),
    reverse: choice("Reverse", OFF_ON, { is: "off" }),
  },
  Easing: {
    bezier: curve("Feel", easeThrough(0.6, 0, 0.4, 1)),
  },
});

export const readRunway = (params: TemplateParams) => {
  // A duration of 0 or NaN falls back to the standard one, and what is left is at least 0.1 s, so
  // that later steps have a positive length to work with.
  const read = RUNWAY.read(params);
  return {
    ...read,
    /** Seconds of the whole tour. */
    duration: Math.max(0.1, read.duration || RUNWAY.standard.duration),
    delay: Math.max(0, read.delay),
    isHorizontal: read.direction === "horizontal",
  };
};

/** A tour with more stops takes longer, instead of the camera hurrying. */
function changeShape(pathShape: string, params: TemplateParams): TemplateParams {
  // An unset or unknown shape counts as the diamond, with 4 stops.
  const [before, after] = [params.pathShape, pathShape].map(runwayPathPointCount);
  if (before === after) return { pathShape };
  const { delay } = readRunway(params);
  // Takes the rests out, divides the travelling time by the old stops, and gives each new stop the
  // same travel and rest. From diamond to ring with 15 s and rests of 1.75 s: (15 - 7) / 4 = 2 s
  // of travel, so 6 × 3.75 = 22.5 s.
  const longer = (seconds: number) => after * (Math.max(0.1, seconds - before * delay) / before + delay);
  return { pathShape, ...changedPath(params, longer) };
}

function runwayLoopSeconds(params: TemplateParams): number {
  // One loop is `cycles` tours, not one.
  const read = readRunway(params);
  return read.duration * cyclesOf(read);
}

export const runway01: TemplateFamily = {
  id: "runway01",
  label: "Runway",
  motion: "Lanes of cards that slide at different speeds while a camera tours a closed path over them.",
  isSeamless: true,
  defaults: RUNWAY.defaults,
  slugs: numberedSlugs("runway", 3),
  loopSec: runwayLoopSeconds,
  load: async () => (await import("./contents")).contents,
};
