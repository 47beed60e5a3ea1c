/*
 * Declares the settings of the grid and registers it as a family. GRID holds each setting with its
 * range and standard value; readGrid turns stored params into the numbers that both the drawing
 * and the loop length work with. The presets and the drawing import this module, so it reaches
 * them only through load.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_SNAP } from "../../draw/easing";
import { cyclesOf } from "../../draw/params";
import { GRID_DEFAULT_PATH, readWaypoints } from "../../draw/waypoints";
import { restAtStops } from "../../registry/controls";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  cameraPath,
  cardRatio,
  cardShadow,
  choice,
  curve,
  OFF_ON,
  settings,
  slider,
  withoutControl,
} from "../../registry/settings";
import { percent, pixels, seconds } from "../../registry/units";

/**
 * The write of delay gives restAtStops the number of sections between waypoints: seven waypoints
 * make 6, and a value that is no array makes 1.
 */
export const GRID = settings({
  Scene: {
    zoom: choice("Zoom", OFF_ON, { is: "off" }),
    zoomAmount: slider("Zoom amount", { from: 0, to: 50, is: 20, as: percent, when: { zoom: "on" } }),
    breath: choice("Breath", OFF_ON, { is: "off" }),
    breathAmount: slider("Breath amount", { from: 0, to: 500, is: 50, as: percent, when: { breath: "on" } }),
    planeSize: slider("Plane size", { from: 100, to: 3000, is: 700, as: pixels }),
    ...cardRatio(),
    cornerRadius: slider("Corners", { from: 0, to: 500, is: 0, as: pixels }),
    shadow: cardShadow(percent),
    gap: slider("Gap", { from: 0, to: 2000, is: 80, as: pixels }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 8, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 1, to: 60, by: 0.1, is: 17.6, as: seconds }),
    delay: slider("Delay", {
      ...{ from: 0, to: 2, by: 0.1, is: 0, as: seconds },
      write: restAtStops("delay", ({ waypoints }) =>
        Math.max(1, (Array.isArray(waypoints) ? waypoints.length : 0) - 1),
      ),
    }),
  },
  "Camera path": {
    waypoints: cameraPath(GRID_DEFAULT_PATH),
  },
  Easing: {
    bezier: curve("Feel", EASE_SNAP),
  },
});

/**
 * A duration that reads as 0 becomes the standard 17.6 and not 0.1, because the fallback comes
 * before the lower limit. That limit keeps the path from having no length in time.
 */
export const readGrid = (params: TemplateParams) => {
  const read = GRID.read(params);
  return {
    ...read,
    /** Seconds of the whole path. */
    duration: Math.max(0.1, read.duration || GRID.standard.duration),
    delay: Math.max(0, read.delay),
    path: readWaypoints(params, GRID_DEFAULT_PATH),
  };
};

/**
 * Reads through readGrid, so that the loop has the same fallback and limits as the drawing.
 */
function gridLoopSeconds(params: TemplateParams): number {
  const read = readGrid(params);
  return read.duration * cyclesOf(read);
}

export const grid01: TemplateFamily = {
  id: "grid01",
  label: "Grid",
  motion: "An endless wall of cards, over which a camera travels from stop to stop.",
  isSeamless: true,
  defaults: GRID.defaults,
  slugs: numberedSlugs("grid", 5),
  loopSec: gridLoopSeconds,
  // A static import would close a circle, since contents leads back here through presets and
  // place.
  load: async () => (await import("./contents")).contents,
};
