import type { TemplateParams } from "@document/world/templates";
import { clampRound } from "@ground/basics";
import type { PictureSize } from "../../draw/cards";
import { EASE_SNAP } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { followInTurn } from "../../slots/places";

export const CAROUSEL_DEFAULTS = {
  count: 3,
  planeSize: 600,
  cornerRadius: 0,
  gap: 40,
  offsetX: 0,
  offsetY: 0,
  cycles: 1,
  duration: 1.67,
  stagger: 2 / 30,
  delay: 0,
  centerScale: 1.4,
  tilt: 0,
  direction: "up",
  scaleCenter: "off",
  scaleFocus: "center",
  tiltStyle: "off",
  solo: false,
  depthFade: 0,
  bezier: EASE_SNAP,
  fadeBg: "#000000",
};

/** Far above what the control offers: a stored number must not be able to stop the page. */
const MAX_COUNT = 1000;

export const readCarousel = (params: TemplateParams) => {
  const read = readParams(params, CAROUSEL_DEFAULTS, { shadow: 0 });
  return {
    ...read,
    count: Math.min(MAX_COUNT, Math.max(1, Math.trunc(read.number("count")))),
    stagger: Math.max(0, read.number("stagger")),
    delay: Math.max(0, read.number("delay")),
  };
};

/** How many cards stood before the middle one when their size decided it: all changed places where that rose or fell. */
export function cardsBeforeMiddle(params: TemplateParams, frame: PictureSize): number {
  const { number, text, count } = readCarousel(params);
  const isVertical = text("direction") === "up" || text("direction") === "down";
  const pitch = Math.max(1, number("planeSize")) + Math.max(0, number("gap"));
  return Math.floor(clampRound((isVertical ? frame.height : frame.width) / pitch, 1, count) / 2);
}

// The cards start one after another: the belt looks as it did at first one stagger later for each of them.
function carouselLoopSeconds(params: TemplateParams): number {
  const { number, count, stagger, delay } = readCarousel(params);
  const cycles = number("cycles") > 0 ? number("cycles") : 1;
  return (Math.max(0.01, number("duration")) + count * stagger + delay + stagger) * cycles * count;
}

export const carousel01: TemplateFamily = {
  id: "carousel01",
  label: "Carousel",
  motion: "A belt of cards that moves one card further at a time.",
  isSeamless: true,
  defaults: CAROUSEL_DEFAULTS,
  slugs: numberedSlugs("carousel", 18),
  loopSec: carouselLoopSeconds,
  marks: ["cardsBefore"],
  followPictures: followInTurn,
  load: async () => (await import("./contents")).contents,
};
