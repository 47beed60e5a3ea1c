import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { followInTurn } from "../../slots/places";

export const STACK01_DEFAULTS = {
  count: 6,
  planeSize: 38,
  cornerRadius: 0,
  visible: 3,
  perspective: 50,
  zoom: 100,
  offsetX: 0,
  offsetY: 0,
  cycles: 1,
  duration: 1.33,
  stagger: 1 / 30,
  delay: 0.67,
  direction: "down",
  solo: false,
  depthFade: 0,
  bezier: EASE_IN_OUT,
  fadeBg: "#000000",
};

/** Far above what the control offers: a stored number must not be able to stop the page. */
const MAX_COUNT = 1000;

export const readStack = (params: TemplateParams) => {
  const read = readParams(params, STACK01_DEFAULTS, { shadow: 0 });
  return { ...read, count: Math.min(MAX_COUNT, Math.max(1, Math.trunc(read.number("count") || 3))) };
};

function stack01LoopSeconds(params: TemplateParams): number {
  const { number, count } = readStack(params);
  const step = Math.max(0.01, number("duration")) + Math.max(0, number("delay"));
  return step * count * (number("cycles") > 0 ? number("cycles") : 1);
}

export const stack01: TemplateFamily = {
  id: "stack01",
  label: "Stack",
  motion: "Cards behind each other that come forward one place at a time.",
  isSeamless: false,
  defaults: STACK01_DEFAULTS,
  slugs: numberedSlugs("stack", 4),
  loopSec: stack01LoopSeconds,
  followPictures: followInTurn,
  load: async () => (await import("./contents")).contents,
};
