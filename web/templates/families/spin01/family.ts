/*
 * Declares the settings of the spin family, turns raw params into the timing that drawing relies
 * on, and registers the family. Painter, presets and film clock stay behind a dynamic import, so
 * that listing the family doesn't pull them in. Whatever needs count, period or turning should go
 * through readSpin, or its limits are lost.
 */
import type { TemplateParams } from "@document/world/templates";
import { clamp, clampRound } from "@ground/basics";
import { EASE_SWING } from "../../draw/easing";
import { cyclesOf } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { choice, curve, settings, slider, toggle, withoutControl } from "../../registry/settings";
import { percent, pixels, seconds } from "../../registry/units";
import { followInCircle } from "../../slots/places";

/**
 * Params without isShareOfFrame read as false, which selects the smaller sizes in scaleToShow; the
 * family's presets set it.
 */
export const SPIN = settings({
  Scene: {
    direction: choice("Direction", { forward: "Forward", reverse: "Reverse" }, { is: "forward" }),
    axis: choice("Axis", { y: "Y", x: "X" }, { is: "y" }),
    isShareOfFrame: withoutControl({ missing: false }),
    alternateAxis: toggle("Alternate"),
    count: slider("Count", { from: 2, to: 12, is: 4 }),
    imageScale: slider("Image scale", { from: 20, to: 200, is: 80, as: percent }),
    perspective: slider("Perspective", { from: 0, to: 100, is: 50, as: percent }),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: pixels }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 8, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 1, to: 30, by: 0.1, is: 8, as: seconds }),
    delay: slider("Delay", { from: 0, to: 2, by: 0.05, is: 0, as: seconds }),
    videoLoop: toggle("Loop videos"),
  },
  Easing: {
    bezier: curve("Feel", EASE_SWING),
  },
});

/**
 * One duration holds as many half turns as there are sides: 8 seconds with a count of 4 give a
 * period of 2, and a delay of 0.5 leaves 1.5 for turning. The delay takes at most 95 % of the
 * period, because spinningCard divides by turning and it must stay above zero.
 */
export const readSpin = (params: TemplateParams) => {
  const read = SPIN.read(params);
  const count = clampRound(read.count, 2, 12);
  const duration = Math.max(0.5, read.duration);
  const period = duration / count;
  return {
    ...read,
    count,
    duration,
    /** Seconds from one half turn to the next, and of the turning in them. */
    period,
    turning: period - clamp(read.delay, 0, 0.95 * period),
  };
};

/**
 * The duration covers one pass through all sides; the loop repeats it by the cycles.
 */
function spinLoopSeconds(params: TemplateParams): number {
  const read = readSpin(params);
  return read.duration * cyclesOf(read);
}

export const spin01: TemplateFamily = {
  id: "spin01",
  label: "Spin",
  motion: "One large card that spins, and shows the next picture with each half turn.",
  isSeamless: true,
  defaults: SPIN.defaults,
  slugs: numberedSlugs("spin", 6),
  loopSec: spinLoopSeconds,
  marks: ["isShareOfFrame"],
  followPictures: followInCircle,
  // Contents import this module in turn, so a static import here would close a circle.
  load: async () => (await import("./contents")).contents,
};
