import {
  type ControlSection,
  curve,
  formatDegrees,
  formatPercent,
  formatPixels,
  formatSeconds,
  hiddenWhile,
  options,
  shownWhile,
  slider,
} from "../../registry/controls";
import { cardsInSpace } from "../../scenes/cards";

export { presets } from "./presets";
export const open = cardsInSpace(async () => (await import("./arrange")).arrangeGlobe);

export const controls: readonly ControlSection[] = [
  {
    title: "Scene",
    tab: "animation",
    controls: [
      options("direction", "Direction", [
        ["forward", "Forward"],
        ["reverse", "Reverse"],
      ]),
      options("axis", "Axis", [
        ["y", "Y"],
        ["x", "X"],
        ["z", "Z"],
      ]),
      {
        ...options("motion", "Motion", [
          ["continuous", "Continuous"],
          ["stepped", "Stepped"],
        ]),
        display: "segmented",
      },
      hiddenWhile("motion", "stepped", slider("cycleDeg", "Cycle deg", 30, 720, 1, formatDegrees)),
      shownWhile("motion", "stepped", slider("stops", "Stops", 2, 30, 1)),
      options("autoFaceCamera", "Face camera", [
        ["on", "On"],
        ["off", "Off"],
      ]),
      shownWhile(
        "autoFaceCamera",
        "off",
        options("backface", "Backface", [
          ["show", "Show"],
          ["hide", "Hide"],
        ]),
      ),
      options("flipImage", "Flip image", [
        ["off", "Off"],
        ["on", "On"],
      ]),
      options("solo", "Solo", [
        ["off", "Off"],
        ["on", "On"],
      ]),
      slider("count", "Count", 4, 60, 1),
      slider("radius", "Radius", 50, 3000, 5, formatPixels),
      slider("minScale", "Min scale", 0.01, 100, 0.01, formatPercent),
      slider("maxScale", "Max scale", 0.01, 200, 0.01, formatPercent),
      slider("distance", "Distance", 0, 10000, 50, formatPixels),
      slider("perspective", "Perspective", 10, 300, 5, formatPercent),
      slider("fade", "Fade", 0, 100, 1, formatPercent),
      slider("cornerRadius", "Corners", 0, 200, 1, formatPixels),
      slider("offsetX", "Offset X", -100, 100, 0.5, formatPercent),
      slider("offsetY", "Offset Y", -100, 100, 0.5, formatPercent),
      slider("rotationX", "Rotation X", -90, 90, 1, formatDegrees),
      slider("rotationY", "Rotation Y", -180, 180, 1, formatDegrees),
      slider("rotationZ", "Rotation Z", -90, 90, 1, formatDegrees),
    ],
  },
  {
    title: "Timing",
    tab: "animation",
    controls: [
      slider("cycles", "Cycles", 0.25, 12, 0.25),
      slider("duration", "Duration", 0.5, 60, 0.1, formatSeconds),
      slider("delay", "Delay", 0, 5, 0.05, formatSeconds),
    ],
  },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];
