import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { readParams } from "../../draw/params";
import type { TemplateFamily } from "../../registry/family";

export const MOSAIC_DEFAULTS = {
  cols: 6,
  gap: 6,
  cornerRadius: 0,
  scatter: 60,
  duration: 8,
  hold: 30,
  bezier: EASE_IN_OUT_STRONG,
  fadeBg: "#000000",
};

export const readMosaic = (params: TemplateParams) => {
  const read = readParams(params, MOSAIC_DEFAULTS);
  return { ...read, duration: Math.max(0.1, read.number("duration")) };
};

const mosaicLoopSeconds = (params: TemplateParams): number => readMosaic(params).duration;

export const mosaic01: TemplateFamily = {
  id: "mosaic01",
  label: "Mosaic",
  motion: "Tiles that fly in from everywhere, rest as a grid and scatter again.",
  isSeamless: false,
  defaults: MOSAIC_DEFAULTS,
  slugs: ["mosaic-01-reveal", "mosaic-01-reveal-02"],
  nameOf: (slug) => (slug === "mosaic-01-reveal" ? "Mosaic 01 — reveal" : "Mosaic 01 — reveal 02"),
  loopSec: mosaicLoopSeconds,
  beginsEmpty: () => true,
  load: async () => (await import("./contents")).contents,
};
