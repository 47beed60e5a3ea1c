/*
 * Declares the controls of a marquee, cards running in one or more lanes, and registers it as a
 * family. Small predicates on the stored lane count decide which controls are offered, while
 * readMarquee gives the corrected values used for timing and for following pictures. The
 * predicates work on stored values, before readMarquee has filled in or limited anything.
 */
import type { TemplateParams } from "@document/world/templates";
import { clampRound } from "@ground/basics";
import { EASE_LINEAR_SIXTHS } from "../../draw/easing";
import { cyclesOf } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  cardRatio,
  cardShadow,
  choice,
  curve,
  either,
  OFF_ON,
  type Stored,
  settings,
  slider,
  withoutControl,
} from "../../registry/settings";
import { degrees, percent, pixels, seconds } from "../../registry/units";
import { followInLanes } from "../../slots/places";

/**
 * Stored parameters may lack the lane count, so this repeats the slider's default of 3; the two
 * have to change together.
 */
const lanesOf = ({ lanes }: Stored<"lanes">) => Number(lanes ?? 3);
const hasSeveral = (params: Stored<"lanes">) => lanesOf(params) > 1;
/**
 * With 4 lanes the offsets of columns 1 to 4 are offered and 5 and 6 are not. A single lane gets
 * none of them, not even the first, since offset1 then goes by the plain name "Offset".
 */
const hasLane = (lane: number) => (params: Stored<"lanes">) => hasSeveral(params) && lanesOf(params) >= lane;
/**
 * Shared by all column offsets; each adds its own condition when it is spread.
 */
const shift = { from: -100, to: 100, is: 0, as: percent };

export const MARQUEE = settings({
  Scene: {
    motion: choice(
      "Motion",
      { continuous: "Continuous", stepped: "Stepped" },
      { is: "continuous", when: hasSeveral },
    ),
    axis: choice("Axis", { vertical: "Vertical", horizontal: "Horizontal" }, { is: "vertical" }),
    direction: choice("Direction", { forward: "Forward", reverse: "Reverse" }, { is: "forward" }),
    alternate: choice("Alternate", OFF_ON, { is: "on", when: hasSeveral }),
    lanes: slider("Columns", { from: 1, to: 6, is: 3 }),
    count: slider("Count", { from: 0, to: 40, is: 0 }),
    planeSize: slider("Plane size", { from: 10, to: 500, is: 100, as: percent }),
    ...cardRatio(),
    cornerRadius: slider("Corners", { from: 0, to: 200, is: 0, as: pixels }),
    shadow: cardShadow(percent),
    gap: slider("Gap", { from: 0, to: 100, is: 15, as: percent }),
    angle: slider("Angle", { from: -45, to: 45, is: 0, as: degrees }),
    offset1: either(
      slider("Offset", { ...shift, unless: hasSeveral }),
      slider("Column 1 offset", { ...shift, when: hasLane(1) }),
    ),
    offset2: slider("Column 2 offset", { ...shift, when: hasLane(2) }),
    offset3: slider("Column 3 offset", { ...shift, when: hasLane(3) }),
    offset4: slider("Column 4 offset", { ...shift, when: hasLane(4) }),
    offset5: slider("Column 5 offset", { ...shift, when: hasLane(5) }),
    offset6: slider("Column 6 offset", { ...shift, when: hasLane(6) }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 8, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 5, to: 60, by: 0.1, is: 14.03, as: seconds }),
    hold: slider("Hold", {
      from: 0,
      to: 90,
      by: 5,
      is: 35,
      as: percent,
      // Holding needs steps to rest between, and stepped motion is itself offered only with
      // several lanes. Both are checked, because "stepped" can stay stored after the lanes go down
      // to one.
      when: (params: Stored<"lanes" | "motion">) => hasSeveral(params) && params.motion === "stepped",
    }),
    stagger: slider("Stagger", { from: 0, to: 100, is: 0, as: percent, when: hasSeveral }),
  },
  Easing: {
    bezier: curve("Feel", EASE_LINEAR_SIXTHS),
  },
});

/**
 * Limits what was read: lanes become a whole number from 1 to 6, and the duration is at least half
 * a second, so the loop cannot shrink to nothing. The corrected values come after the spread to
 * replace the raw ones.
 */
export const readMarquee = (params: TemplateParams) => {
  const read = MARQUEE.read(params);
  return {
    ...read,
    /** Seconds of one cycle. */
    duration: Math.max(0.5, read.duration),
    lanes: clampRound(read.lanes, 1, 6),
  };
};

function marqueeLoopSeconds(params: TemplateParams): number {
  const read = readMarquee(params);
  // With the defaults this is one cycle of 14.03 seconds.
  return read.duration * cyclesOf(read);
}

export const marquee01: TemplateFamily = {
  id: "marquee01",
  label: "Marquee",
  motion: "Lanes of cards that run through the frame without end.",
  isSeamless: true,
  defaults: MARQUEE.defaults,
  slugs: numberedSlugs("marquee", 22),
  loopSec: marqueeLoopSeconds,
  // Only several lanes need their parameters adjusted when the pictures change; a single lane gets
  // back the very object it passed in.
  followPictures: (params, pictures, before) =>
    readMarquee(params).lanes > 1 ? followInLanes(params, pictures, before) : params,
  // Loaded on demand; contents imports MARQUEE from here, so a static import would run in a
  // circle.
  load: async () => (await import("./contents")).contents,
};
