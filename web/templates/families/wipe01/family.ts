import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { cyclesOf, readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { followInTurn } from "../../slots/places";

export const WIPE_DEFAULTS = {
  count: 5,
  planeSize: 100,
  cornerRadius: 0,
  scale: 4,
  feather: 0,
  cycles: 1,
  duration: 1.67,
  delay: 0,
  direction: "up",
  imageFit: "fit",
  bezier: EASE_IN_OUT_STRONG,
  fadeBg: "#000000",
};

/** Far above what the control offers: a stored number must not be able to stop the page. */
const MAX_COUNT = 1000;

export const readWipe = (params: TemplateParams) => {
  const read = readParams(params, WIPE_DEFAULTS, { transition: "", shadow: 0 });
  const duration = Math.max(0.01, read.number("duration"));
  return {
    ...read,
    count: Math.min(MAX_COUNT, Math.max(1, Math.trunc(read.number("count")) || 3)),
    /** Seconds of one change. */
    duration,
    /** Seconds from one change to the next. */
    period: duration + Math.max(0, read.number("delay")),
  };
};

function wipeLoopSeconds(params: TemplateParams): number {
  const read = readWipe(params);
  return read.period * read.count * cyclesOf(read);
}

export const wipe01: TemplateFamily = {
  id: "wipe01",
  label: "Wipe",
  motion: "One picture at a time, which the next one wipes away or pushes out.",
  isSeamless: false,
  defaults: WIPE_DEFAULTS,
  slugs: numberedSlugs("wipe", 4),
  loopSec: wipeLoopSeconds,
  followPictures: followInTurn,
  load: async () => (await import("./contents")).contents,
};
