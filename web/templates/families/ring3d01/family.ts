import type { TemplateParams } from "@engine/world/templates";
import { EASE_LINEAR } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { stepLoopSeconds } from "../../scenes/cards/loops";
import { followInCircle } from "../../slots/places";

export const RING3D_DEFAULTS = {
  count: 10,
  axis: "horizontal",
  planeSize: 3015,
  flipImage: "off",
  cornerRadius: 0,
  backface: "show",
  orbitRadius: 10915,
  surface: "flat",
  rotationX: 12,
  direction: "forward",
  rotationY: 0,
  solo: "off",
  rotationZ: 0,
  fade: 0,
  distance: 24212,
  cycles: 1,
  perspective: 100,
  duration: 12.8,
  offsetX: 0,
  delay: 0,
  offsetY: 0,
  bezier: EASE_LINEAR,
  fadeBg: "#000000",
};

export const readRing = (params: TemplateParams) => readParams(params, RING3D_DEFAULTS);

const ring3dLoopSeconds = (params: TemplateParams): number => stepLoopSeconds(readRing(params));

export const ring3d01: TemplateFamily = {
  id: "ring3d01",
  label: "3D",
  motion: "A large ring of cards, seen from outside or from its middle.",
  isSeamless: true,
  defaults: RING3D_DEFAULTS,
  space: { hasMiddle: true },
  slugs: numberedSlugs("3d", 23),
  loopSec: ring3dLoopSeconds,
  followPictures: followInCircle,
  load: async () => (await import("./contents")).contents,
};
