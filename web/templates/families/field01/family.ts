import type { TemplateParams } from "@document/world/templates";
import { EASE_LINEAR } from "../../draw/easing";
import { formatDegrees, formatPercent, formatPixels, formatSeconds } from "../../registry/controls";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { choice, curve, settings, slider, withoutControl } from "../../registry/settings";
import { turnLoopSeconds } from "../../scenes/cards/loops";

export const FIELD = settings({
  Scene: {
    direction: choice("Direction", { forward: "Forward", reverse: "Reverse" }, { is: "forward" }),
    count: slider("Count", { from: 4, to: 60, is: 12 }),
    spread: slider("Spread", { from: 100, to: 4000, by: 10, is: 1900, as: formatPixels }),
    planeSize: slider("Plane size", { from: 50, to: 2000, by: 5, is: 600, as: formatPixels }),
    farZ: slider("Far Z", { from: 500, to: 20000, by: 50, is: 10000, as: formatPixels }),
    nearZ: slider("Near Z", { from: 0, to: 8000, by: 25, is: 2600, as: formatPixels }),
    distance: slider("Distance", { from: 0, to: 15000, by: 50, is: 9400, as: formatPixels }),
    perspective: slider("Perspective", { from: 10, to: 300, by: 5, is: 100, as: formatPercent }),
    fade: slider("Fade", { from: 0, to: 100, is: 0, as: formatPercent }),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: formatPixels }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: formatPercent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: formatPercent }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Timing: {
    cycles: slider("Cycles", { from: 0.25, to: 12, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 0.5, to: 60, by: 0.1, is: 14, as: formatSeconds }),
    cycleDeg: slider("Cycle deg", { from: 30, to: 720, is: 360, as: formatDegrees }),
    delay: slider("Delay", { from: 0, to: 5, by: 0.05, is: 0, as: formatSeconds }),
  },
  Interpolation: {
    bezier: curve("Feel", EASE_LINEAR),
  },
});

export const readField = (params: TemplateParams) => FIELD.read(params);

const fieldLoopSeconds = (params: TemplateParams): number => turnLoopSeconds(readField(params));

export const field01: TemplateFamily = {
  id: "field01",
  label: "Field",
  motion: "Scattered cards that fly past the viewer.",
  isSeamless: true,
  defaults: FIELD.defaults,
  space: { hasMiddle: true },
  slugs: numberedSlugs("field", 4),
  loopSec: fieldLoopSeconds,
  load: async () => (await import("./contents")).contents,
};
