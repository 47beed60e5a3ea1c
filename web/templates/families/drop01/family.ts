/*
 * Declares the settings of the falling and drifting cards and the entry under which they are
 * registered as a template family. Whatever needs their values here goes through readDrop, so the
 * loop's length and the empty first picture follow from the same reading of the parameters. The
 * drawing itself is imported only when the entry is asked to load.
 */
import type { TemplateParams } from "@document/world/templates";
import { EASE_IN_OUT_STRONG } from "../../draw/easing";
import { numberedSlugs, presetName, type TemplateFamily } from "../../registry/family";
import { cardShadow, choice, settings, slider, withoutControl } from "../../registry/settings";
import { degrees, pixels, seconds, shareInPercent, wholePercent } from "../../registry/units";

/**
 * The conditions on mode match the simulation: drift pays no heed to stagger or hold, and pileUp
 * none to direction or force. In space a bounce below 0.5 acts as 0.5, and a friction above 0.1 as
 * 0.1.
 */
export const GRAVITY = settings({
  Scene: {
    count: slider("Count", { from: 2, to: 40, is: 12 }),
    cardSize: slider("Card size", { from: 40, to: 1200, by: 5, is: 300, as: pixels }),
    sizeVariance: slider("Size variance", { from: 0, to: 1, by: 0.01, missing: 0, as: shareInPercent }),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: pixels }),
    shadow: cardShadow(wholePercent),
    bezier: withoutControl({ is: EASE_IN_OUT_STRONG }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Physics: {
    mode: choice("Mode", { pile: "Pile", space: "Space" }, { missing: "pile" }),
    gravity: slider("Gravity", { from: 0, to: 4, by: 0.1, is: 1 }),
    gravityDir: slider("Direction", { from: 0, to: 360, missing: 90, as: degrees, when: { mode: "space" } }),
    force: slider("Force", {
      from: 0,
      to: 1,
      by: 0.01,
      missing: 0.3,
      as: shareInPercent,
      when: { mode: "space" },
    }),
    bounce: slider("Bounce", { from: 0, to: 0.9, by: 0.05, is: 0.2 }),
    friction: slider("Friction", { from: 0, to: 1, by: 0.05, is: 0.4 }),
    spin: slider("Spin", { from: 0, to: 0.12, by: 0.01, is: 0.03 }),
    tilt: slider("Tilt", { from: 0, to: 60, is: 18, as: degrees }),
  },
  Time: {
    duration: slider("Duration", { from: 2, to: 30, by: 0.1, is: 7, as: seconds }),
    stagger: slider("Stagger", {
      from: 0,
      to: 1,
      by: 0.01,
      is: 0.18,
      as: seconds,
      unless: { mode: "space" },
    }),
    hold: slider("Hold", { from: 0, to: 4, by: 0.1, is: 0.6, as: seconds, unless: { mode: "space" } }),
    seed: slider("Seed", { from: 1, to: 999, is: 1 }),
  },
});

export const readDrop = (params: TemplateParams) => {
  const read = GRAVITY.read(params);
  // A loop never gets shorter than 0.1 seconds: a duration of 0 gives 0.1, one of 7 stays 7. The
  // duration as read is still handed on beside it.
  return { ...read, seconds: Math.max(0.1, read.duration) };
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
  defaults: GRAVITY.defaults,
  slugs: numberedSlugs("gravity", 5),
  nameOf: (slug) => NAMES[slug] ?? presetName("Gravity", slug),
  loopSec: gravityLoopSeconds,
  // A pile starts with its cards wholly above the upper edge, whereas in space they are placed
  // within the frame before the first step.
  beginsEmpty: (params) => readDrop(params).mode !== "space",
  load: async () => (await import("./contents")).contents,
};
