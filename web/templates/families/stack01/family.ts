/*
 * Declares the settings of the flat stack, bounds the card count and works out how long a loop
 * lasts. Both the loop length here and the drawing in place.ts go through readStack, so they agree
 * on the number of cards. The family object offers this data at once and fetches controls, presets
 * and drawing through load.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT } from "../../draw/easing";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  cardRatio,
  cardShadow,
  curve,
  directions,
  settings,
  slider,
  toggle,
  withoutControl,
} from "../../registry/settings";
import { frames, percent, pixels, seconds } from "../../registry/units";
import { followInTurn } from "../../slots/places";

export const STACK01 = settings({
  Scene: {
    direction: directions("Direction", { down: "Down", up: "Up" }, { is: "down" }),
    count: slider("Count", { from: 2, to: 20, is: 6 }),
    planeSize: slider("Plane size", { from: 10, to: 200, is: 38, as: percent }),
    ...cardRatio(),
    cornerRadius: slider("Corners", { from: 0, to: 500, is: 0, as: pixels }),
    shadow: cardShadow(percent),
    visible: slider("Visible", { from: 2, to: 8, is: 3 }),
    perspective: slider("Perspective", { from: 0, to: 1000, is: 50 }),
    zoom: slider("Zoom", { from: 50, to: 300, is: 100, as: percent }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    depthFade: slider("Fade", { from: 0, to: 100, is: 0, as: percent }),
    solo: toggle("Solo", { is: false }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 8, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 0.1, to: 10, by: 0.05, is: 1.33, as: seconds }),
    stagger: slider("Stagger", { from: 0, to: 0.5, by: 1 / 30, is: 1 / 30, as: frames }),
    delay: slider("Delay", { from: 0, to: 5, by: 1 / 30, is: 0.67, as: frames }),
  },
  Easing: {
    bezier: curve("Feel", EASE_IN_OUT),
  },
});

/** Far above what the control offers: a stored number must not be able to stop the page. */
const MAX_COUNT = 1000;

/**
 * Reads the settings and makes count a whole number from 1 to 1000. A count of 0 or NaN becomes 3,
 * 6.9 becomes 6, -2 becomes 1 and 5000 becomes 1000.
 */
export const readStack = (params: TemplateParams) => {
  const read = STACK01.read(params);
  return { ...read, count: Math.min(MAX_COUNT, Math.max(1, Math.trunc(read.count || 3))) };
};

/**
 * One step is a move plus the rest after it, and a cycle has one step for each card. With the
 * defaults that is (1.33 + 0.67) * 6 * 1 = 12 seconds.
 */
function stack01LoopSeconds(params: TemplateParams): number {
  const stack = readStack(params);
  const { count } = stack;
  // The floor of 0.01 keeps the step, and with it the loop, above zero even when duration and
  // delay are both stored as 0.
  const step = Math.max(0.01, stack.duration) + Math.max(0, stack.delay);
  // Zero or negative cycles count as one, so the loop length stays positive.
  return step * count * (stack.cycles > 0 ? stack.cycles : 1);
}

/**
 * The four numbered slugs correspond to the four presets, stack-01 to stack-04, so a preset added
 * there needs the number here raised too.
 */
export const stack01: TemplateFamily = {
  id: "stack01",
  label: "Stack",
  motion: "Cards behind each other that come forward one place at a time.",
  isSeamless: false,
  defaults: STACK01.defaults,
  slugs: numberedSlugs("stack", 4),
  loopSec: stack01LoopSeconds,
  followPictures: followInTurn,
  load: async () => (await import("./contents")).contents,
};
