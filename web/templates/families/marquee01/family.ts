import type { TemplateParams } from "@document/world/templates";
import { clampRound } from "@ground/basics";
import { EASE_LINEAR_SIXTHS } from "../../draw/easing";
import { cyclesOf, readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { followInLanes } from "../../slots/places";

export const MARQUEE_DEFAULTS = {
  lanes: 3,
  count: 0,
  planeSize: 100,
  cornerRadius: 0,
  gap: 15,
  angle: 0,
  offset1: 0,
  offset2: 0,
  offset3: 0,
  offset4: 0,
  offset5: 0,
  offset6: 0,
  cycles: 1,
  duration: 14.03,
  hold: 35,
  stagger: 0,
  motion: "continuous",
  axis: "vertical",
  direction: "forward",
  alternate: "on",
  bezier: EASE_LINEAR_SIXTHS,
  fadeBg: "#000000",
};

export const readMarquee = (params: TemplateParams) => {
  const read = readParams(params, MARQUEE_DEFAULTS, { shadow: 0 });
  return {
    ...read,
    /** Seconds of one cycle. */
    duration: Math.max(0.5, read.number("duration")),
    lanes: clampRound(read.number("lanes"), 1, 6),
  };
};

function marqueeLoopSeconds(params: TemplateParams): number {
  const read = readMarquee(params);
  return read.duration * cyclesOf(read);
}

export const marquee01: TemplateFamily = {
  id: "marquee01",
  label: "Marquee",
  motion: "Lanes of cards that run through the frame without end.",
  isSeamless: true,
  defaults: MARQUEE_DEFAULTS,
  slugs: numberedSlugs("marquee", 22),
  loopSec: marqueeLoopSeconds,
  followPictures: (params, pictures, before) =>
    readMarquee(params).lanes > 1 ? followInLanes(params, pictures, before) : params,
  load: async () => (await import("./contents")).contents,
};
