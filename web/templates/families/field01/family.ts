import type { TemplateParams } from "@engine/world/templates";
import { EASE_LINEAR } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { turnLoopSeconds } from "../../scenes/cards/loops";

export const FIELD_DEFAULTS = {
  count: 12,
  spread: 1900,
  planeSize: 600,
  farZ: 10000,
  nearZ: 2600,
  distance: 9400,
  perspective: 100,
  fade: 0,
  cornerRadius: 0,
  offsetX: 0,
  offsetY: 0,
  direction: "forward",
  cycles: 1,
  duration: 14,
  delay: 0,
  cycleDeg: 360,
  bezier: EASE_LINEAR,
  fadeBg: "#000000",
};

export const readField = (params: TemplateParams) => readParams(params, FIELD_DEFAULTS);

const fieldLoopSeconds = (params: TemplateParams): number => turnLoopSeconds(readField(params));

export const field01: TemplateFamily = {
  id: "field01",
  label: "Field",
  motion: "Scattered cards that fly past the viewer.",
  isSeamless: true,
  defaults: FIELD_DEFAULTS,
  space: { hasMiddle: true },
  slugs: numberedSlugs("field", 4),
  loopSec: fieldLoopSeconds,
  load: async () => (await import("./contents")).contents,
};
