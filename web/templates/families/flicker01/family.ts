/*
 * Declares the settings of the Flicker family and its registry entry. A cycle shows `count` steps
 * within `duration` seconds, and the loop lasts as many cycles as set. The registry asks for the
 * loop length without needing the placing code, which is imported when load is called.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT } from "../../draw/easing";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  cardShadow,
  choice,
  curve,
  directions,
  settings,
  slider,
  withoutControl,
} from "../../registry/settings";
import { percent, pixels, seconds } from "../../registry/units";
import { followInTurn } from "../../slots/places";

/**
 * The scale and drift settings are tied to their effect by `when`, and the placing code reads them
 * under that effect alone. With the defaults, six steps share six seconds, one second each. Delay
 * is time taken out of a step for resting, so it doesn't lengthen the cycle.
 */
export const FLICKER = settings({
  Scene: {
    pacing: choice("Pacing", { equal: "Equal", eased: "Eased" }, { is: "equal" }),
    effect: choice("Effect", { off: "Off", scale: "Scale", drift: "Drift" }, { is: "off" }),
    scaleDir: choice(
      "Scale direction",
      { forward: "Forward", reverse: "Reverse" },
      { is: "forward", when: { effect: "scale" } },
    ),
    driftDir: directions(
      "Drift direction",
      { up: "Up", down: "Down", left: "Left", right: "Right" },
      { is: "up", when: { effect: "drift" } },
    ),
    scaleAmount: slider("Scale amount", { from: 0, to: 100, is: 30, as: percent, when: { effect: "scale" } }),
    driftAmount: slider("Drift amount", { from: 0, to: 200, is: 30, as: percent, when: { effect: "drift" } }),
    count: slider("Count", { from: 2, to: 30, is: 6 }),
    imageFit: choice("Crop", { fit: "Fit", fill: "Fill" }, { is: "fill" }),
    planeSize: slider("Plane size", { from: 1, to: 200, is: 100, as: percent }),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: pixels }),
    shadow: cardShadow(percent),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 8, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 1, to: 60, by: 0.1, is: 6, as: seconds }),
    delay: slider("Delay", { from: 0, to: 5, by: 0.05, is: 0, as: seconds }),
  },
  Easing: {
    bezier: curve("Feel", EASE_IN_OUT),
  },
});

function flickerLoopSeconds(params: TemplateParams): number {
  const flicker = FLICKER.read(params);
  // Four seconds and two cycles make a loop of 8. A cycle count of 0 or less counts as 1, and the
  // duration is floored at 0.1 as in the placing code, so the loop never has zero length.
  return Math.max(0.1, flicker.duration) * (flicker.cycles > 0 ? flicker.cycles : 1);
}

export const flicker01: TemplateFamily = {
  id: "flicker01",
  label: "Flicker",
  motion: "Pictures that follow each other in quick cuts.",
  isSeamless: false,
  defaults: FLICKER.defaults,
  slugs: numberedSlugs("flicker", 10),
  loopSec: flickerLoopSeconds,
  followPictures: followInTurn,
  // Deferred because the contents and their presets import this module and need flicker01 to be
  // defined first.
  load: async () => (await import("./contents")).contents,
};
