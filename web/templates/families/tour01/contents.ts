import {
  formatPercent,
  formatPixels,
  formatSeconds,
  hiddenWhile,
  shownWhile,
  slider,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import { fade, inSpace, turnDirection } from "../../scenes/cards/controls";
import type { TOUR_DEFAULTS } from "./family";
import { tourPath } from "./paths";
import { TOUR_PRESETS } from "./presets";

const TOUR_MANIFEST = inSpace<typeof TOUR_DEFAULTS>(
  [
    shownWhile("variant", "wip3d02", turnDirection),
    slider("planeSize", "Plane size", 10, 500, 5, formatPercent),
    slider("cornerRadius", "Corners", 0, 200, 1, formatPixels),
    fade,
  ],
  [
    slider("cycles", "Cycles", 0.25, 8, 0.25),
    hiddenWhile("variant", "wip3d02", slider("duration", "Duration", 5, 60, 0.1, formatSeconds)),
    shownWhile("variant", "wip3d02", slider("duration", "Duration", 3, 30, 0.1, formatSeconds)),
    slider("delay", "Delay", 0, 3, 0.05, formatSeconds),
  ],
);

export const contents: FamilyContents = {
  positions: ({ variant }) => tourPath(String(variant)).screens.length,
  controls: TOUR_MANIFEST,
  presets: TOUR_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeTour),
};
