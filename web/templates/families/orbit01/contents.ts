import { formatDegrees, formatPixels, shownWhile, slider } from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import {
  backface,
  fade,
  inSpace,
  offOn,
  onOff,
  perspective,
  pictureOffsets,
  ringAxis,
  segmented,
  stepTiming,
  turnDirection,
} from "../../scenes/cards/controls";
import { cardPlaces } from "../../scenes/cards/loops";
import { type ORBIT_DEFAULTS, orbitDistance } from "./family";
import { ORBIT_PRESETS } from "./presets";

const ORBIT_MANIFEST = inSpace<typeof ORBIT_DEFAULTS, "autoFaceCamera" | "axis" | "backface" | "distance">(
  [
    segmented(turnDirection),
    ringAxis,
    onOff("autoFaceCamera", "Face camera"),
    shownWhile("autoFaceCamera", "off", backface),
    slider("count", "Count", 2, 20, 1),
    slider("planeSize", "Plane size", 50, 3000, 1, formatPixels),
    slider("cornerRadius", "Corners", 0, 500, 1, formatPixels),
    slider("orbitRadius", "Orbit radius", 20, 1000, 1, formatPixels),
    slider("rotationX", "Rotation X", 0, 360, 1, formatDegrees),
    slider("rotationY", "Rotation Y", 0, 360, 1, formatDegrees),
    slider("rotationZ", "Rotation Z", 0, 360, 1, formatDegrees),
    slider("distance", "Distance", 200, 5000, 10, formatPixels, orbitDistance),
    perspective,
    ...pictureOffsets,
    fade,
    segmented(offOn("solo", "Solo")),
  ],
  stepTiming,
);

export const contents: FamilyContents = {
  positions: cardPlaces,
  controls: ORBIT_MANIFEST,
  presets: ORBIT_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeOrbit),
};
