import type { TemplateParams } from "@engine/world/templates";
import { EASE_LINEAR_SIXTHS } from "../../draw/easing";
import { readParams } from "../../draw/params";
import type { TemplateFamily } from "../../registry/family";
import { turnLoopSeconds } from "../../scenes/cards/loops";
import { followInCircle } from "../../slots/places";

export const CAROUSEL3D_DEFAULTS = {
  direction: "forward",
  count: 8,
  planeSize: 400,
  cornerRadius: 0,
  orbitRadius: 600,
  distance: 1200,
  perspective: 100,
  rotationX: 0,
  rotationY: 0,
  rotationZ: 0,
  offsetX: 0,
  offsetY: 0,
  cycles: 1,
  duration: 12,
  cycleDeg: 360,
  delay: 0,
  fade: 0,
  bezier: EASE_LINEAR_SIXTHS,
  fadeBg: "#000000",
};

export const readCarousel3d = (params: TemplateParams) => readParams(params, CAROUSEL3D_DEFAULTS);

const carousel3dLoopSeconds = (params: TemplateParams): number => turnLoopSeconds(readCarousel3d(params));

export const carousel3d01: TemplateFamily = {
  id: "carousel3d01",
  label: "Carousel 3D",
  motion: "Cards that stand around a pole like the wings of a revolving door.",
  isSeamless: true,
  defaults: CAROUSEL3D_DEFAULTS,
  space: { hasMiddle: true },
  slugs: ["01", "02", "04", "03", "05"].map((number) => `carousel-3d-${number}`),
  loopSec: carousel3dLoopSeconds,
  followPictures: followInCircle,
  load: async () => (await import("./contents")).contents,
};
