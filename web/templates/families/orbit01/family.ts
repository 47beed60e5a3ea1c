/*
 * Declares the settings of the orbit, how they are read, and the entry that describes the family.
 * The loop length, the camera distance and the arranging of the cards go through readOrbit, so
 * that they work from the same values. The presets are built from both the settings and the entry,
 * which is why they stay behind a dynamic import.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import type { TemplateFamily } from "../../registry/family";
import { choice, curve, OFF_ON, ON_OFF, settings, slider, withoutControl } from "../../registry/settings";
import { degrees, percent, pixels, seconds } from "../../registry/units";
import { stepLoopSeconds } from "../../scenes/cards/loops";
import { followInCircle } from "../../slots/places";

export const ORBIT = settings({
  Scene: {
    direction: choice(
      "Direction",
      { forward: "Forward", reverse: "Reverse" },
      { is: "forward", display: "segmented" },
    ),
    axis: choice("Axis", { horizontal: "Horizontal", vertical: "Vertical" }, { missing: "horizontal" }),
    autoFaceCamera: choice("Face camera", ON_OFF, { missing: "on" }),
    backface: choice(
      "Backface",
      { show: "Show", hide: "Hide" },
      { missing: "show", when: { autoFaceCamera: "off" } },
    ),
    count: slider("Count", { from: 2, to: 20, is: 7 }),
    planeSize: slider("Plane size", { from: 50, to: 3000, is: 370, as: pixels }),
    cornerRadius: slider("Corners", { from: 0, to: 500, is: 0, as: pixels }),
    orbitRadius: slider("Orbit radius", { from: 20, to: 1000, is: 420, as: pixels }),
    rotationX: slider("Rotation X", { from: 0, to: 360, is: 0, as: degrees }),
    rotationY: slider("Rotation Y", { from: 0, to: 360, is: 0, as: degrees }),
    rotationZ: slider("Rotation Z", { from: 0, to: 360, is: 0, as: degrees }),
    distance: slider("Distance", {
      from: 200,
      to: 5000,
      by: 10,
      // The distance has no fixed default because it depends on the perspective: 100 percent gives
      // 1200, 140 percent about 857. The arrow function is needed, as orbitDistance is a constant
      // defined further down and does not exist yet while the settings are built.
      fallback: (params) => orbitDistance(params),
      as: pixels,
    }),
    perspective: slider("Perspective", { from: 10, to: 300, by: 5, is: 100, as: percent }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    fade: slider("Fade", { from: 0, to: 100, is: 0, as: percent }),
    solo: choice("Solo", OFF_ON, { is: "off", display: "segmented" }),
    fadeBg: withoutControl({ is: "#000000" }),
    flipImage: withoutControl({ missing: "" }),
    surface: withoutControl({ missing: "" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 4, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 2, to: 30, is: 8, as: seconds }),
    delay: slider("Delay", { from: 0, to: 5, by: 0.05, is: 0, as: seconds }),
  },
  Easing: {
    bezier: curve("Feel", EASE_IN_OUT_STRONG),
  },
});

/**
 * The one way from stored parameters to settings. In orbitDistance the perspective it returns is
 * kept from reaching 0, where the division would give an infinite distance.
 */
export const readOrbit = (params: TemplateParams) => ORBIT.read(params);

/** From here the ring is as large as its settings say. */
export const orbitDistance = (params: TemplateParams): number =>
  1200 / Math.max(0.001, readOrbit(params).perspective / 100);

/**
 * The numbers have gaps, and 04-b is an entry of its own. They become slugs such as orbit-04-b,
 * which have to match those in presets.ts, so a new preset needs an entry in both places.
 */
const NUMBERS = ["01", "02", "03", "04", "04-b", "05", "07", "08", "09", "10", "11", "12", "15"];

/**
 * Takes settings that have been read, not the raw parameters, so that values missing from storage
 * are filled in before the length is worked out.
 */
const orbitLoopSeconds = (params: TemplateParams): number => stepLoopSeconds(readOrbit(params));

export const orbit01: TemplateFamily = {
  id: "orbit01",
  label: "Orbit",
  motion: "A small ring of cards, each of which looks at the viewer.",
  isSeamless: true,
  defaults: ORBIT.defaults,
  space: { hasMiddle: true },
  slugs: NUMBERS.map((number) => `orbit-${number}`),
  loopSec: orbitLoopSeconds,
  followPictures: followInCircle,
  // Loading contents.ts evaluates the presets, and these use orbit01 at once. A static import
  // would close a circle in which they could run before orbit01 exists.
  load: async () => (await import("./contents")).contents,
};
