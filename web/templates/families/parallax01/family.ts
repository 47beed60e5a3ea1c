/*
 * Declares the settings of the parallax and the entry that describes the family. Stored parameters
 * pass through readParallax, both for the loop length and for the placing, so the camera path and
 * the loop end at the same moment. The controls, presets and drawing code follow when load is
 * called.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { GRID_DEFAULT_PATH } from "../../draw/waypoints";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  cameraPath,
  cardRatio,
  cardShadow,
  curve,
  settings,
  slider,
  withoutControl,
} from "../../registry/settings";
import { percent, pixels, seconds } from "../../registry/units";

/**
 * The ranges belong to the sliders; drawParallax01 limits most numbers again, as stored ones may
 * lie outside. It also reads the waypoints from the parameters itself, with the same default path
 * as here. The two defaults must stay equal, or the control would show another path than the one
 * flown.
 */
export const PARALLAX = settings({
  Scene: {
    density: slider("Density", { from: 1, to: 30, is: 8 }),
    minSize: slider("Min size", { from: 10, to: 1500, by: 5, is: 238, as: pixels }),
    maxSize: slider("Max size", { from: 10, to: 1500, by: 5, is: 442, as: pixels }),
    ...cardRatio(),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: pixels }),
    shadow: cardShadow(percent),
    travel: slider("Travel", { from: 50, to: 400, by: 10, is: 150, as: percent }),
    depth: slider("Depth", { from: 0, to: 100, is: 60, as: percent }),
    fade: slider("Fade", { from: 0, to: 100, is: 0, as: percent }),
    seed: slider("Seed", { from: 1, to: 999, is: 1 }),
    count: withoutControl({ is: 100 }),
    spread: withoutControl({ is: 130 }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    duration: slider("Duration", { from: 1, to: 60, by: 0.1, is: 14, as: seconds }),
    delay: slider("Delay", { from: 0, to: 2, by: 0.1, is: 0, as: seconds }),
  },
  "Camera path": {
    waypoints: cameraPath(GRID_DEFAULT_PATH),
  },
  Easing: {
    bezier: curve("Feel", EASE_IN_OUT_STRONG),
  },
});

/**
 * Adds seconds, which is the duration but at least 0.1. Code that needs the length of the loop
 * should take seconds, since duration is still the value as it was read.
 */
export const readParallax = (params: TemplateParams) => {
  const read = PARALLAX.read(params);
  return { ...read, seconds: Math.max(0.1, read.duration) };
};

const parallaxLoopSeconds = (params: TemplateParams): number => readParallax(params).seconds;

export const parallax01: TemplateFamily = {
  id: "parallax01",
  label: "Parallax",
  motion: "Cards near and far, past which a camera flies.",
  isSeamless: true,
  defaults: PARALLAX.defaults,
  slugs: numberedSlugs("parallax", 3),
  loopSec: parallaxLoopSeconds,
  // Stays dynamic because the presets behind it need parallax01 to be complete when they are
  // evaluated.
  load: async () => (await import("./contents")).contents,
};
