/*
 * Builds the marquee's ready-made settings, written out in full or derived from a preset that
 * already exists. The derived ones copy the settings of their source and replace its axis and
 * direction, or its angle, so a change to a source changes them too. The sources are constants
 * because the list both shows them and derives from them, and they have to be declared before it.
 */
import { EASE_IN_OUT, EASE_IN_OUT_STEEP, EASE_IN_OUT_STRONG, EASE_LINEAR } from "../../draw/easing";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { MARQUEE, marquee01 } from "./family";

const marqueePreset = presetsOf(marquee01, MARQUEE);

/** The same lanes lying down, running the other way. */
const lying = (slug: string, { thumbDur, params }: TemplatePreset, changes = {}) =>
  marqueePreset(slug, thumbDur, {
    ...params,
    axis: "horizontal",
    direction: params.direction === "reverse" ? "forward" : "reverse",
    ...changes,
  });
/**
 * Only the angle is replaced: axis and direction stay those of the source, so a lying wall can be
 * tilted too.
 */
const tilted = (slug: string, { thumbDur, params }: TemplatePreset, angle: number) =>
  marqueePreset(slug, thumbDur, { ...params, angle });

/**
 * A negative offset pushes a lane forward: -30 moves the first lane by 0.3 of a card's pitch.
 */
const gliding = marqueePreset("marquee-01", 20 / 11, {
  count: 5,
  gap: 25,
  planeSize: 160,
  duration: 9.1,
  offset1: -30,
  offset3: -15,
  bezier: EASE_LINEAR,
});
const rushing = marqueePreset("marquee-03", 5, {
  count: 10,
  gap: 30,
  planeSize: 115,
  duration: 5,
  cycles: 2,
  stagger: 8,
  bezier: EASE_IN_OUT_STEEP,
});
/**
 * Five steps in 9.1 seconds are 1.82 seconds each. Without a hold, a step moves for all of that
 * time.
 */
const stepping = marqueePreset("marquee-05", 20 / 11, {
  motion: "stepped",
  count: 5,
  gap: 40,
  planeSize: 160,
  hold: 0,
  duration: 9.1,
  bezier: EASE_IN_OUT_STRONG,
});
const waving = marqueePreset("marquee-07", 6, {
  count: 10,
  direction: "reverse",
  alternate: "off",
  gap: 42,
  planeSize: 115,
  hold: 0,
  stagger: 5,
  cycles: 2,
  duration: 5.5,
  bezier: EASE_IN_OUT,
});
/**
 * Every second lane is shifted by half a pitch, like bricks. The pattern lasts because all lanes
 * run the same way at one speed.
 */
const flowing = marqueePreset("marquee-16", 20 / 11, {
  lanes: 4,
  count: 6,
  alternate: "off",
  gap: 20,
  planeSize: 110,
  duration: 10.9,
  offset2: 50,
  offset4: 50,
  bezier: EASE_LINEAR,
});
/**
 * Each of the five steps takes 1.36 seconds. A hold of 40 leaves 60% of that for moving, about
 * 0.82 seconds, and the cards rest for the remainder.
 */
const resting = marqueePreset("marquee-18", 15 / 11, {
  motion: "stepped",
  lanes: 2,
  count: 5,
  gap: 25,
  planeSize: 155,
  hold: 40,
  duration: 6.8,
  bezier: EASE_IN_OUT,
});
/**
 * A gap of 0 is drawn as a small overlap, so the pictures form closed bands.
 */
const passing = marqueePreset("marquee-20", 30 / 11, {
  lanes: 2,
  count: 5,
  gap: 0,
  planeSize: 170,
  duration: 13.6,
  offset2: 50,
  bezier: EASE_LINEAR,
});

export const MARQUEE_PRESETS: readonly TemplatePreset[] = [
  gliding,
  lying("marquee-02", gliding, { hold: 0 }),
  rushing,
  lying("marquee-04", rushing),
  stepping,
  lying("marquee-06", stepping),
  waving,
  lying("marquee-08", waving),
  tilted("marquee-09", gliding, 20),
  tilted("marquee-10", gliding, -20),
  tilted("marquee-11", stepping, 20),
  tilted("marquee-12", stepping, -20),
  marqueePreset("marquee-13", 5, {
    lanes: 6,
    count: 11,
    direction: "reverse",
    alternate: "off",
    gap: 20,
    planeSize: 55,
    stagger: 2,
    cycles: 2,
    duration: 5,
    bezier: EASE_IN_OUT,
  }),
  tilted("marquee-14", lying("", gliding), 12),
  marqueePreset("marquee-15", 7, {
    axis: "horizontal",
    lanes: 5,
    count: 8,
    direction: "reverse",
    gap: 20,
    planeSize: 75,
    stagger: 3,
    cycles: 2,
    angle: 10,
    duration: 5.1,
    bezier: EASE_IN_OUT_STEEP,
  }),
  flowing,
  lying("marquee-17", flowing),
  resting,
  lying("marquee-19", resting),
  passing,
  lying("marquee-21", passing),
  marqueePreset("marquee-22", 2, {
    lanes: 1,
    count: 5,
    direction: "reverse",
    alternate: "off",
    gap: 40,
    planeSize: 180,
    duration: 10,
    offset3: 39,
    bezier: EASE_LINEAR,
  }),
];
