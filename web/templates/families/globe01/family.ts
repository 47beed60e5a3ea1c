import { clampRound } from "@engine/basics";
import type { TemplateParams } from "@engine/world/templates";
import { EASE_LINEAR } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { cardCount, turnLoopSeconds } from "../../scenes/cards/loops";

export const GLOBE_DEFAULTS = {
  count: 40,
  direction: "forward",
  radius: 355,
  axis: "y",
  minScale: 10,
  motion: "continuous",
  maxScale: 20,
  autoFaceCamera: "on",
  distance: 1000,
  backface: "show",
  perspective: 100,
  flipImage: "off",
  fade: 0,
  solo: "off",
  cornerRadius: 0,
  cycles: 1,
  offsetX: 0,
  duration: 7,
  offsetY: 0,
  delay: 0,
  rotationX: 0,
  cycleDeg: 360,
  rotationY: 0,
  stops: 8,
  rotationZ: 0,
  bezier: EASE_LINEAR,
  fadeBg: "#000000",
};

/** Where the number of stops is missing, it stops at each card. */
const globeStopCount = (stops: unknown, count: number) =>
  typeof stops === "number" && Number.isFinite(stops) ? clampRound(stops, 1, count) : count;

export function readGlobe(params: TemplateParams) {
  const read = readParams(params, GLOBE_DEFAULTS);
  const count = cardCount(read.number("count"));
  const stops = globeStopCount(params.stops, count);
  const isStepped = read.text("motion") === "stepped";
  const steps = Math.max(1, Math.round(read.number("cycles") * stops));
  return { ...read, count, stops, steps, isStepped };
}

function globeLoopSeconds(params: TemplateParams): number {
  const globe = readGlobe(params);
  if (!globe.isStepped) return turnLoopSeconds(globe);
  return Math.max(0.5, globe.number("duration")) + Math.max(0, globe.number("delay")) * globe.steps;
}

export const globe01: TemplateFamily = {
  id: "globe01",
  label: "Globe",
  motion: "Cards all over a globe that turns, or brings one after the other to the front.",
  isSeamless: true,
  defaults: GLOBE_DEFAULTS,
  space: { hasMiddle: true },
  slugs: numberedSlugs("globe", 16),
  loopSec: globeLoopSeconds,
  load: async () => (await import("./contents")).contents,
};
