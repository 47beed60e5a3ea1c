import { formatPixels, slider } from "../../registry/controls";
import { cardsInSpace } from "../../scenes/cards";
import {
  fade,
  inSpace,
  longTiming,
  perspective,
  pictureOffsets,
  turnDirection,
} from "../../scenes/cards/controls";

export { presets } from "./presets";
export const open = cardsInSpace(async () => (await import("./arrange")).arrangeField);

export const controls = inSpace(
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
