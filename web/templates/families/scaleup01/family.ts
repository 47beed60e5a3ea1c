import type { TemplateParams } from "@document/world/templates";
import { easeThrough } from "../../draw/easing";
import { cyclesOf, readParams } from "../../draw/params";
import type { TemplateFamily } from "../../registry/family";
import { numberedSlugs } from "../../registry/family";
import { followInCircle } from "../../slots/places";

export const SCALEUP_DEFAULTS = {
  count: 10,
  planeSize: 100,
  cornerRadius: 0,
  offsetX: 0,
  offsetY: 0,
  duration: 2,
  stagger: 0.4,
  spin: 0,
  cycles: 1,
  scaleStyle: "bloom",
  growFrom: "center",
  imageFit: "fit",
  bezier: easeThrough(0, 0, 0, 0.99),
  fadeBg: "#000000",
};

/** Far above what the control offers: a stored number must not be able to stop the page. */
const MAX_COUNT = 1000;

export const readScaleup = (params: TemplateParams) => {
  const read = readParams(params, SCALEUP_DEFAULTS, { sizeStep: 0, shadow: 0 });
  const count = Math.min(MAX_COUNT, Math.max(1, Math.trunc(read.number("count")) || SCALEUP_DEFAULTS.count));
  const stagger = Math.max(0.02, read.number("stagger"));
  const growth = Math.min(Math.max(0.05, read.number("duration")), Math.max(1, count - 1) * stagger);
  return {
    ...read,
    count,
    /** Seconds from one card to the next. */
    stagger,
    /** Seconds that a card grows. */
    growth,
    /** Of them as many are seen at once. */
    shown: Math.min(count, Math.ceil(growth / stagger) + 2),
    isReceding: read.text("scaleStyle") === "recede",
  };
};

function scaleupLoopSeconds(params: TemplateParams): number {
  const read = readScaleup(params);
  return read.count * read.stagger * cyclesOf(read);
}

export const scaleup01: TemplateFamily = {
  id: "scaleup01",
  label: "Scale",
  motion: "Cards that grow over each other one after another, or shrink away.",
  isSeamless: false,
  defaults: SCALEUP_DEFAULTS,
  slugs: numberedSlugs("scale", 4),
  loopSec: scaleupLoopSeconds,
  followPictures: followInCircle,
  load: async () => (await import("./contents")).contents,
};
