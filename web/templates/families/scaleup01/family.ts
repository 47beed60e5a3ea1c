/*
 * Declares the settings of the scale family and turns stored ones into numbers that can be counted
 * and divided with. SCALEUP describes the controls and their standards, and readScaleup reads
 * through it and bounds the result. Loop length and drawing both start from that bounded reading,
 * so they agree on when a card begins. The drawing code is imported only when load is called.
 */
import type { TemplateParams } from "@document/world/templates";
import { easeThrough } from "../../draw/easing";
import { cyclesOf } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  cardRatio,
  cardShadow,
  choice,
  curve,
  settings,
  slider,
  toggle,
  withoutControl,
} from "../../registry/settings";
import { degrees, percent, pixels, seconds } from "../../registry/units";
import { followInCircle } from "../../slots/places";

export const SCALEUP = settings({
  Scene: {
    scaleStyle: choice("Scale style", { bloom: "Zoom in", recede: "Zoom out" }, { is: "bloom" }),
    growFrom: choice(
      "Grow from",
      {
        center: "Center",
        top: "Top",
        bottom: "Bottom",
        left: "Left",
        right: "Right",
        alternate: "Alternate",
        cycle: "Cycle",
      },
      { is: "center", display: "select" },
    ),
    imageFit: choice("Crop", { fit: "Fit", fill: "Fill" }, { is: "fit" }),
    ...cardRatio(),
    count: slider("Count", { from: 2, to: 20, is: 10 }),
    planeSize: slider("Plane size", { from: 5, to: 400, is: 100, as: percent }),
    sizeStep: slider("Size step", { from: -30, to: 30, missing: 0, as: percent }),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: pixels }),
    shadow: cardShadow(percent),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    cycles: withoutControl({ is: 1 }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    duration: slider("Duration", { from: 0.3, to: 6, by: 0.1, is: 2, as: seconds }),
    stagger: slider("Stagger", { from: 0.05, to: 3, by: 0.05, is: 0.4, as: seconds }),
    videoLoop: toggle("Loop videos"),
  },
  Style: {
    spin: slider("Spin", { from: -180, to: 180, by: 5, is: 0, as: degrees }),
  },
  Easing: {
    bezier: curve("Feel", easeThrough(0, 0, 0, 0.99)),
  },
});

/** Far above what the control offers: a stored number must not be able to stop the page. */
const MAX_COUNT = 1000;

export const readScaleup = (params: TemplateParams) => {
  const read = SCALEUP.read(params);
  // Truncating first sends NaN and anything between -1 and 1 to the standard count, while lower
  // numbers become 1: 0.7 gives 10, -3 gives 1.
  const count = Math.min(MAX_COUNT, Math.max(1, Math.trunc(read.count) || SCALEUP.standard.count));
  // This floor and the one on duration keep growth / stagger finite and above zero.
  const stagger = Math.max(0.02, read.stagger);
  // A card must be fully grown before its own turn comes round again. With 4 cards 1 second apart,
  // a duration of 9 becomes 3.
  const growth = Math.min(Math.max(0.05, read.duration), Math.max(1, count - 1) * stagger);
  // The bounded values come after the spread, or the raw ones would win. By the standards growth
  // is 2 and stagger 0.4, so shown is min(10, 5 + 2) = 7.
  return {
    ...read,
    count,
    /** Seconds from one card to the next. */
    stagger,
    /** Seconds that a card grows. */
    growth,
    /** Of them as many are seen at once. */
    shown: Math.min(count, Math.ceil(growth / stagger) + 2),
    isReceding: read.scaleStyle === "recede",
  };
};

function scaleupLoopSeconds(params: TemplateParams): number {
  const read = readScaleup(params);
  return read.count * read.stagger * cyclesOf(read);
}

export const scaleup01: TemplateFamily = {
  id: "scaleup01",
  label: "Scale",
  motion: "Cards that grow over each other one after another, or shrink away.",
  isSeamless: false,
  defaults: SCALEUP.defaults,
  slugs: numberedSlugs("scale", 4),
  loopSec: scaleupLoopSeconds,
  followPictures: followInCircle,
  load: async () => (await import("./contents")).contents,
};
