import { formatDegrees, formatPixels, slider } from "../../registry/controls";
import { cardsInSpace } from "../../scenes/cards";
import { inSpace, longTiming, perspective, pictureOffsets, turnDirection } from "../../scenes/cards/controls";

export { presets } from "./presets";
export const open = cardsInSpace(async () => (await import("./arrange")).arrangeCarousel3d);

export const controls = inSpace(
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
