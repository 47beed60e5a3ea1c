import {
  formatDegrees,
  formatPercent,
  formatPixels,
  hiddenWhile,
  options,
  shownWhile,
  slider,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import {
  backface,
  fade,
  inSpace,
  longTiming,
  offOn,
  onOff,
  perspective,
  pictureOffsets,
  segmented,
  turnDirection,
} from "../../scenes/cards/controls";
import { cardPlaces } from "../../scenes/cards/loops";
import type { GLOBE_DEFAULTS } from "./family";
import { GLOBE_PRESETS } from "./presets";

const GLOBE_MANIFEST = inSpace<typeof GLOBE_DEFAULTS>(
  [
    turnDirection,
    options("axis", "Axis", [
      ["y", "Y"],
      ["x", "X"],
      ["z", "Z"],
    ]),
    segmented(
      options("motion", "Motion", [
        ["continuous", "Continuous"],
        ["stepped", "Stepped"],
      ]),
    ),
    hiddenWhile("motion", "stepped", slider("cycleDeg", "Cycle deg", 30, 720, 1, formatDegrees)),
    shownWhile("motion", "stepped", slider("stops", "Stops", 2, 30, 1)),
    onOff("autoFaceCamera", "Face camera"),
    shownWhile("autoFaceCamera", "off", backface),
    offOn("flipImage", "Flip image"),
    offOn("solo", "Solo"),
    slider("count", "Count", 4, 60, 1),
    slider("radius", "Radius", 50, 3000, 5, formatPixels),
    slider("minScale", "Min scale", 0.01, 100, 0.01, formatPercent),
    slider("maxScale", "Max scale", 0.01, 200, 0.01, formatPercent),
    slider("distance", "Distance", 0, 10000, 50, formatPixels),
    perspective,
    fade,
    slider("cornerRadius", "Corners", 0, 200, 1, formatPixels),
    ...pictureOffsets,
    slider("rotationX", "Rotation X", -90, 90, 1, formatDegrees),
    slider("rotationY", "Rotation Y", -180, 180, 1, formatDegrees),
    slider("rotationZ", "Rotation Z", -90, 90, 1, formatDegrees),
  ],
  longTiming.filter(({ key }) => key !== "cycleDeg"),
);

export const contents: FamilyContents = {
  positions: cardPlaces,
  controls: GLOBE_MANIFEST,
  presets: GLOBE_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeGlobe),
};
