import { formatPixels, slider } from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import {
  fade,
  inSpace,
  longTiming,
  perspective,
  pictureOffsets,
  turnDirection,
} from "../../scenes/cards/controls";
import { cardPlaces } from "../../scenes/cards/loops";
import type { FIELD_DEFAULTS } from "./family";
import { FIELD_PRESETS } from "./presets";

const FIELD_MANIFEST = inSpace<typeof FIELD_DEFAULTS>(
  [
    turnDirection,
    slider("count", "Count", 4, 60, 1),
    slider("spread", "Spread", 100, 4000, 10, formatPixels),
    slider("planeSize", "Plane size", 50, 2000, 5, formatPixels),
    slider("farZ", "Far Z", 500, 20000, 50, formatPixels),
    slider("nearZ", "Near Z", 0, 8000, 25, formatPixels),
    slider("distance", "Distance", 0, 15000, 50, formatPixels),
    perspective,
    fade,
    slider("cornerRadius", "Corners", 0, 200, 1, formatPixels),
    ...pictureOffsets,
  ],
  longTiming,
);

export const contents: FamilyContents = {
  positions: cardPlaces,
  controls: FIELD_MANIFEST,
  presets: FIELD_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeField),
};
