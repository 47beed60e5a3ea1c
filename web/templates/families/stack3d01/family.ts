import { clampRound } from "@engine/basics";
import type { TemplateParams } from "@engine/world/templates";
import { easeThrough } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { followInCircle } from "../../slots/places";

export const STACK3D_DEFAULTS = {
  count: 9,
  visible: 3,
  planeSize: 20,
  cornerRadius: 20,
  roll: 0,
  contrast: 49,
  anchor: "front",
  gap: 100,
  stepX: 0,
  stepY: 15,
  fade: 0,
  spread: 0,
  spreadMode: "flat",
  spreadDir: 40,
  spreadAmp: 95,
  rotationX: 0,
  rotationY: 0,
  rotationZ: 0,
  distance: 130,
  perspective: 100,
  offsetX: 0,
  offsetY: 0,
  style: "front",
  frontTilt: 90,
  direction: "forward",
  exitSide: "down",
  entry: "movefade",
  entryOffset: -35,
  duration: 13.5,
  pause: 0,
  bezier: easeThrough(0.8, 0, 0.2, 1),
  fadeBg: "#000000",
};
const DEFAULT_CUT = 72;

/** Far above what the controls offer: a stored number must not be able to stop the page. */
const MAX_COUNT = 200;

export function readStack3d(params: TemplateParams) {
  const read = readParams(params, STACK3D_DEFAULTS, { cutAt: DEFAULT_CUT, sizeBy: "", stagger: 0 });
  const count = clampRound(read.number("count"), 2, MAX_COUNT);
  return { ...read, count, visible: clampRound(read.number("visible"), 1, count - 1) };
}

const stack3dLoopSeconds = (params: TemplateParams): number =>
  Math.max(0.5, readStack3d(params).number("duration"));

export const stack3d01: TemplateFamily = {
  id: "stack3d01",
  label: "Stack",
  motion: "Cards that stand one behind the other. The foremost leaves, the others come forward.",
  isSeamless: true,
  defaults: STACK3D_DEFAULTS,
  space: { hasMiddle: false },
  slugs: numberedSlugs("stack", 12),
  loopSec: stack3dLoopSeconds,
  followPictures: followInCircle,
  load: async () => (await import("./contents")).contents,
};
