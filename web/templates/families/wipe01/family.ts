/*
 * Defines the wipe: its settings, how stored values become usable ones, how long it plays and how
 * it is registered. Painter, timing and loop length all go through readWipe, so they agree on
 * count and period. The painter and presets stay behind a dynamic import until they are asked for.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { cyclesOf } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  cardShadow,
  choice,
  color,
  curve,
  directions,
  settings,
  slider,
  toggle,
  withoutControl,
} from "../../registry/settings";
import { percent, pixels, seconds } from "../../registry/units";
import { followInTurn } from "../../slots/places";

/**
 * The keys are the names under which presets and the painter know the settings. Feather is hidden
 * for a push, and the painter ignores a stored one there too. The slider for it ends at 20, though
 * the painter takes up to 100.
 */
export const WIPE = settings({
  Scene: {
    transition: choice(
      "Transition",
      { reveal: "Reveal", push: "Push" },
      { missing: "reveal", display: "segmented" },
    ),
    direction: directions(
      "Direction",
      { up: "Up", down: "Down", left: "Left", right: "Right" },
      { is: "up" },
    ),
    imageFit: choice("Crop", { fit: "Fit", fill: "Fill" }, { is: "fit" }),
    count: slider("Count", { from: 2, to: 20, is: 5 }),
    planeSize: slider("Plane size", { from: 10, to: 200, is: 100, as: percent }),
    cornerRadius: slider("Corners", { from: 0, to: 500, is: 0, as: pixels }),
    shadow: cardShadow(percent),
    scale: slider("Scale", { from: 0, to: 25, is: 4, as: percent }),
    feather: slider("Feather", {
      from: 0,
      to: 20,
      by: 0.5,
      is: 0,
      as: percent,
      unless: { transition: "push" },
    }),
    edgeLine: toggle("Edge line"),
    edgeWidth: slider("Line width", { from: 1, to: 20, missing: 1, as: pixels, when: { edgeLine: true } }),
    edgeColor: color("Line color", {
      missing: "#ffffff",
      opacityKey: "edgeOpacity",
      when: { edgeLine: true },
    }),
    edgeOpacity: withoutControl({ missing: 100 }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 8, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 0.1, to: 10, by: 0.1, is: 1.67, as: seconds }),
    delay: slider("Delay", { from: 0, to: 5, by: 0.1, is: 0, as: seconds }),
    videoLoop: toggle("Loop videos"),
  },
  Easing: {
    bezier: curve("Feel", EASE_IN_OUT_STRONG),
  },
});

/** Far above what the control offers: a stored number must not be able to stop the page. */
const MAX_COUNT = 1000;

/**
 * Stored numbers may lie outside the sliders. A count of 0 or 0.7 becomes 3, -2 becomes 1, and
 * 5000 becomes 1000. The shortest duration of 0.01 keeps the period above 0, by which the painter
 * divides.
 */
export const readWipe = (params: TemplateParams) => {
  const read = WIPE.read(params);
  const duration = Math.max(0.01, read.duration);
  return {
    ...read,
    count: Math.min(MAX_COUNT, Math.max(1, Math.trunc(read.count) || 3)),
    /** Seconds of one change. */
    duration,
    /** Seconds from one change to the next. */
    period: duration + Math.max(0, read.delay),
  };
};

/**
 * One change for each position, including the one back to the first: 5 changes of 1.67 seconds
 * without delay make 8.35 seconds per cycle.
 */
function wipeLoopSeconds(params: TemplateParams): number {
  const read = readWipe(params);
  return read.period * read.count * cyclesOf(read);
}

/**
 * The 4 given for the slugs matches the presets listed in contents.ts, so the two have to change
 * together.
 */
export const wipe01: TemplateFamily = {
  id: "wipe01",
  label: "Wipe",
  motion: "One picture at a time, which the next one wipes away or pushes out.",
  isSeamless: false,
  defaults: WIPE.defaults,
  slugs: numberedSlugs("wipe", 4),
  loopSec: wipeLoopSeconds,
  followPictures: followInTurn,
  load: async () => (await import("./contents")).contents,
};
