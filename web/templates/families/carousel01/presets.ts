/*
 * Builds the ready-made belts. A preset is made from overrides on the family's settings and then
 * given cardsBefore, the number of cards ahead of the middle one at its own size and direction.
 * Most designs are kept in a constant because they are used twice: upright as they are, and once
 * more through lying, which turns the direction and changes the card size. The exported list puts
 * the two next to each other.
 */
import { EASE_IN_OUT, EASE_IN_OUT_STRONG, EASE_LINEAR, EASE_SNAP } from "../../draw/easing";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { CAROUSEL, cardsBeforeMiddle, carousel01 } from "./family";

/**
 * Stands in for the real frame while cardsBefore is worked out, so the stored number doesn't
 * depend on where a preset is shown.
 */
const FRAME = { width: 1080, height: 1350 };

const presetOf = presetsOf(carousel01, CAROUSEL);
/** Its cards keep their places while their size changes. */
const carouselPreset: typeof presetOf = (slug, thumbDur, overrides) => {
  // cardsBefore is spread last because lying passes on the params of the upright preset, with its
  // number in them. That one must be replaced: carousel-03 gets 1 from 1350 / 803, while
  // carousel-04 gets 0 from 1080 / 755.
  const preset = presetOf(slug, thumbDur, overrides);
  const cardsBefore = cardsBeforeMiddle(preset.params, FRAME);
  return { ...preset, params: { ...preset.params, cardsBefore } };
};

/** The same belt lying down, with cards of another size. */
const lying = (slug: string, { thumbDur, params }: TemplatePreset, planeSize: number) =>
  carouselPreset(slug, thumbDur, {
    ...params,
    planeSize,
    direction: params.direction === "up" ? "left" : "right",
  });

const snapping = carouselPreset("carousel-01", 2, {
  count: 6,
  gap: 40,
  planeSize: 600,
  duration: 1.6,
  stagger: 2 / 30,
  direction: "up",
  bezier: EASE_SNAP,
});
const growing = carouselPreset("carousel-03", 2, {
  count: 6,
  gap: 235,
  planeSize: 568,
  duration: 1.6,
  stagger: 2 / 30,
  direction: "up",
  scaleCenter: "on",
  centerScale: 1.45,
  depthFade: 40,
  bezier: EASE_SNAP,
});
/**
 * Without stagger or delay and with linear easing, one glide passes into the next and the belt
 * never rests.
 */
const gliding = carouselPreset("carousel-05", 2.3, {
  count: 6,
  gap: 80,
  planeSize: 730,
  duration: 2.3,
  stagger: 0,
  direction: "up",
  bezier: EASE_LINEAR,
});
/**
 * A tilt of 20 is a fifth of the largest turn, 12 degrees at the edge of the frame.
 */
const fanned = carouselPreset("carousel-07", 1.6, {
  count: 6,
  gap: 120,
  planeSize: 640,
  duration: 1.6,
  stagger: 0,
  direction: "up",
  tiltStyle: "fan",
  tilt: 20,
  bezier: EASE_IN_OUT,
});
/**
 * A glide of 1.5 and a delay of 0.5 make a step of 2 seconds.
 */
const alone = carouselPreset("carousel-09", 2, {
  count: 6,
  gap: 332,
  planeSize: 600,
  duration: 1.5,
  stagger: 0,
  delay: 0.5,
  direction: "up",
  scaleCenter: "on",
  solo: true,
  bezier: EASE_IN_OUT,
});
const risen = carouselPreset("carousel-11", 2, {
  count: 6,
  gap: 235,
  planeSize: 568,
  duration: 1.6,
  stagger: 2 / 30,
  direction: "up",
  scaleCenter: "on",
  scaleFocus: "start",
  centerScale: 1.65,
  bezier: EASE_SNAP,
});
/**
 * Here 850 + 500 fills the height of 1350 exactly, so one card fits and none stands before the
 * middle.
 */
const fallen = carouselPreset("carousel-13", 2, {
  count: 6,
  gap: 500,
  planeSize: 850,
  duration: 1.6,
  stagger: 2 / 30,
  direction: "down",
  scaleCenter: "on",
  scaleFocus: "end",
  centerScale: 2,
  bezier: EASE_IN_OUT,
});
/**
 * With no gap, place.ts gives the cards a bleed of 1 to cover the seams.
 */
const towering = carouselPreset("carousel-15", 1.6, {
  count: 6,
  gap: 0,
  planeSize: 614,
  duration: 1.6,
  stagger: 0,
  direction: "up",
  scaleCenter: "on",
  scaleFocus: "start",
  centerScale: 1.8,
  bezier: EASE_IN_OUT_STRONG,
});
/**
 * Neighbouring slots tilt in opposite ways, so the look repeats after two steps of 1.6 seconds,
 * the 3.2 given here.
 */
const swaying = carouselPreset("carousel-17", 3.2, {
  count: 6,
  gap: 273,
  planeSize: 748,
  duration: 1.6,
  stagger: 0,
  direction: "up",
  tiltStyle: "alternate",
  tilt: -25,
  bezier: EASE_IN_OUT_STRONG,
});

export const CAROUSEL_PRESETS: readonly TemplatePreset[] = [
  snapping,
  carouselPreset("carousel-02", 2, {
    count: 6,
    gap: 40,
    planeSize: 546,
    duration: 1.6,
    stagger: 2 / 30,
    direction: "left",
    bezier: EASE_SNAP,
  }),
  growing,
  lying("carousel-04", growing, 520),
  gliding,
  lying("carousel-06", gliding, 620),
  fanned,
  lying("carousel-08", fanned, 560),
  alone,
  lying("carousel-10", alone, 560),
  risen,
  lying("carousel-12", risen, 520),
  fallen,
  lying("carousel-14", fallen, 760),
  towering,
  lying("carousel-16", towering, 560),
  swaying,
  lying("carousel-18", swaying, 640),
];
