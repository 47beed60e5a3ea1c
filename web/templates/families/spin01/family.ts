import type { TemplateParams } from "@document/world/templates";
import { clamp, clampRound } from "@ground/basics";
import { EASE_SWING } from "../../draw/easing";
import { cyclesOf, readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { followInCircle } from "../../slots/places";

export const SPIN_DEFAULTS = {
  count: 4,
  imageScale: 80,
  perspective: 50,
  cornerRadius: 0,
  offsetX: 0,
  offsetY: 0,
  cycles: 1,
  duration: 8,
  delay: 0,
  direction: "forward",
  axis: "y",
  bezier: EASE_SWING,
  fadeBg: "#000000",
};

export const readSpin = (params: TemplateParams) => {
  const read = readParams(params, SPIN_DEFAULTS);
  const count = clampRound(read.number("count"), 2, 12);
  const duration = Math.max(0.5, read.number("duration"));
  const period = duration / count;
  return {
    ...read,
    count,
    duration,
    /** Seconds from one half turn to the next, and of the turning in them. */
    period,
    turning: period - clamp(read.number("delay"), 0, 0.95 * period),
  };
};

function spinLoopSeconds(params: TemplateParams): number {
  const read = readSpin(params);
  return read.duration * cyclesOf(read);
}

export const spin01: TemplateFamily = {
  id: "spin01",
  label: "Spin",
  motion: "One large card that spins, and shows the next picture with each half turn.",
  isSeamless: true,
  defaults: SPIN_DEFAULTS,
  slugs: numberedSlugs("spin", 6),
  loopSec: spinLoopSeconds,
  marks: ["isShareOfFrame"],
  followPictures: followInCircle,
  load: async () => (await import("./contents")).contents,
};
