/*
 * Declares the settings of the Dynamic family and its entry in the registry. Raw params go through
 * readDynamic, which both the reported loop length and the placing code use, so the two agree on
 * how long a loop lasts. The placing code itself is imported when load is called.
 */
import type { TemplateParams } from "@document/world/templates";
import { easeThrough } from "../../draw/easing";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { choice, curve, settings, slider, withoutControl } from "../../registry/settings";
import { degrees, percent, pixels, seconds } from "../../registry/units";

/**
 * Units of the 1920 by 1080 reference drawing, not screen pixels: 502.4 reads as "502u".
 */
const formatUnits = (value: number) => `${Math.round(value)}u`;

/**
 * The slider ranges are narrower than what the placing code accepts: count offers 4 to 24 here but
 * is clamped to 2 to 40 there. Min scale may exceed max scale; cards then shrink towards the focus
 * instead of growing.
 */
export const DYNAMIC = settings({
  Scene: {
    cardRotation: choice(
      "Card rotation",
      { tangent: "Tangent", upright: "Upright", free: "Free" },
      { is: "tangent" },
    ),
    direction: choice("Direction", { forward: "Forward", reverse: "Reverse" }, { is: "forward" }),
    focalMode: choice("Focal mode", { move: "Move", center: "Center", track: "Track" }, { is: "move" }),
    imageFit: choice("Crop", { fit: "Fit", fill: "Fill" }, { is: "fill" }),
    count: slider("Count", { from: 4, to: 24, is: 12 }),
    planeSize: slider("Plane size", { from: 10, to: 400, is: 100, as: percent }),
    scale: slider("Scale", { from: 50, to: 300, is: 150, as: percent }),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: pixels }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Path: {
    pathStretchX: slider("Path stretch X", { from: 50, to: 200, is: 100, as: percent }),
    pathStretchY: slider("Path stretch Y", { from: 50, to: 200, is: 100, as: percent }),
    pathTilt: slider("Path tilt", { from: -180, to: 180, is: 0, as: degrees }),
  },
  Proximity: {
    minScale: slider("Min scale", { from: 0, to: 100, is: 15, as: percent }),
    maxScale: slider("Max scale", { from: 0, to: 200, is: 50, as: percent }),
    maxDist: slider("Max dist", { from: 50, to: 1500, by: 5, is: 500, as: formatUnits }),
  },
  Time: {
    duration: slider("Duration", { from: 1, to: 30, by: 0.1, is: 4, as: seconds }),
    stagger: slider("Stagger", { from: 0, to: 100, is: 0, as: percent }),
  },
  Easing: {
    bezier: curve("Feel", easeThrough(1 / 3, 0, 2 / 3, 1)),
  },
});

/**
 * Adds `seconds`, the loop length to divide by. The floor keeps a duration of 0 from becoming a
 * division by zero: it yields 0.1, while the default 4 passes unchanged.
 */
export const readDynamic = (params: TemplateParams) => {
  const read = DYNAMIC.read(params);
  return { ...read, seconds: Math.max(0.1, read.duration) };
};

const dynamicLoopSeconds = (params: TemplateParams): number => readDynamic(params).seconds;

export const dynamic01: TemplateFamily = {
  id: "dynamic01",
  label: "Dynamic",
  motion: "Cards on a curve that breathes while they run around it.",
  isSeamless: false,
  defaults: DYNAMIC.defaults,
  slugs: numberedSlugs("dynamic", 1),
  loopSec: dynamicLoopSeconds,
  // The contents import this module, and their presets need dynamic01 while they load, so the
  // import has to wait for this call.
  load: async () => (await import("./contents")).contents,
};
