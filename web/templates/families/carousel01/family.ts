/*
 * Declares the moving belt of cards: its settings, the reading of stored values, and its registry
 * entry. Raw params go through readCarousel, which bounds the values that loops and divisions
 * depend on, and both the loop length here and the drawing in place.ts start from its result.
 * cardsBeforeMiddle is shared too: presets.ts stores its answer, and place.ts falls back on it
 * where none is stored. The loop length and the wrap of time in place.ts follow one formula and
 * have to change together.
 */
import type { TemplateParams } from "@document/world/templates";
import { clampRound } from "@ground/basics";
import type { PictureSize } from "../../draw/cards";
import { EASE_SNAP } from "../../draw/easing";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  cardRatio,
  cardShadow,
  choice,
  curve,
  directions,
  type Stored,
  settings,
  slider,
  toggle,
  withoutControl,
} from "../../registry/settings";
import { frames, percent, pixels, seconds } from "../../registry/units";
import { followInTurn } from "../../slots/places";

const isVertical = ({ direction }: Stored<"direction">) => direction === "up" || direction === "down";

/** Start, middle and end are named by where they are for the direction of the belt. */
const ends = (params: Stored<"direction">, isAcross: boolean) => {
  // Across a vertical belt lie left and right, along it top and bottom; for a horizontal belt it
  // is the other way round. So "up" with isAcross gives Left and Right, and "left" with isAcross
  // gives Top and Bottom.
  const [start, end] = isVertical(params) === isAcross ? ["Left", "Right"] : ["Top", "Bottom"];
  return [
    { value: "start", label: start },
    { value: "center", label: "Center" },
    { value: "end", label: end },
  ];
};

export const CAROUSEL = settings({
  Scene: {
    direction: directions(
      "Direction",
      { up: "Up", down: "Down", left: "Left", right: "Right" },
      { is: "up" },
    ),
    align: choice("Alignment", (params) => ends(params, true), { missing: "center", display: "select" }),
    scaleCenter: withoutControl({ is: "off" }),
    scaleFocus: choice("Scale", (params) => [{ value: "off", label: "Off" }, ...ends(params, false)], {
      is: "center",
      display: "select",
      // One control stands for two stored values: scaleFocus counts only while scaleCenter is
      // "on", otherwise the control shows "off".
      read: ({ scaleCenter, scaleFocus }) => (scaleCenter === "on" ? String(scaleFocus) : "off"),
      // Choosing "off" leaves scaleFocus out of what is written; choosing a place has to switch
      // scaleCenter on as well, or the choice would have no effect.
      write: (focus) => (focus === "off" ? { scaleCenter: "off" } : { scaleCenter: "on", scaleFocus: focus }),
    }),
    centerScale: slider("Scale amount", { from: 1, to: 3, by: 0.05, is: 1.4, when: { scaleCenter: "on" } }),
    tiltStyle: choice(
      "Tilt style",
      { off: "Off", fan: "Fan", uniform: "Uniform", alternate: "Alternate" },
      {
        is: "off",
        // One that tilts nothing would look broken.
        write: (style, { tilt }) => ({
          tiltStyle: style,
          ...(style !== "off" && tilt === 0 && { tilt: 30 }),
        }),
      },
    ),
    tilt: slider("Tilt amount", { from: -100, to: 100, is: 0, unless: { tiltStyle: "off" } }),
    count: slider("Count", { from: 2, to: 20, is: 3 }),
    planeSize: slider("Plane size", { from: 50, to: 3000, is: 600, as: pixels }),
    ...cardRatio(),
    cornerRadius: slider("Corners", { from: 0, to: 500, is: 0, as: pixels }),
    shadow: cardShadow(percent),
    gap: slider("Gap", { from: 0, to: 1000, is: 40, as: pixels }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    depthFade: slider("Fade", { from: 0, to: 100, is: 0, as: percent }),
    solo: toggle("Solo", { is: false }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 8, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 0.1, to: 10, by: 0.1, is: 1.67, as: seconds }),
    stagger: slider("Stagger", { from: 0, to: 0.5, by: 1 / 30, is: 2 / 30, as: frames }),
    delay: slider("Delay", { from: 0, to: 2, by: 1 / 30, is: 0, as: frames }),
  },
  Easing: {
    bezier: curve("Feel", EASE_SNAP),
  },
});

/** Far above what the control offers: a stored number must not be able to stop the page. */
const MAX_COUNT = 1000;

export const readCarousel = (params: TemplateParams) => {
  const read = CAROUSEL.read(params);
  // place.ts divides by count and takes remainders of it, so it must be a whole number of at least
  // 1: 2.9 becomes 2, and 0 or -4 becomes 1. Negative stagger and delay become 0, which keeps the
  // period from falling below the glide.
  return {
    ...read,
    count: Math.min(MAX_COUNT, Math.max(1, Math.trunc(read.count))),
    stagger: Math.max(0, read.stagger),
    delay: Math.max(0, read.delay),
  };
};

/** How many cards stood before the middle one when their size decided it: all changed places where that rose or fell. */
export function cardsBeforeMiddle(params: TemplateParams, frame: PictureSize): number {
  const carousel = readCarousel(params);
  const { count } = carousel;
  const isVertical = carousel.direction === "up" || carousel.direction === "down";
  const pitch = Math.max(1, carousel.planeSize) + Math.max(0, carousel.gap);
  // Half of the cards that fit the frame, rounded down. With a height of 1350, a size of 600 and a
  // gap of 40, 1350 / 640 is about 2.1, so 2 fit and 1 stands before the middle.
  return Math.floor(clampRound((isVertical ? frame.height : frame.width) / pitch, 1, count) / 2);
}

// The cards start one after another: the belt looks as it did at first one stagger later for each of them.
function carouselLoopSeconds(params: TemplateParams): number {
  // The sum is one step plus one stagger, times count, as in the wrap of drawCarousel01. With
  // count 6, duration 1.6, stagger 2 / 30 and no delay it is (1.6 + 0.4 + 0.067) * 6, about 12.4
  // seconds. Cycles of zero or less count as one.
  const carousel = readCarousel(params);
  const { count, stagger, delay } = carousel;
  const cycles = carousel.cycles > 0 ? carousel.cycles : 1;
  return (Math.max(0.01, carousel.duration) + count * stagger + delay + stagger) * cycles * count;
}

export const carousel01: TemplateFamily = {
  id: "carousel01",
  label: "Carousel",
  motion: "A belt of cards that moves one card further at a time.",
  isSeamless: true,
  defaults: CAROUSEL.defaults,
  slugs: numberedSlugs("carousel", 18),
  loopSec: carouselLoopSeconds,
  marks: ["cardsBefore"],
  followPictures: followInTurn,
  // presets.ts uses carousel01 and CAROUSEL as soon as it is evaluated, so a static import here
  // would run it before they are set.
  load: async () => (await import("./contents")).contents,
};
