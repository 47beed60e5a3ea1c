/*
 * Declares the controls of a single turning book and registers it as a template family. readBook
 * is the one way from stored parameters to typed values: the loop length, the slot labels and the
 * book's view all use it. Presets and drawing code stay behind a dynamic import.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_LINEAR } from "../../draw/easing";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { choice, curve, settings, slider, withoutControl } from "../../registry/settings";
import { degrees, percent, pixels, seconds } from "../../registry/units";
import { turnLoopSeconds } from "../../scenes/cards/loops";

/**
 * The light controls step aside for a flat finish, because its material ignores light. Thickness
 * is a percentage of the book's height, so 20 on a plane size of 1300 makes 260.
 */
export const BOOK = settings({
  Scene: {
    direction: choice("Direction", { forward: "Forward", reverse: "Reverse" }, { is: "forward" }),
    spineWidth: choice("Spine width", { "from image": "From image", manual: "Manual" }, { is: "from image" }),
    thickness: slider("Thickness", { from: 2, to: 60, is: 20, as: percent, when: { spineWidth: "manual" } }),
    foredge: choice("Foredge", { lines: "Lines", image: "Image" }, { is: "lines" }),
    finish: choice("Finish", { flat: "Flat", matte: "Matte", glossy: "Glossy" }, { is: "matte" }),
    lightIntensity: slider("Light intensity", {
      from: 20,
      to: 200,
      by: 5,
      is: 100,
      as: percent,
      unless: { finish: "flat" },
    }),
    lightAngle: slider("Light angle", { from: 0, to: 360, is: 30, as: degrees, unless: { finish: "flat" } }),
    lightHeight: slider("Light height", {
      from: -20,
      to: 85,
      is: 40,
      as: degrees,
      unless: { finish: "flat" },
    }),
    planeSize: slider("Plane size", { from: 200, to: 2000, by: 10, is: 1300, as: pixels }),
    perspective: slider("Perspective", { from: 10, to: 300, by: 5, is: 100, as: percent }),
    distance: slider("Distance", { from: 500, to: 6000, by: 10, is: 2200, as: pixels }),
    rotationX: slider("Tilt X", { from: -90, to: 90, is: 0, as: degrees }),
    rotationY: slider("Tilt Y", { from: -180, to: 180, is: 0, as: degrees }),
    rotationZ: slider("Tilt Z", { from: -90, to: 90, is: 0, as: degrees }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 8, by: 0.25, is: 2 }),
    duration: slider("Duration", { from: 1, to: 30, by: 0.1, is: 6, as: seconds }),
    cycleDeg: slider("Cycle deg", { from: 30, to: 720, by: 5, is: 180, as: degrees }),
    delay: slider("Delay", { from: 0, to: 5, by: 0.05, is: 0, as: seconds }),
  },
  Easing: {
    bezier: curve("Feel", EASE_LINEAR),
  },
});

export const readBook = (params: TemplateParams) => BOOK.read(params);
/**
 * Derived from the settings, so a control added above reaches the view's types without a second
 * declaration.
 */
export type Book = ReturnType<typeof readBook>;

const bookLoopSeconds = (params: TemplateParams): number => turnLoopSeconds(readBook(params));

/**
 * The slice drops the first two of seven numbered slugs, which magazine01 lists as its own;
 * magazine-03 to magazine-07 remain, one for each preset.
 */
export const magazine03: TemplateFamily = {
  id: "magazine03",
  label: "Magazine 03",
  motion: "One book that turns, with pictures as its covers.",
  isSeamless: false,
  defaults: BOOK.defaults,
  space: { hasMiddle: true },
  slugs: numberedSlugs("magazine", 7).slice(2),
  loopSec: bookLoopSeconds,
  // The order has to match the slots the view reads: 0 front, 1 spine, 2 back, 3 fore-edge. The
  // last label appears only when the fore-edge shows a picture.
  slotLabels: (params) => [
    ...["Front", "Spine", "Back"],
    ...(readBook(params).foredge === "image" ? ["Fore-edge"] : []),
  ],
  // This import has to stay dynamic. The presets use magazine03 and BOOK as soon as their module
  // runs, and a static import would close a circle in which these are not yet defined.
  load: async () => (await import("./contents")).contents,
};
