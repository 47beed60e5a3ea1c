import type { TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import { EASE_IN_OUT } from "../../draw/easing";
import { cyclesOf, readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { followInCircle } from "../../slots/places";

export const STORIES_DEFAULTS = {
  count: 8,
  bigScale: 115,
  bigDrift: 40,
  cornerRadius: 6,
  thumbSize: 85,
  containerOpacity: 40,
  containerBlur: 60,
  selectorPad: 5,
  selectorStroke: 2,
  dimAmount: 20,
  offsetX: 0,
  offsetY: 0,
  cycles: 1,
  duration: 13.3,
  delay: 0.33,
  direction: "right",
  thumbAspect: "1:1",
  bezier: EASE_IN_OUT,
  fadeBg: "#000000",
};

export const readStories = (params: TemplateParams) => {
  const read = readParams(params, STORIES_DEFAULTS, { shadow: 0 });
  return {
    ...read,
    count: clamp(Math.round(read.number("count")) || STORIES_DEFAULTS.count, 3, 12),
    /** Seconds in which every story has its turn. */
    duration: Math.max(0.5, read.number("duration") || STORIES_DEFAULTS.duration),
  };
};

function storiesLoopSeconds(params: TemplateParams): number {
  const read = readStories(params);
  return read.duration * cyclesOf(read);
}

export const stories01: TemplateFamily = {
  id: "stories01",
  label: "Stories",
  motion:
    "One large picture at a time, behind a strip of small ones on which a frame moves from each to the next.",
  isSeamless: false,
  defaults: STORIES_DEFAULTS,
  slugs: numberedSlugs("stories", 4),
  loopSec: storiesLoopSeconds,
  followPictures: followInCircle,
  load: async () => (await import("./contents")).contents,
};
