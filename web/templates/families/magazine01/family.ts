import type { TemplateParams } from "@document/world/templates";
import { clampRound } from "@ground/basics";
import { easeThrough } from "../../draw/easing";
import { cyclesOf, readParams } from "../../draw/params";
import type { TemplateFamily } from "../../registry/family";

export const MAGAZINE01_DEFAULTS = {
  count: 5,
  pageSize: 55,
  curveAmount: 15,
  restCurve: 6,
  segments: 20,
  lightIntensity: 100,
  lightAmbient: 60,
  perspective: 100,
  distance: 0,
  cornerRadius: 0,
  offsetX: 0,
  offsetY: 0,
  cycles: 1,
  duration: 10,
  coverPause: 3,
  flipDuration: 2,
  stagger: 0.72,
  coverStart: false,
  fullFlip: false,
  bezier: easeThrough(0.333, 0, 0.571, 1),
  fadeBg: "#000000",
};

/** How a magazine begins: open, closed, or closed and turned over to its back. */
export type Opening = "spread" | "cover" | "through";

export const readMagazine = (params: TemplateParams) => {
  const read = readParams(params, MAGAZINE01_DEFAULTS);
  const opening: Opening =
    params.fullFlip === true ? "through" : params.coverStart === true ? "cover" : "spread";
  return {
    ...read,
    opening,
    leaves: clampRound(read.number("count"), 2, 20),
    /** Seconds until it looks as it did at first. */
    duration: Math.max(0.5, read.number("duration")),
  };
};

function magazine01LoopSeconds(params: TemplateParams): number {
  const read = readMagazine(params);
  return read.duration * cyclesOf(read);
}

export const magazine01: TemplateFamily = {
  id: "magazine01",
  label: "Magazine",
  motion: "Pages that turn one after another, and back again.",
  isSeamless: false,
  defaults: MAGAZINE01_DEFAULTS,
  slugs: ["magazine-01", "magazine-02", "magazine-08", "magazine-09"],
  loopSec: magazine01LoopSeconds,
  load: async () => (await import("./contents")).contents,
};
