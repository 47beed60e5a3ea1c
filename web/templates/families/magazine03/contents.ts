import {
  formatDegrees,
  formatPercent,
  formatPixels,
  formatSeconds,
  hiddenWhile,
  options,
  shownWhile,
  slider,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { inSpace, perspective, pictureOffsets, turnDirection } from "../../scenes/cards/controls";
import { acquireSceneView } from "../../scenes/painter";
import type { BOOK_DEFAULTS } from "./family";
import { BOOK_PRESETS } from "./presets";

/** Covers, spine and fore-edge. */
const placeholders = () => 4;

const BOOK_MANIFEST = inSpace<typeof BOOK_DEFAULTS>(
  [
    turnDirection,
    options("spineWidth", "Spine width", [
      ["from image", "From image"],
      ["manual", "Manual"],
    ]),
    shownWhile("spineWidth", "manual", slider("thickness", "Thickness", 2, 60, 1, formatPercent)),
    options("foredge", "Foredge", [
      ["lines", "Lines"],
      ["image", "Image"],
    ]),
    options("finish", "Finish", [
      ["flat", "Flat"],
      ["matte", "Matte"],
      ["glossy", "Glossy"],
    ]),
    ...[
      slider("lightIntensity", "Light intensity", 20, 200, 5, formatPercent),
      slider("lightAngle", "Light angle", 0, 360, 1, formatDegrees),
      slider("lightHeight", "Light height", -20, 85, 1, formatDegrees),
    ].map((control) => hiddenWhile("finish", "flat", control)),
    slider("planeSize", "Plane size", 200, 2000, 10, formatPixels),
    perspective,
    slider("distance", "Distance", 500, 6000, 10, formatPixels),
    slider("rotationX", "Tilt X", -90, 90, 1, formatDegrees),
    slider("rotationY", "Tilt Y", -180, 180, 1, formatDegrees),
    slider("rotationZ", "Tilt Z", -90, 90, 1, formatDegrees),
    ...pictureOffsets,
  ],
  [
    slider("cycles", "Cycles", 0.25, 8, 0.25),
    slider("duration", "Duration", 1, 30, 0.1, formatSeconds),
    slider("cycleDeg", "Cycle deg", 30, 720, 5, formatDegrees),
    slider("delay", "Delay", 0, 5, 0.05, formatSeconds),
  ],
);

export const contents: FamilyContents = {
  positions: ({ foredge }) => (foredge === "image" ? 4 : 3),
  controls: BOOK_MANIFEST,
  presets: BOOK_PRESETS,
  open: acquireSceneView(async () => (await import("./book")).createBookView),
  placeholders,
};
