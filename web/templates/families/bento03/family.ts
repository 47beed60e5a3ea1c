import type { TemplateParams } from "@document/world/templates";
import { easeThrough } from "../../draw/easing";
import { cyclesOf, readParams } from "../../draw/params";
import type { TemplateFamily } from "../../registry/family";

export const BENTO03_DEFAULTS = {
  count: 17,
  planeSize: 100,
  cornerRadius: 50,
  offsetX: 0,
  offsetY: 0,
  cycles: 1,
  duration: 11.5,
  bezier: easeThrough(0.8, 0, 0.2, 1),
  fadeBg: "#000000",
};

export const readWaves = (params: Parameters<typeof readParams>[0]) => {
  const read = readParams(params, BENTO03_DEFAULTS);
  return { ...read, duration: Math.max(0.5, read.number("duration")) };
};

function bento03LoopSeconds(params: TemplateParams): number {
  const read = readWaves(params);
  return read.duration * cyclesOf(read);
}

export const bento03: TemplateFamily = {
  id: "bento03",
  label: "Bento",
  motion: "A bento whose tiles slide in and out in waves.",
  isSeamless: false,
  defaults: BENTO03_DEFAULTS,
  slugs: ["bento-03-slide-in-waves"],
  nameOf: () => "Bento 03 — slide-in waves",
  loopSec: bento03LoopSeconds,
  load: async () => (await import("./contents")).contents,
};
