import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { GRID_DEFAULT_PATH } from "../../draw/waypoints";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";

export const PARALLAX_DEFAULTS = {
  density: 8,
  count: 100,
  minSize: 238,
  maxSize: 442,
  cornerRadius: 0,
  spread: 130,
  travel: 150,
  depth: 60,
  fade: 0,
  seed: 1,
  duration: 14,
  delay: 0,
  waypoints: GRID_DEFAULT_PATH,
  bezier: EASE_IN_OUT_STRONG,
  fadeBg: "#000000",
};

export const readParallax = (params: TemplateParams) => {
  const read = readParams(params, PARALLAX_DEFAULTS, { shadow: 0 });
  return { ...read, seconds: Math.max(0.1, read.number("duration")) };
};

const parallaxLoopSeconds = (params: TemplateParams): number => readParallax(params).seconds;

export const parallax01: TemplateFamily = {
  id: "parallax01",
  label: "Parallax",
  motion: "Cards near and far, past which a camera flies.",
  isSeamless: true,
  defaults: PARALLAX_DEFAULTS,
  slugs: numberedSlugs("parallax", 3),
  loopSec: parallaxLoopSeconds,
  load: async () => (await import("./contents")).contents,
};
