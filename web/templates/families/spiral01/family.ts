/*
 * Declares the adjustable values of the spiral of cards and registers the family under its id.
 * Stored parameters go through readSpiral, and the loop length is worked out from that same
 * reading, so both rest on one set of keys and defaults. Presets and drawing stay out of the
 * static imports here and arrive through load.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { choice, curve, OFF_ON, ON_OFF, settings, slider, withoutControl } from "../../registry/settings";
import { degrees, percent, pixels, seconds } from "../../registry/units";
import { turnLoopSeconds } from "../../scenes/cards/loops";

/**
 * The keys are the names under which parameters are looked up, so renaming one cuts it off from
 * values already stored under the old name. The `is` value is the default, for instance 30 cards
 * over 3 turns.
 */
export const SPIRAL = settings({
  Scene: {
    direction: choice("Direction", { forward: "Forward", reverse: "Reverse" }, { is: "forward" }),
    cameraView: choice("Camera", { side: "Side", down: "Down" }, { is: "side", display: "segmented" }),
    autoFaceCamera: choice("Face camera", ON_OFF, { is: "on" }),
    flipImage: choice("Flip image", OFF_ON, { is: "off" }),
    count: slider("Count", { from: 4, to: 100, is: 30 }),
    radius: slider("Radius", { from: 50, to: 3000, by: 5, is: 600, as: pixels }),
    turns: slider("Turns", { from: 0.5, to: 10, by: 0.5, is: 3 }),
    height: slider("Height", { from: 100, to: 5000, by: 50, is: 1500, as: pixels }),
    wobble: slider("Wobble", { from: 0, to: 100, is: 0, as: percent }),
    planeSize: slider("Plane size", { from: 50, to: 2000, by: 5, is: 400, as: pixels }),
    distance: slider("Distance", { from: 0, to: 10000, by: 50, is: 2000, as: pixels }),
    perspective: slider("Perspective", { from: 10, to: 300, by: 5, is: 100, as: percent }),
    fade: slider("Fade", { from: 0, to: 100, is: 0, as: percent }),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: pixels }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 12, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 0.5, to: 60, by: 0.1, is: 8, as: seconds }),
    cycleDeg: slider("Cycle deg", { from: 30, to: 720, is: 360, as: degrees }),
    delay: slider("Delay", { from: 0, to: 5, by: 0.05, is: 0, as: seconds }),
  },
  Easing: {
    bezier: curve("Feel", EASE_IN_OUT_STRONG),
  },
});

export const readSpiral = (params: TemplateParams) => SPIRAL.read(params);

/**
 * Passes the complete reading to the helper, which sits in the same module as the cardPlaces that
 * contents.ts uses for its positions.
 */
const spiralLoopSeconds = (params: TemplateParams): number => turnLoopSeconds(readSpiral(params));

export const spiral01: TemplateFamily = {
  id: "spiral01",
  label: "Spiral",
  motion: "Cards along a winding stair that turns.",
  isSeamless: true,
  defaults: SPIRAL.defaults,
  space: { hasMiddle: true },
  slugs: numberedSlugs("spiral", 9),
  loopSec: spiralLoopSeconds,
  // Imported at call time because contents.ts itself needs SPIRAL from here; a static import would
  // make the two modules depend on each other while loading.
  load: async () => (await import("./contents")).contents,
};
