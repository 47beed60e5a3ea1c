import type { TemplateParams } from "@document/world/templates";
import { easeThrough } from "../../draw/easing";
import { cyclesOf, readParams } from "../../draw/params";
import type { TemplateFamily } from "../../registry/family";

export const GRID07_DEFAULTS = {
  cols: 4,
  count: 12,
  planeSize: 100,
  gapX: 100,
  gapY: 100,
  speed: 100,
  stagger: 100,
  offsetX: 0,
  offsetY: 0,
  cycles: 1,
  duration: 12.27,
  bezier: easeThrough(0.8, 0, 0.2, 1),
  fadeBg: "#000000",
};

export const readColumns = (params: Parameters<typeof readParams>[0]) => {
  const read = readParams(params, GRID07_DEFAULTS);
  return { ...read, duration: Math.max(0.5, read.number("duration")) };
};

function grid07LoopSeconds(params: TemplateParams): number {
  const read = readColumns(params);
  return read.duration * cyclesOf(read);
}

export const grid07: TemplateFamily = {
  id: "grid07",
  label: "Grid 07",
  motion: "Columns of screens that rise in steps, one column after the other.",
  isSeamless: false,
  defaults: GRID07_DEFAULTS,
  slugs: ["grid-07-4-col-upward"],
  nameOf: () => "Grid 07 — 4-col upward",
  loopSec: grid07LoopSeconds,
  load: async () => (await import("./contents")).contents,
};
