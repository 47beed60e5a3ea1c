import { formatDegrees, formatPixels, options, slider } from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import {
  backface,
  fade,
  inSpace,
  offOn,
  perspective,
  pictureOffsets,
  ringAxis,
  segmented,
  stepTiming,
  turnDirection,
} from "../../scenes/cards/controls";
import { cardPlaces } from "../../scenes/cards/loops";
import type { RING3D_DEFAULTS } from "./family";
import { RING3D_PRESETS } from "./presets";

const RING3D_MANIFEST = inSpace<typeof RING3D_DEFAULTS>(
  [
    turnDirection,
    ringAxis,
    offOn("flipImage", "Flip image"),
    backface,
    segmented(
      options("surface", "Surface", [
        ["flat", "Flat"],
        ["cylinder", "Cylinder"],
      ]),
    ),
    offOn("solo", "Solo"),
    slider("count", "Count", 2, 20, 1),
    slider("planeSize", "Plane size", 50, 20000, 1, formatPixels),
    slider("cornerRadius", "Corners", 0, 500, 1, formatPixels),
    slider("orbitRadius", "Orbit radius", 20, 30000, 1, formatPixels),
    slider("rotationX", "Rotation X", 0, 360, 1, formatDegrees),
    slider("rotationY", "Rotation Y", 0, 360, 1, formatDegrees),
    slider("rotationZ", "Rotation Z", 0, 360, 1, formatDegrees),
    slider("distance", "Distance", 0, 50000, 1, formatPixels),
    perspective,
    ...pictureOffsets,
    fade,
  ],
  stepTiming,
);

export const contents: FamilyContents = {
  positions: cardPlaces,
  controls: RING3D_MANIFEST,
  presets: RING3D_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeRing3d),
};
