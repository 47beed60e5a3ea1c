/*
 * Defines the Globe family: its controls, the rules that make stored values usable and the length
 * of its loop. Params pass through `readGlobe`, which adds derived counts to what `GLOBE.read`
 * yields. Both the loop length and `arrangeGlobe` start from that result, so their timing agrees.
 * A stepped globe divides its duration among the moves and adds a rest to each, while a continuous
 * one leaves its loop to `turnLoopSeconds`.
 */
import type { TemplateParams } from "@document/world/templates";
import { clampRound } from "@ground/basics";
import { EASE_LINEAR } from "../../draw/easing";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { choice, curve, OFF_ON, ON_OFF, settings, slider, withoutControl } from "../../registry/settings";
import { degrees, percent, pixels, seconds } from "../../registry/units";
import { cardCount, turnLoopSeconds } from "../../scenes/cards/loops";

/**
 * Some controls depend on others: `cycleDeg` goes with continuous motion, `stops` with stepped
 * motion, and `backface` matters only while cards don't face the camera. `minScale` and `maxScale`
 * apply to the farthest and the nearest point of the sphere, with a blend between.
 */
export const GLOBE = settings({
  Scene: {
    direction: choice("Direction", { forward: "Forward", reverse: "Reverse" }, { is: "forward" }),
    axis: choice("Axis", { y: "Y", x: "X", z: "Z" }, { is: "y" }),
    motion: choice(
      "Motion",
      { continuous: "Continuous", stepped: "Stepped" },
      { is: "continuous", display: "segmented" },
    ),
    cycleDeg: slider("Cycle deg", { from: 30, to: 720, is: 360, as: degrees, unless: { motion: "stepped" } }),
    stops: slider("Stops", { from: 2, to: 30, is: 8, when: { motion: "stepped" } }),
    autoFaceCamera: choice("Face camera", ON_OFF, { is: "on" }),
    backface: choice(
      "Backface",
      { show: "Show", hide: "Hide" },
      { is: "show", when: { autoFaceCamera: "off" } },
    ),
    flipImage: choice("Flip image", OFF_ON, { is: "off" }),
    solo: choice("Solo", OFF_ON, { is: "off" }),
    count: slider("Count", { from: 4, to: 60, is: 40 }),
    radius: slider("Radius", { from: 50, to: 3000, by: 5, is: 355, as: pixels }),
    minScale: slider("Min scale", { from: 0.01, to: 100, by: 0.01, is: 10, as: percent }),
    maxScale: slider("Max scale", { from: 0.01, to: 200, by: 0.01, is: 20, as: percent }),
    distance: slider("Distance", { from: 0, to: 10000, by: 50, is: 1000, as: pixels }),
    perspective: slider("Perspective", { from: 10, to: 300, by: 5, is: 100, as: percent }),
    fade: slider("Fade", { from: 0, to: 100, is: 0, as: percent }),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: pixels }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    rotationX: slider("Rotation X", { from: -90, to: 90, is: 0, as: degrees }),
    rotationY: slider("Rotation Y", { from: -180, to: 180, is: 0, as: degrees }),
    rotationZ: slider("Rotation Z", { from: -90, to: 90, is: 0, as: degrees }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 12, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 0.5, to: 60, by: 0.1, is: 7, as: seconds }),
    delay: slider("Delay", { from: 0, to: 5, by: 0.05, is: 0, as: seconds }),
  },
  Easing: {
    bezier: curve("Feel", EASE_LINEAR),
  },
});

/** Where the number of stops is missing, it stops at each card. */
const globeStopCount = (stops: unknown, count: number) =>
  typeof stops === "number" && Number.isFinite(stops) ? clampRound(stops, 1, count) : count;

export function readGlobe(params: TemplateParams) {
  const read = GLOBE.read(params);
  const count = cardCount(read.count);
  // Takes the raw param, not `read.stops`, so that a missing or non-numeric value can be told from
  // a set one: 40 cards without stops give 40 stops.
  const stops = globeStopCount(params.stops, count);
  const isStepped = read.motion === "stepped";
  // At least one step, because `spinToStops` divides by it: 0.25 cycles of 1 stop would round to
  // 0.
  const steps = Math.max(1, Math.round(read.cycles * stops));
  return { ...read, count, stops, steps, isStepped };
}

function globeLoopSeconds(params: TemplateParams): number {
  const globe = readGlobe(params);
  if (!globe.isStepped) return turnLoopSeconds(globe);
  // All moves share the duration, while each step adds its own rest: 7 seconds, 8 steps and a
  // delay of 1 make 15. The lower bounds must match those in `spinToStops`, or the loop would end
  // in the middle of a step.
  return Math.max(0.5, globe.duration) + Math.max(0, globe.delay) * globe.steps;
}

export const globe01: TemplateFamily = {
  id: "globe01",
  label: "Globe",
  motion: "Cards all over a globe that turns, or brings one after the other to the front.",
  isSeamless: true,
  defaults: GLOBE.defaults,
  space: { hasMiddle: true },
  slugs: numberedSlugs("globe", 16),
  loopSec: globeLoopSeconds,
  // Imported on demand, so that the family can be listed without loading its presets.
  load: async () => (await import("./contents")).contents,
};
