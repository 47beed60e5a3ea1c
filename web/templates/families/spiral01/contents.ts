import { formatPercent, formatPixels, options, slider } from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import {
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
import type { SPIRAL_DEFAULTS } from "./family";
import { SPIRAL_PRESETS } from "./presets";

const SPIRAL_MANIFEST = inSpace<typeof SPIRAL_DEFAULTS>(
  [
    turnDirection,
    segmented(
      options("cameraView", "Camera", [
        ["side", "Side"],
        ["down", "Down"],
      ]),
    ),
    onOff("autoFaceCamera", "Face camera"),
    offOn("flipImage", "Flip image"),
    slider("count", "Count", 4, 100, 1),
    slider("radius", "Radius", 50, 3000, 5, formatPixels),
    slider("turns", "Turns", 0.5, 10, 0.5),
    slider("height", "Height", 100, 5000, 50, formatPixels),
    slider("wobble", "Wobble", 0, 100, 1, formatPercent),
    slider("planeSize", "Plane size", 50, 2000, 5, formatPixels),
    slider("distance", "Distance", 0, 10000, 50, formatPixels),
    perspective,
    fade,
    slider("cornerRadius", "Corners", 0, 200, 1, formatPixels),
    ...pictureOffsets,
  ],
  longTiming,
);

export const contents: FamilyContents = {
  positions: cardPlaces,
  controls: SPIRAL_MANIFEST,
  presets: SPIRAL_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeSpiral),
};
