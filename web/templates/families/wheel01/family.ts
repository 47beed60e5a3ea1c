import type { TemplateParams } from "@engine/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { followInCircle } from "../../slots/places";

export const WHEEL_DEFAULTS = {
  count: 10,
  ringRadius: 990,
  thumbSize: 184,
  cornerRadius: 0,
  offsetX: 0,
  offsetY: 0,
  cycles: 1,
  duration: 13.3,
  cycleDeg: 180,
  delay: 0,
  direction: "forward",
  spinThumbs: "on",
  bigImage: "on",
  bigScale: 115,
  bigSettle: 7,
  dimAmount: 10,
  repeatImages: "on",
  bezier: EASE_IN_OUT_STRONG,
  fadeBg: "#000000",
};

function wheelLoopSeconds(params: TemplateParams): number {
  const { number } = readParams(params, WHEEL_DEFAULTS);
  return Math.max(0.5, number("duration")) * (number("cycles") > 0 ? number("cycles") : 1);
}

export const wheel01: TemplateFamily = {
  id: "wheel01",
  label: "Wheel",
  motion: "A ring of small pictures that turns step by step, the foremost one large behind it.",
  isSeamless: true,
  defaults: WHEEL_DEFAULTS,
  slugs: numberedSlugs("wheel", 6),
  loopSec: wheelLoopSeconds,
  followPictures: followInCircle,
  load: async () => (await import("./contents")).contents,
};
