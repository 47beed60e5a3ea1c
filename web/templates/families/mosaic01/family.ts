/*
 * Declares the settings of the mosaic and the entry that describes it to the rest of the program.
 * The loop length and the placing of the tiles both read stored parameters through readMosaic, so
 * they agree on one duration.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import type { TemplateFamily } from "../../registry/family";
import { curve, settings, slider, withoutControl } from "../../registry/settings";
import { percent, pixels, seconds } from "../../registry/units";

export const MOSAIC = settings({
  Scene: {
    cols: slider("Cols", { from: 2, to: 12, is: 6 }),
    gap: slider("Gap", { from: 0, to: 60, is: 6, as: pixels }),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: pixels }),
    scatter: slider("Scatter", { from: 0, to: 100, is: 60, as: percent }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    duration: slider("Duration", { from: 2, to: 30, by: 0.1, is: 8, as: seconds }),
    hold: slider("Hold", { from: 0, to: 80, by: 5, is: 30, as: percent }),
  },
  Easing: {
    bezier: curve("Feel", EASE_IN_OUT_STRONG),
  },
});

export const readMosaic = (params: TemplateParams) => {
  const read = MOSAIC.read(params);
  // Placing divides the time by the duration, so a stored 0 has to become 0.1 seconds here.
  return { ...read, duration: Math.max(0.1, read.duration) };
};

const mosaicLoopSeconds = (params: TemplateParams): number => readMosaic(params).duration;

export const mosaic01: TemplateFamily = {
  id: "mosaic01",
  label: "Mosaic",
  motion: "Tiles that fly in from everywhere, rest as a grid and scatter again.",
  isSeamless: false,
  defaults: MOSAIC.defaults,
  slugs: ["mosaic-01-reveal", "mosaic-01-reveal-02"],
  nameOf: (slug) => (slug === "mosaic-01-reveal" ? "Mosaic 01 — reveal" : "Mosaic 01 — reveal 02"),
  loopSec: mosaicLoopSeconds,
  // At time 0 nothing is assembled yet, and drawMosaic01 returns an empty list.
  beginsEmpty: () => true,
  // The import waits for the call because contents.ts builds its presets from mosaic01 as it is
  // evaluated, and a static import would ask for it too early.
  load: async () => (await import("./contents")).contents,
};
