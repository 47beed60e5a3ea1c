import type { TemplateParams } from "@engine/world/templates";
import { EASE_SNAP } from "../../draw/easing";
import { cyclesOf, readParams } from "../../draw/params";
import { readWaypoints, waypoints } from "../../draw/waypoints";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";

const GRID_DEFAULTS = {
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
  waypoints: waypoints(
    [3, 3, 0],
    [3, 3, 9 / 510],
    [4, 2, 91 / 510],
    [5, 3, 154 / 510],
    [1, 2, 263 / 510],
    [5, 4, 350 / 510],
    [4, 2, 430 / 510],
    [3, 3, 1],
  ),
  bezier: EASE_SNAP,
  fadeBg: "#000000",
};

export const readGrid = (params: TemplateParams) => {
  const read = readParams(params, GRID_DEFAULTS);
  return {
    ...read,
    /** Seconds of the whole path. */
    duration: Math.max(0.1, read.number("duration") || GRID_DEFAULTS.duration),
    delay: Math.max(0, read.number("delay")),
    path: readWaypoints(params, GRID_DEFAULTS.waypoints),
  };
};

function gridLoopSeconds(params: TemplateParams): number {
  const read = readGrid(params);
  return read.duration * cyclesOf(read);
}

/** An endless wall of cards, over which a camera travels from stop to stop. */
export const grid01: TemplateFamily = {
  id: "grid01",
  label: "Grid",
  defaults: GRID_DEFAULTS,
  slugs: numberedSlugs("grid", 5),
  loopSec: gridLoopSeconds,
  load: async () => (await import("./contents")).contents,
};
