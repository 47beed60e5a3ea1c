/*
 * Defines the settings of a bento of sliding waves and registers it as a template family. The loop
 * length and the drawing both read parameters through readWaves, so they agree on the duration.
 */
import type { TemplateParams } from "@document/world/templates";
import { easeThrough } from "../../draw/easing";
import { cyclesOf } from "../../draw/params";
import type { TemplateFamily } from "../../registry/family";
import { curve, settings, slider, withoutControl } from "../../registry/settings";
import { percent, pixels, seconds } from "../../registry/units";

export const BENTO03 = settings({
  Scene: {
    count: slider("Count", { from: 2, to: 30, is: 17 }),
    planeSize: slider("Plane size", { from: 10, to: 500, by: 5, is: 100, as: percent }),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 50, as: pixels }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 8, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 3, to: 30, by: 0.1, is: 11.5, as: seconds }),
  },
  Easing: {
    bezier: curve("Feel", easeThrough(0.8, 0, 0.2, 1)),
  },
});

/**
 * The lower bound keeps the drawing's division of time by duration away from zero.
 */
export const readWaves = (params: TemplateParams) => {
  const read = BENTO03.read(params);
  return { ...read, duration: Math.max(0.5, read.duration) };
};

/**
 * One duration plays all waves once. Should cyclesOf give 0.5, the loop ends halfway through them,
 * at frame 172.5 of 345.
 */
function bento03LoopSeconds(params: TemplateParams): number {
  const read = readWaves(params);
  return read.duration * cyclesOf(read);
}

export const bento03: TemplateFamily = {
  id: "bento03",
  label: "Bento",
  motion: "A bento whose tiles slide in and out in waves.",
  isSeamless: false,
  defaults: BENTO03.defaults,
  slugs: ["bento-03-slide-in-waves"],
  nameOf: () => "Bento 03 — slide-in waves",
  loopSec: bento03LoopSeconds,
  // Has to stay a dynamic import: contents.ts uses BENTO03 and bento03 as soon as it loads, and a
  // static circle could run it before they are set.
  load: async () => (await import("./contents")).contents,
};
