import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { readParams } from "../../draw/params";
import { numberedSlugs, presetName, type TemplateFamily } from "../../registry/family";

export const GRAVITY_DEFAULTS = {
  count: 12,
  cardSize: 300,
  cornerRadius: 0,
  gravity: 1,
  bounce: 0.2,
  friction: 0.4,
  spin: 0.03,
  tilt: 18,
  duration: 7,
  stagger: 0.18,
  hold: 0.6,
  seed: 1,
  bezier: EASE_IN_OUT_STRONG,
  fadeBg: "#000000",
};
const GRAVITY_DEFAULT_FORCE = 0.3;
/** What counts while a parameter is missing that has no default. */
const STANDARDS = {
  ...GRAVITY_DEFAULTS,
  mode: "pile",
  gravityDir: 90,
  force: GRAVITY_DEFAULT_FORCE,
  sizeVariance: 0,
};

export const readDrop = (params: TemplateParams) => {
  const read = readParams(params, STANDARDS, { shadow: 0 });
  return { ...read, seconds: Math.max(0.1, read.number("duration")) };
};

const gravityLoopSeconds = (params: TemplateParams): number => readDrop(params).seconds;

/** Those whose name says what they do. */
const NAMES: Readonly<Record<string, string>> = {
  "gravity-04": "Gravity 04 — Space",
  "gravity-05": "Gravity 05 — Bounce",
};

export const drop01: TemplateFamily = {
  id: "drop01",
  label: "Gravity",
  motion: "Cards that fall and pile up, or drift through space.",
  isSeamless: false,
  defaults: GRAVITY_DEFAULTS,
  slugs: numberedSlugs("gravity", 5),
  nameOf: (slug) => NAMES[slug] ?? presetName("Gravity", slug),
  loopSec: gravityLoopSeconds,
  beginsEmpty: (params) => readDrop(params).text("mode") !== "space",
  load: async () => (await import("./contents")).contents,
};
