import type { TemplateParams } from "@document/world/templates";
import { easeThrough } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";

export const DYNAMIC_DEFAULTS = {
  count: 12,
  planeSize: 100,
  scale: 150,
  cornerRadius: 0,
  offsetX: 0,
  offsetY: 0,
  pathStretchX: 100,
  pathStretchY: 100,
  pathTilt: 0,
  minScale: 15,
  maxScale: 50,
  maxDist: 500,
  duration: 4,
  stagger: 0,
  cardRotation: "tangent",
  direction: "forward",
  focalMode: "move",
  imageFit: "fill",
  bezier: easeThrough(1 / 3, 0, 2 / 3, 1),
  fadeBg: "#000000",
};

export const readDynamic = (params: TemplateParams) => {
  const read = readParams(params, DYNAMIC_DEFAULTS);
  return { ...read, seconds: Math.max(0.1, read.number("duration")) };
};

const dynamicLoopSeconds = (params: TemplateParams): number => readDynamic(params).seconds;

export const dynamic01: TemplateFamily = {
  id: "dynamic01",
  label: "Dynamic",
  motion: "Cards on a curve that breathes while they run around it.",
  isSeamless: false,
  defaults: DYNAMIC_DEFAULTS,
  slugs: numberedSlugs("dynamic", 1),
  loopSec: dynamicLoopSeconds,
  load: async () => (await import("./contents")).contents,
};
