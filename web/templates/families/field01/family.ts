/*
 * Declares the settings of the Field family and its registry entry. The arrangement and the loop
 * length both read params through readField, so they start from the same values. The loop length
 * comes from the turning helpers shared by card scenes, and the contents are imported when load is
 * called.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_LINEAR } from "../../draw/easing";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { choice, curve, settings, slider, withoutControl } from "../../registry/settings";
import { degrees, percent, pixels, seconds } from "../../registry/units";
import { turnLoopSeconds } from "../../scenes/cards/loops";

/**
 * The depth sliders overlap: Far Z can go down to 500 while Near Z is still 2600. The arrangement
 * then lowers the near depth to 499 instead of swapping the two. Spread is measured from the axis
 * to one side, so 1900 covers 3800 across. Corners are given in pixels and become a share of the
 * plane's width: 60 on a plane of 600 is 0.1.
 */
export const FIELD = settings({
  Scene: {
    direction: choice("Direction", { forward: "Forward", reverse: "Reverse" }, { is: "forward" }),
    count: slider("Count", { from: 4, to: 60, is: 12 }),
    spread: slider("Spread", { from: 100, to: 4000, by: 10, is: 1900, as: pixels }),
    planeSize: slider("Plane size", { from: 50, to: 2000, by: 5, is: 600, as: pixels }),
    farZ: slider("Far Z", { from: 500, to: 20000, by: 50, is: 10000, as: pixels }),
    nearZ: slider("Near Z", { from: 0, to: 8000, by: 25, is: 2600, as: pixels }),
    distance: slider("Distance", { from: 0, to: 15000, by: 50, is: 9400, as: pixels }),
    perspective: slider("Perspective", { from: 10, to: 300, by: 5, is: 100, as: percent }),
    fade: slider("Fade", { from: 0, to: 100, is: 0, as: percent }),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: pixels }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 12, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 0.5, to: 60, by: 0.1, is: 14, as: seconds }),
    cycleDeg: slider("Cycle deg", { from: 30, to: 720, is: 360, as: degrees }),
    delay: slider("Delay", { from: 0, to: 5, by: 0.05, is: 0, as: seconds }),
  },
  Easing: {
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
  // Must stay a dynamic import: the contents load the presets, which already need field01 and
  // FIELD from this module.
  load: async () => (await import("./contents")).contents,
};
