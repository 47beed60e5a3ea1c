import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { GRID_DEFAULT_PATH } from "../../draw/waypoints";
import { formatPercent, formatPixels, formatSeconds } from "../../registry/controls";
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

export const PARALLAX = settings({
  Scene: {
    density: slider("Density", { from: 1, to: 30, is: 8 }),
    minSize: slider("Min size", { from: 10, to: 1500, by: 5, is: 238, as: formatPixels }),
    maxSize: slider("Max size", { from: 10, to: 1500, by: 5, is: 442, as: formatPixels }),
    ...cardRatio(),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: formatPixels }),
    shadow: cardShadow(formatPercent),
    travel: slider("Travel", { from: 50, to: 400, by: 10, is: 150, as: formatPercent }),
    depth: slider("Depth", { from: 0, to: 100, is: 60, as: formatPercent }),
    fade: slider("Fade", { from: 0, to: 100, is: 0, as: formatPercent }),
    seed: slider("Seed", { from: 1, to: 999, is: 1 }),
    count: withoutControl({ is: 100 }),
    spread: withoutControl({ is: 130 }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Timing: {
    duration: slider("Duration", { from: 1, to: 60, by: 0.1, is: 14, as: formatSeconds }),
    delay: slider("Delay", { from: 0, to: 2, by: 0.1, is: 0, as: formatSeconds }),
  },
  "Camera path": {
    waypoints: cameraPath(GRID_DEFAULT_PATH),
  },
  Interpolation: {
    bezier: curve("Feel", EASE_IN_OUT_STRONG),
  },
});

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
  load: async () => (await import("./contents")).contents,
};
