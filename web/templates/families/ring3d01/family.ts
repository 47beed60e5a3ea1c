/*
 * Declares the settings of the 3D ring and the family entry that offers it. Stored params pass
 * through one reader, which both the loop length here and the arranging code use, so the two work
 * from the same values. The entry itself holds only light data; controls, presets and drawing come
 * with `load`.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_LINEAR } from "../../draw/easing";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { choice, curve, OFF_ON, settings, slider, withoutControl } from "../../registry/settings";
import { degrees, percent, pixels, seconds } from "../../registry/units";
import { stepLoopSeconds } from "../../scenes/cards/loops";
import { followInCircle } from "../../slots/places";

/**
 * `distance` becomes the camera's z position in `arrangeRing3d`, so 0 puts the camera at the
 * origin and the standard 24212 puts it well beyond the standard orbit radius of 10915. `fadeBg`
 * has a value but no control, so it is read like the others without being offered for editing.
 */
export const RING3D = settings({
  Scene: {
    direction: choice("Direction", { forward: "Forward", reverse: "Reverse" }, { is: "forward" }),
    axis: choice("Axis", { horizontal: "Horizontal", vertical: "Vertical" }, { is: "horizontal" }),
    flipImage: choice("Flip image", OFF_ON, { is: "off" }),
    backface: choice("Backface", { show: "Show", hide: "Hide" }, { is: "show" }),
    surface: choice("Surface", { flat: "Flat", cylinder: "Cylinder" }, { is: "flat", display: "segmented" }),
    solo: choice("Solo", OFF_ON, { is: "off" }),
    count: slider("Count", { from: 2, to: 20, is: 10 }),
    planeSize: slider("Plane size", { from: 50, to: 20000, is: 3015, as: pixels }),
    cornerRadius: slider("Corners", { from: 0, to: 500, is: 0, as: pixels }),
    orbitRadius: slider("Orbit radius", { from: 20, to: 30000, is: 10915, as: pixels }),
    rotationX: slider("Rotation X", { from: 0, to: 360, is: 12, as: degrees }),
    rotationY: slider("Rotation Y", { from: 0, to: 360, is: 0, as: degrees }),
    rotationZ: slider("Rotation Z", { from: 0, to: 360, is: 0, as: degrees }),
    distance: slider("Distance", { from: 0, to: 50000, is: 24212, as: pixels }),
    perspective: slider("Perspective", { from: 10, to: 300, by: 5, is: 100, as: percent }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    fade: slider("Fade", { from: 0, to: 100, is: 0, as: percent }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 4, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 2, to: 30, is: 12.8, as: seconds }),
    delay: slider("Delay", { from: 0, to: 5, by: 0.05, is: 0, as: seconds }),
  },
  Easing: {
    bezier: curve("Feel", EASE_LINEAR),
  },
});

export const readRing = (params: TemplateParams) => RING3D.read(params);

const ring3dLoopSeconds = (params: TemplateParams): number => stepLoopSeconds(readRing(params));

export const ring3d01: TemplateFamily = {
  id: "ring3d01",
  label: "3D",
  motion: "A large ring of cards, seen from outside or from its middle.",
  isSeamless: true,
  defaults: RING3D.defaults,
  space: { hasMiddle: true },
  slugs: numberedSlugs("3d", 23),
  loopSec: ring3dLoopSeconds,
  followPictures: followInCircle,
  // The import has to stay dynamic: `contents` imports `RING3D` from here and reads its controls
  // while it loads, so a static import would close a circle between the two modules.
  load: async () => (await import("./contents")).contents,
};
