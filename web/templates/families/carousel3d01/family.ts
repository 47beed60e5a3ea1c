/*
 * Declares the ring of standing cards: its settings, their reader and the registry entry. Params
 * pass through readCarousel3d both for the loop length and for the arranging code, so timing and
 * picture rest on the same values. The drawing code, which brings in three, is reached through
 * load and isn't imported here.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_LINEAR_SIXTHS } from "../../draw/easing";
import type { TemplateFamily } from "../../registry/family";
import { choice, curve, settings, slider, withoutControl } from "../../registry/settings";
import { degrees, percent, pixels, seconds } from "../../registry/units";
import { turnLoopSeconds } from "../../scenes/cards/loops";
import { followInCircle } from "../../slots/places";

/**
 * arrange.ts reads these by key. It tests direction against "reverse" and divides perspective by
 * 100, so renaming that value or changing the unit has to be carried over there.
 */
export const CAROUSEL3D = settings({
  Scene: {
    direction: choice("Direction", { forward: "Forward", reverse: "Reverse" }, { is: "forward" }),
    count: slider("Count", { from: 3, to: 40, is: 8 }),
    planeSize: slider("Plane size", { from: 100, to: 1500, by: 5, is: 400, as: pixels }),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: pixels }),
    orbitRadius: slider("Orbit radius", { from: 100, to: 2000, by: 10, is: 600, as: pixels }),
    distance: slider("Distance", { from: 200, to: 5000, by: 10, is: 1200, as: pixels }),
    perspective: slider("Perspective", { from: 10, to: 300, by: 5, is: 100, as: percent }),
    rotationX: slider("Rotation X", { from: -90, to: 90, is: 0, as: degrees }),
    rotationY: slider("Rotation Y", { from: -180, to: 180, is: 0, as: degrees }),
    rotationZ: slider("Rotation Z", { from: -90, to: 90, is: 0, as: degrees }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    fade: withoutControl({ is: 0 }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 12, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 0.5, to: 60, by: 0.1, is: 12, as: seconds }),
    cycleDeg: slider("Cycle deg", { from: 30, to: 720, is: 360, as: degrees }),
    delay: slider("Delay", { from: 0, to: 5, by: 0.05, is: 0, as: seconds }),
  },
  Easing: {
    bezier: curve("Feel", EASE_LINEAR_SIXTHS),
  },
});

/**
 * Shared with arrange.ts, which calls it for every frame it arranges.
 */
export const readCarousel3d = (params: TemplateParams) => CAROUSEL3D.read(params);

const carousel3dLoopSeconds = (params: TemplateParams): number => turnLoopSeconds(readCarousel3d(params));

/**
 * The slugs run 01, 02, 04, 03, 05 on purpose of this list's own order, so they can't be replaced
 * by a plain count.
 */
export const carousel3d01: TemplateFamily = {
  id: "carousel3d01",
  label: "Carousel 3D",
  motion: "Cards that stand around a pole like the wings of a revolving door.",
  isSeamless: true,
  defaults: CAROUSEL3D.defaults,
  space: { hasMiddle: true },
  slugs: ["01", "02", "04", "03", "05"].map((number) => `carousel-3d-${number}`),
  loopSec: carousel3dLoopSeconds,
  followPictures: followInCircle,
  // contents.ts reads CAROUSEL3D while it is evaluated, so importing it statically from here would
  // make a circle that fails at start.
  load: async () => (await import("./contents")).contents,
};
