import type { TemplateParams } from "@document/world/templates";
import { easeThrough } from "../../draw/easing";
import { cyclesOf, readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";

const DEFAULT_DURATION = 15;

export const RUNWAY_DEFAULTS = {
  planeSize: 55,
  cornerRadius: 0,
  gap: 6,
  ratio: "auto",
  parallax: 100,
  direction: "vertical",
  brick: "off",
  rotate: 0,
  pathShape: "diamond",
  reverse: "off",
  zoom: "off",
  zoomAmount: 20,
  cycles: 1,
  duration: DEFAULT_DURATION,
  delay: 1.75,
  bezier: easeThrough(0.6, 0, 0.4, 1),
  fadeBg: "#000000",
};

export const readRunway = (params: TemplateParams) => {
  const read = readParams(params, RUNWAY_DEFAULTS, { shadow: 0 });
  return {
    ...read,
    /** Seconds of the whole tour. */
    duration: Math.max(0.1, read.number("duration") || DEFAULT_DURATION),
    delay: Math.max(0, read.number("delay")),
    isHorizontal: read.text("direction") === "horizontal",
  };
};

function runwayLoopSeconds(params: TemplateParams): number {
  const read = readRunway(params);
  return read.duration * cyclesOf(read);
}

export const runway01: TemplateFamily = {
  id: "runway01",
  label: "Runway",
  motion: "Lanes of cards that slide at different speeds while a camera tours a closed path over them.",
  isSeamless: true,
  defaults: RUNWAY_DEFAULTS,
  slugs: numberedSlugs("runway", 3),
  loopSec: runwayLoopSeconds,
  load: async () => (await import("./contents")).contents,
};
