/*
 * Declares the settings of the stories template and the entry under which it is registered. Stored
 * parameters pass through readStories, which repairs the count and the duration; both the loop
 * length here and the drawing code use it, so they agree on how long a round takes. The contents
 * are imported only when load is called.
 */
import type { TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import { EASE_IN_OUT } from "../../draw/easing";
import { cyclesOf } from "../../draw/params";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import {
  cardShadow,
  choice,
  curve,
  directions,
  settings,
  slider,
  withoutControl,
} from "../../registry/settings";
import { percent, pixels, pixelTenths, seconds } from "../../registry/units";
import { followInCircle } from "../../slots/places";

/**
 * The limits of count, 3 and 12, stand again in readStories, so a wider slider alone has no effect
 * on what is drawn. Thumb aspects other than 1:1 also need a shape in the drawing code, or they
 * come out square.
 */
export const STORIES = settings({
  Scene: {
    direction: directions(
      "Direction",
      { right: "Right", left: "Left", down: "Down", up: "Up" },
      { is: "right" },
    ),
    thumbAspect: choice("Thumb aspect", { "1:1": "1:1", "3:4": "3:4", "4:3": "4:3" }, { is: "1:1" }),
    count: slider("Count", { from: 3, to: 12, is: 8 }),
    bigScale: slider("Big scale", { from: 100, to: 200, is: 115, as: percent }),
    bigDrift: slider("Big drift", { from: 0, to: 200, is: 40, as: pixels }),
    cornerRadius: slider("Corners", { from: 0, to: 30, by: 0.5, is: 6, as: pixelTenths }),
    shadow: cardShadow(percent),
    thumbSize: slider("Thumb size", { from: 40, to: 200, is: 85, as: pixels }),
    containerOpacity: slider("Container opacity", { from: 0, to: 100, is: 40, as: percent }),
    containerBlur: slider("Container blur", { from: 0, to: 100, is: 60, as: pixels }),
    selectorPad: slider("Selector pad", { from: 0, to: 20, by: 0.5, is: 5, as: pixelTenths }),
    selectorStroke: slider("Selector stroke", { from: 0, to: 3, by: 0.5, is: 2, as: pixelTenths }),
    dimAmount: slider("Dim amount", { from: 0, to: 100, is: 20, as: percent }),
    offsetX: slider("Offset X", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    offsetY: slider("Offset Y", { from: -100, to: 100, by: 0.5, is: 0, as: percent }),
    fadeBg: withoutControl({ is: "#000000" }),
  },
  Time: {
    cycles: slider("Cycles", { from: 0.25, to: 8, by: 0.25, is: 1 }),
    duration: slider("Duration", { from: 2, to: 60, by: 0.1, is: 13.3, as: seconds }),
    delay: slider("Delay", { from: 0, to: 2, by: 0.05, is: 0.33, as: seconds }),
  },
  Easing: {
    bezier: curve("Feel", EASE_IN_OUT),
  },
});

export const readStories = (params: TemplateParams) => {
  const read = STORIES.read(params);
  // A count that rounds to zero or is not a number becomes the standard one before the limits
  // apply, so 0 does not turn into 3. A count of 7.6 gives 8, and 20 gives 12. The duration stays
  // at half a second or more, which keeps each story's turn above zero.
  return {
    ...read,
    count: clamp(Math.round(read.count) || STORIES.standard.count, 3, 12),
    /** Seconds in which every story has its turn. */
    duration: Math.max(0.5, read.duration || STORIES.standard.duration),
  };
};

function storiesLoopSeconds(params: TemplateParams): number {
  const read = readStories(params);
  // The duration is one round through the stories, and the loop holds as many rounds as cyclesOf
  // makes of the settings.
  return read.duration * cyclesOf(read);
}

export const stories01: TemplateFamily = {
  id: "stories01",
  label: "Stories",
  motion:
    "One large picture at a time, behind a strip of small ones on which a frame moves from each to the next.",
  isSeamless: false,
  defaults: STORIES.defaults,
  slugs: numberedSlugs("stories", 4),
  loopSec: storiesLoopSeconds,
  followPictures: followInCircle,
  load: async () => (await import("./contents")).contents,
};
