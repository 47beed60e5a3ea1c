import type { TemplateParams } from "@document/world/templates";
import { EASE_SNAP } from "../../draw/easing";
import { cyclesOf, readParams } from "../../draw/params";
import { GRID_DEFAULT_PATH, readWaypoints } from "../../draw/waypoints";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";

export const GRID_DEFAULTS = {
  planeSize: 700,
  cornerRadius: 0,
  gap: 80,
  cycles: 1,
  duration: 17.6,
  delay: 0,
  zoom: "off",
  zoomAmount: 20,
  breath: "off",
  breathAmount: 50,
  waypoints: GRID_DEFAULT_PATH,
  bezier: EASE_SNAP,
  fadeBg: "#000000",
};

export const readGrid = (params: TemplateParams) => {
  const read = readParams(params, GRID_DEFAULTS, { shadow: 0 });
  return {
    ...read,
    /** Seconds of the whole path. */
    duration: Math.max(0.1, read.number("duration") || GRID_DEFAULTS.duration),
    delay: Math.max(0, read.number("delay")),
    path: readWaypoints(params, GRID_DEFAULT_PATH),
  };
};

function gridLoopSeconds(params: TemplateParams): number {
  const read = readGrid(params);
  return read.duration * cyclesOf(read);
}

export const grid01: TemplateFamily = {
  id: "grid01",
  label: "Grid",
  motion: "An endless wall of cards, over which a camera travels from stop to stop.",
  isSeamless: true,
  defaults: GRID_DEFAULTS,
  slugs: numberedSlugs("grid", 5),
  loopSec: gridLoopSeconds,
  load: async () => (await import("./contents")).contents,
};
