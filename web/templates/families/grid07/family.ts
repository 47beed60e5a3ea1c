/*
 * Declares the settings of the rising columns and registers them as a family. The drawing and the
 * loop length both read params through readColumns, so they agree on the duration. The drawing
 * itself is loaded on demand, which also avoids a circle of imports.
 */
import type { TemplateParams } from "@document/world/templates";
import { easeThrough } from "../../draw/easing";
import { cyclesOf } from "../../draw/params";
import type { TemplateFamily } from "../../registry/family";
import { curve, settings, slider, withoutControl } from "../../registry/settings";
import { percent, seconds } from "../../registry/units";

/**
 * Sizes, gaps, speed and stagger are percentages of measures fixed in the drawing, so 100 leaves
 * those as they are. A negative speed turns the direction round. Speed is rounded to whole screens
 * a loop: 45 % of 9 gives 4, and 5 % gives 0, where the columns stand still.
 */
export const GRID07 = settings({
  Scene: {
    cols: slider("Columns", { from: 1, to: 4, is: 4 }),
    count: slider("Count", { from: 1, to: 12, is: 12 }),
    planeSize: slider("Plane size", { from: 10, to: 500, by: 5, is: 100, as: percent }),
    gapX: slider("Gap X", { from: 10, to: 300, by: 5, is: 100, as: percent }),
    gapY: slider("Gap Y", { from: 10, to: 300, by: 5, is: 100, as: percent }),
    speed: slider("Speed", { from: -300, to: 300, by: 5, is: 100, as: percent }),
    stagger: slider("Stagger", { from: 0, to: 500, by: 5, is: 100, as: percent }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 8, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 3, to: 30, by: 0.1, is: 12.27, as: seconds }),
  },
  Easing: {
    bezier: curve("Feel", easeThrough(0.8, 0, 0.2, 1)),
  },
});

/**
 * The drawing divides by the duration, so it must not reach 0.
 */
export const readColumns = (params: TemplateParams) => {
  const read = GRID07.read(params);
  return { ...read, duration: Math.max(0.5, read.duration) };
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
  defaults: GRID07.defaults,
  slugs: ["grid-07-4-col-upward"],
  // There is a single slug, so the name need not depend on it.
  nameOf: () => "Grid 07 — 4-col upward",
  loopSec: grid07LoopSeconds,
  load: async () => (await import("./contents")).contents,
};
