import type { TemplateParams } from "@document/world/templates";
import { clamp, clampRound } from "@ground/basics";
import { EASE_IN_OUT_STEEP } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { followInTurn } from "../../slots/places";

export const FLIP_DEFAULTS = {
  count: 6,
  visible: 3,
  planeSize: 440,
  gap: 24,
  cornerRadius: 24,
  speed: 2,
  direction: "up",
  bezier: EASE_IN_OUT_STEEP,
  fadeBg: "#000000",
};

/** Far above what the control offers: a stored number must not be able to stop the page. */
const MAX_COUNT = 1000;

export const readFlip = (params: TemplateParams) => {
  const read = readParams(params, FLIP_DEFAULTS, { shadow: 0 });
  const count = clamp(Math.round(read.number("count")) || FLIP_DEFAULTS.count, 2, MAX_COUNT);
  return {
    ...read,
    count,
    /** Seconds from one card to the next. */
    speed: Math.max(0.1, read.number("speed")),
    /** So many places has the row. One card is always out of view: it may leave and come in at once. */
    places: Math.min(clampRound(read.number("visible"), 2, 6), count - 1),
  };
};

function flipLoopSeconds(params: TemplateParams): number {
  const { count, speed } = readFlip(params);
  return count * speed;
}

export const flip01: TemplateFamily = {
  id: "flip01",
  label: "Flip",
  motion:
    "A row of cards that moves on by one: the first folds away over its edge while another one unfolds at the end.",
  isSeamless: false,
  defaults: FLIP_DEFAULTS,
  slugs: numberedSlugs("flip", 6),
  loopSec: flipLoopSeconds,
  followPictures: followInTurn,
  load: async () => (await import("./contents")).contents,
};
