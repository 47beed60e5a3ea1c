import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { followInTurn } from "../../slots/places";

export const FLICKER_DEFAULTS = {
  count: 6,
  planeSize: 100,
  imageFit: "fill",
  scaleAmount: 30,
  driftAmount: 30,
  cornerRadius: 0,
  offsetX: 0,
  offsetY: 0,
  cycles: 1,
  duration: 6,
  delay: 0,
  pacing: "equal",
  effect: "off",
  scaleDir: "forward",
  driftDir: "up",
  bezier: EASE_IN_OUT,
  fadeBg: "#000000",
};

function flickerLoopSeconds(params: TemplateParams): number {
  const { number } = readParams(params, FLICKER_DEFAULTS);
  return Math.max(0.1, number("duration")) * (number("cycles") > 0 ? number("cycles") : 1);
}

export const flicker01: TemplateFamily = {
  id: "flicker01",
  label: "Flicker",
  motion: "Pictures that follow each other in quick cuts.",
  isSeamless: false,
  defaults: FLICKER_DEFAULTS,
  slugs: numberedSlugs("flicker", 10),
  loopSec: flickerLoopSeconds,
  followPictures: followInTurn,
  load: async () => (await import("./contents")).contents,
};
