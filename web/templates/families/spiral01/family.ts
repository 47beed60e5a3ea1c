import type { TemplateParams } from "@engine/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { turnLoopSeconds } from "../../scenes/cards/loops";

export const SPIRAL_DEFAULTS = {
  count: 30,
  radius: 600,
  turns: 3,
  height: 1500,
  wobble: 0,
  planeSize: 400,
  distance: 2000,
  perspective: 100,
  fade: 0,
  cornerRadius: 0,
  offsetX: 0,
  offsetY: 0,
  direction: "forward",
  cameraView: "side",
  autoFaceCamera: "on",
  flipImage: "off",
  cycles: 1,
  duration: 8,
  delay: 0,
  cycleDeg: 360,
  bezier: EASE_IN_OUT_STRONG,
  fadeBg: "#000000",
};

export const readSpiral = (params: TemplateParams) => readParams(params, SPIRAL_DEFAULTS);

const spiralLoopSeconds = (params: TemplateParams): number => turnLoopSeconds(readSpiral(params));

export const spiral01: TemplateFamily = {
  id: "spiral01",
  label: "Spiral",
  motion: "Cards along a winding stair that turns.",
  isSeamless: true,
  defaults: SPIRAL_DEFAULTS,
  space: { hasMiddle: true },
  slugs: numberedSlugs("spiral", 9),
  loopSec: spiralLoopSeconds,
  load: async () => (await import("./contents")).contents,
};
