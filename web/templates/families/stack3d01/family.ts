/*
 * Declares the settings of the 3D stack and registers it as a family. Everything that needs values
 * goes through readStack3d: the loop length here, the positions in contents.ts and the posing in
 * arrange.ts. It bounds count and visible together, so the posing can rely on their relation.
 * Controls, presets and the scene are fetched later through load.
 */
import type { TemplateParams } from "@document/world/templates";
import { clampRound } from "@ground/basics";
import { easeThrough } from "../../draw/easing";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  cardRatio,
  choice,
  curve,
  type Stored,
  settings,
  slider,
  withoutControl,
} from "../../registry/settings";
import { exactDegrees, percent, seconds } from "../../registry/units";
import { followInCircle } from "../../slots/places";

/**
 * `when` and `unless` tie a control to another setting, as with the spread controls at a spread of
 * 0. The posing code does not rely on that and checks style and entry itself. The keys are also
 * the names of stored values, so a renamed key no longer finds them.
 */
export const STACK3D = settings({
  Scene: {
    style: choice("Style", { front: "Front", fall: "Fall", cut: "Cut", fade: "Fade" }, { is: "front" }),
    direction: choice("Direction", { forward: "Out", reverse: "In" }, { is: "forward" }),
    // Cards that are cut off or fade away travel nowhere.
    exitSide: choice(
      "Side",
      { down: "Down", up: "Up" },
      { is: "down", when: ({ style }: Stored<"style">) => style === "front" || style === "fall" },
    ),
    count: slider("Count", { from: 2, to: 24, is: 9 }),
    visible: slider("Visible", { from: 1, to: 24, is: 3 }),
    planeSize: slider("Plane size", { from: 20, to: 500, is: 20, as: percent }),
    ...cardRatio(),
    cornerRadius: slider("Corners", { from: 0, to: 100, is: 20, as: percent }),
    contrast: slider("Contrast", { from: 0, to: 100, is: 49, as: percent }),
    roll: slider("Roll", { from: 0, to: 20, by: 0.5, is: 0, as: exactDegrees }),
    fade: slider("Fade", { from: 0, to: 100, is: 0, as: percent }),
    fadeBg: withoutControl({ is: "#000000" }),
    sizeBy: withoutControl({ missing: "" }),
  },
  Distribution: {
    anchor: choice("Anchor", { front: "Front", free: "Center" }, { is: "front" }),
    gap: slider("Gap", { from: 10, to: 200, is: 100, as: percent }),
    stepX: slider("Step X", { from: -60, to: 60, is: 0, as: percent }),
    stepY: slider("Step Y", { from: -60, to: 60, is: 15, as: percent }),
    spread: slider("Spread", { from: -180, to: 180, is: 0, as: exactDegrees }),
    spreadMode: choice(
      "Spread mode",
      { flat: "Flat", radial: "Radial" },
      { is: "flat", unless: { spread: 0 } },
    ),
    spreadDir: slider("Spread direction", {
      from: -180,
      to: 180,
      is: 40,
      as: exactDegrees,
      unless: { spread: 0 },
    }),
    spreadAmp: slider("Spread amplitude", { from: 0, to: 300, is: 95, as: percent, unless: { spread: 0 } }),
  },
  Camera: {
    rotationX: slider("Tilt X", { from: -180, to: 180, is: 0, as: exactDegrees }),
    rotationY: slider("Tilt Y", { from: -180, to: 180, is: 0, as: exactDegrees }),
    rotationZ: slider("Tilt Z", { from: -180, to: 180, is: 0, as: exactDegrees }),
    distance: slider("Distance", { from: 10, to: 1000, is: 130 }),
    perspective: slider("Perspective", { from: 0, to: 2000, is: 100 }),
    offsetX: slider("Offset X", { from: -100, to: 100, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, is: 0, as: percent }),
  },
  Motion: {
    cutAt: slider("Cut at", { from: 5, to: 95, missing: 72, as: percent, when: { style: "cut" } }),
    frontTilt: slider("Front angle", {
      from: -360,
      to: 360,
      is: 90,
      as: exactDegrees,
      when: { style: "front" },
    }),
    entry: choice("Entry", { movefade: "Fade", move: "Move", pop: "Pop" }, { is: "movefade" }),
    entryOffset: slider("Travel", { from: -100, to: 100, is: -35, as: percent }),
  },
  Time: {
    duration: slider("Duration", { from: 0.5, to: 45, by: 0.5, is: 13.5, as: seconds }),
    pause: slider("Pause", { from: 0, to: 3, by: 0.01, is: 0, as: seconds }),
    stagger: slider("Stagger", { from: 0, to: 0.5, by: 0.01, missing: 0, as: seconds }),
  },
  Easing: {
    bezier: curve("Feel", easeThrough(0.8, 0, 0.2, 1)),
  },
});

/** Far above what the controls offer: a stored number must not be able to stop the page. */
const MAX_COUNT = 200;

/**
 * Reads the settings and brings the two counts into a range the posing can work with, at least two
 * cards and at least one visible.
 */
export function readStack3d(params: TemplateParams) {
  const read = STACK3D.read(params);
  // Bounded before visible, because the upper limit of visible is taken from it.
  const count = clampRound(read.count, 2, MAX_COUNT);
  // One card stays out of sight so that it can enter while the front one leaves. The visible + 1
  // cards drawn then take different positions: a count of 4 with 9 visible stored gives 3 visible
  // and 4 drawn.
  return { ...read, count, visible: clampRound(read.visible, 1, count - 1) };
}

/**
 * The duration covers a whole round of all cards, so count changes the pace and not the length:
 * 13.5 seconds give 1.5 a card for 9 cards and 0.75 for 18. It is at least half a second.
 */
const stack3dLoopSeconds = (params: TemplateParams): number => Math.max(0.5, readStack3d(params).duration);

/**
 * The defaults come straight from STACK3D, so a changed `is` value there also reaches the family.
 */
export const stack3d01: TemplateFamily = {
  id: "stack3d01",
  label: "Stack",
  motion: "Cards that stand one behind the other. The foremost leaves, the others come forward.",
  isSeamless: true,
  defaults: STACK3D.defaults,
  space: { hasMiddle: false },
  slugs: numberedSlugs("stack", 12),
  loopSec: stack3dLoopSeconds,
  followPictures: followInCircle,
  // Loaded on call, since contents.ts imports readStack3d and STACK3D from this module.
  load: async () => (await import("./contents")).contents,
};
