import type { TemplateParams } from "@document/world/templates";
import type { BezierEasing } from "../../draw/easing";
import type { TemplateFamily } from "../../registry/family";
import { PILE_TICKS_PER_SECOND, pileTimeline } from "./timeline";

const bezier: BezierEasing = { sx: 0, sy: 0, h1x: 0, h1y: 0, h2x: 0.3, h2y: 1, ex: 1, ey: 1 };

export const PILE_DEFAULTS = {
  count: 9,
  planeSize: 60,
  ratio: "auto",
  sizeVariance: 0,
  cornerRadius: 0,
  layout: "circle",
  cycles: 1,
  duration: 0.5,
  hold: 0,
  exit: true,
  exitLength: 0.5,
  exitFrom: "top",
  startEmpty: false,
  bezier,
  fadeBg: "#000000",
};

const pileLoopSeconds = (params: TemplateParams): number =>
  pileTimeline(params, PILE_DEFAULTS).total / PILE_TICKS_PER_SECOND;

export const pile01: TemplateFamily = {
  id: "pile01",
  label: "Pile",
  motion: "Cards that drop onto a pile one by one and leave it again.",
  isSeamless: true,
  defaults: PILE_DEFAULTS,
  slugs: ["pile-01", "pile-02", "pile-03", "pile-06", "pile-07"],
  loopSec: pileLoopSeconds,
  load: async () => (await import("./contents")).contents,
};
