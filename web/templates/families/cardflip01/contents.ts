import {
  directions,
  formatDegreesExact,
  formatFixed2,
  formatMultiplier,
  formatPixels,
  formatSeconds,
  options,
  slider,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import { fade, inSpace, offOn, perspective, pictureOffsets, segmented } from "../../scenes/cards/controls";
import { cardPlaces } from "../../scenes/cards/loops";
import type { DECK_DEFAULTS } from "./family";
import { DECK_PRESETS } from "./presets";

const DECK_MANIFEST = inSpace<
  typeof DECK_DEFAULTS,
  "offsetX" | "offsetY" | "rotationX" | "rotationY" | "rotationZ" | "turn"
>(
  [
    directions("direction", "Direction", [
      ["up", "Up"],
      ["down", "Down"],
      ["left", "Left"],
      ["right", "Right"],
    ]),
    options("flipAxis", "Flip axis", [
      ["vertical", "Vertical"],
      ["horizontal", "Horizontal"],
    ]),
    segmented(
      options(
        "turn",
        "Turn",
        [
          ["normal", "Normal"],
          ["reverse", "Reverse"],
        ],
        "normal",
      ),
    ),
    segmented(offOn("twoSided", "Two sided")),
    segmented(offOn("solo", "Solo")),
    slider("count", "Count", 2, 30, 1),
    slider("planeSize", "Plane size", 50, 2000, 5, formatPixels),
    slider("cornerRadius", "Corners", 0, 200, 1, formatPixels),
    slider("distance", "Distance", 200, 5000, 10, formatPixels),
    perspective,
    slider("rotationX", "Rotation X", -90, 90, 1, formatDegreesExact, 0),
    slider("rotationY", "Rotation Y", -180, 180, 1, formatDegreesExact, 0),
    slider("rotationZ", "Rotation Z", -90, 90, 1, formatDegreesExact, 0),
    ...pictureOffsets,
    slider("gap", "Gap", 0.1, 0.5, 0.01, formatFixed2),
    slider("maxScale", "Max scale", 1, 2, 0.01, formatMultiplier),
    slider("tilt", "Tilt", -30, 30, 0.5, formatDegreesExact),
    fade,
  ],
  [
    slider("cycles", "Cycles", 0.25, 4, 0.25),
    slider("duration", "Duration", 2, 30, 0.1, formatSeconds),
    slider("delay", "Delay", 0, 2, 0.05, formatSeconds),
  ],
);

export const contents: FamilyContents = {
  positions: (params) => cardPlaces(params) * (params.twoSided === "off" ? 1 : 2),
  controls: DECK_MANIFEST,
  presets: DECK_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).arrangeDeck),
};
