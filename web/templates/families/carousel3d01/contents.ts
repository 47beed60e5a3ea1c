import { formatDegrees, formatPixels, slider } from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import { inSpace, longTiming, perspective, pictureOffsets, turnDirection } from "../../scenes/cards/controls";
import { cardPlaces } from "../../scenes/cards/loops";
import type { CAROUSEL3D_DEFAULTS } from "./family";
import { CAROUSEL3D_PRESETS } from "./presets";

const CAROUSEL3D_MANIFEST = inSpace<typeof CAROUSEL3D_DEFAULTS>(
  [
    turnDirection,
    slider("count", "Count", 3, 40, 1),
    slider("planeSize", "Plane size", 100, 1500, 5, formatPixels),
    slider("cornerRadius", "Corners", 0, 200, 1, formatPixels),
    slider("orbitRadius", "Orbit radius", 100, 2000, 10, formatPixels),
    slider("distance", "Distance", 200, 5000, 10, formatPixels),
    perspective,
    slider("rotationX", "Rotation X", -90, 90, 1, formatDegrees),
    slider("rotationY", "Rotation Y", -180, 180, 1, formatDegrees),
    slider("rotationZ", "Rotation Z", -90, 90, 1, formatDegrees),
    ...pictureOffsets,
  ],
  longTiming,
);

export const contents: FamilyContents = {
  positions: cardPlaces,
  controls: CAROUSEL3D_MANIFEST,
  presets: CAROUSEL3D_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeCarousel3d),
};
